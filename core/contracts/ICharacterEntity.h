#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "character/records/ICharacterData.h"
#include "character/records/IPlayerCharacterData.h"
#include "core/contracts/INetworkEntity.h"
#include "core/game/GameMessage.h"
#include "core/rules/AmountMap.h"
#include "engine/core/object/Object.h"

// What game rules, items and skills need of the characters and things that stand in a scene. The entities fill these
// in; templates are named by them as well, as Ref<IMonsterCharacterEntity> for example.
namespace Talvaro
{

class BaseMapInfo;
class CharacterItem;
class IBuildingEntity;
class IVehicleEntity;
class MonsterCharacter;
class PlayerCharacter;
class SceneObject;
enum class BuffType : std::uint8_t;
enum class CombatAmountType : std::uint8_t;
enum class RewardGivenType : std::uint8_t;
enum class SummonType : std::uint8_t;
struct DamageInfo;
struct Reward;

class ICharacterEntity : public virtual ICharacterData, public virtual INetworkEntity
{
public:
	virtual bool IsDead() const = 0;
	virtual bool CanUseItem() const = 0;
	virtual bool CanUseSkill() const = 0;
	virtual bool IsTower() const { return false; } // stands still

	// By the rules of the map that it is on. Without a map nobody is either.
	virtual bool IsAlly(ICharacterEntity &target) = 0;
	virtual bool IsEnemy(ICharacterEntity &target) = 0;

	// How much of the body is in the water, from 0 to 1, and from where it counts as under water. None without a mover
	// that knows.
	struct Submersion
	{
		float current = 0.0f;
		float underWater = 0.0f;
	};
	virtual std::optional<Submersion> GetSubmersion() const { return {}; }

	// What the player or the monster's mind has selected, if anything.
	virtual SceneObject *GetTargetEntity() const = 0;
	// All within so many metres, whoever and however they are; the character itself may be among them.
	virtual std::vector<ICharacterEntity *> FindCharacters(float distance) = 0;
	virtual std::vector<IBuildingEntity *> FindBuildings(float distance) = 0;

	virtual float GetAttackDistance(bool isLeftHand) const = 0;
	virtual float GetAttackFov(bool isLeftHand) const = 0; // degrees
	virtual bool ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const = 0;
	// Server. `increaseDamages` takes what the ammunition adds to the damage.
	virtual void ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages,
							std::int16_t amount) = 0;
	// Delivers damage as `damageInfo` says. On every peer that plays the attack; only the server hurts anybody.
	virtual void LaunchDamageEntity(const DamageInfo &damageInfo, bool isLeftHand, const CharacterItem *weapon,
									const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel,
									Vector3 aimPosition, Vector3 stagger) = 0;
	// Where such damage begins.
	virtual SceneObject *GetDamageTransform(const DamageInfo &damageInfo, bool isLeftHand) const = 0;
	virtual Vector3 AimPosition() const = 0; // of who has not aimed

	// Server.
	virtual void ApplyBuff(int dataId, BuffType type, std::int16_t level, IGameEntity *buffApplier) = 0;
	virtual void Mount(const Ref<IVehicleEntity> &vehicle) = 0; // template
	virtual void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage) = 0;
	virtual void RequestCombatAmount(CombatAmountType type, int amount) = 0; // shows a number to everybody
	virtual void RewardExp(const Reward &reward, float multiplier, RewardGivenType rewardGivenType) = 0;
	virtual void ValidateRecovery(IGameEntity *causer) = 0; // dies of too little, drops what is too much
	virtual Vector3 GetSummonPosition() const = 0;
	virtual Quaternion GetSummonRotation() const = 0;
};

class IPlayerCharacterEntity : public virtual ICharacterEntity, public virtual IPlayerCharacterData
{
public:
	// Classes that a template can be played as.
	virtual const std::vector<PlayerCharacter *> &PlayerCharacters() const = 0;
	// Server.
	virtual void SendGameMessage(GameMessage message) = 0; // to its player
	// Takes a bait and throws it there.
	virtual void StartFishing(const CharacterItem *weapon, bool isLeftHand, Vector3 position) = 0;
	virtual void ReturnToLife() = 0; // stops its movement and tells its player
};

class IMonsterCharacterEntity : public virtual ICharacterEntity
{
public:
	virtual MonsterCharacter *GetMonsterCharacter() const = 0; // its class
	virtual SummonType GetSummonType() const = 0;
	virtual bool IsSummoned() const = 0;
	virtual ICharacterEntity *Summoner() const = 0;
	virtual bool IsInWoori() const = 0; // kept in a pen, a stable or a fish tank

	// Server. A level of 0 or less: that of its class.
	virtual void Summon(ICharacterEntity &summoner, SummonType type, std::int16_t level) = 0;
	virtual void UnSummon() = 0;
};

}
