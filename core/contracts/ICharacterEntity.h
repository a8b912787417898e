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

// The interfaces through which game rules, items and skills use character entities. Game data also refers to entity
// templates by them, for example as Ref<IMonsterCharacterEntity>.
namespace Talvaro
{

class CharacterItem;
class IBuildingEntity;
class IMonsterCharacterEntity;
class IPlayerCharacterEntity;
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
	// Downcasts for hot paths: each hit and search needs several, and dynamic_cast is slow across virtual bases.
	virtual IPlayerCharacterEntity *AsPlayer() { return nullptr; }
	virtual IMonsterCharacterEntity *AsMonster() { return nullptr; }

	virtual bool IsDead() const = 0;
	virtual bool CanUseItem() const = 0;
	virtual bool CanUseSkill() const = 0;
	virtual bool IsTower() const { return false; } // a tower never moves

	// Decided by the current map's rules. Both are false without a map.
	virtual bool IsAlly(ICharacterEntity &target) = 0;
	virtual bool IsEnemy(ICharacterEntity &target) = 0;

	// The submerged fraction of the body, 0 to 1, and the threshold at which it counts as under water. Empty when the
	// movement component does not measure it.
	struct Submersion
	{
		float current = 0.0f;
		float underWater = 0.0f;
	};
	virtual std::optional<Submersion> GetSubmersion() const { return {}; }

	// The target selected by the player or the monster's AI, or null.
	virtual SceneObject *GetTargetEntity() const = 0;
	// Unfiltered overlap queries within `distance` metres. The result may include this character and dead ones.
	virtual std::vector<ICharacterEntity *> FindCharacters(float distance) = 0;
	virtual std::vector<IBuildingEntity *> FindBuildings(float distance) = 0;

	virtual float GetAttackDistance(bool isLeftHand) const = 0;
	virtual float GetAttackFov(bool isLeftHand) const = 0; // degrees
	virtual bool ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const = 0;
	// Server. `increaseDamages` receives the ammunition's bonus damage.
	virtual void ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages,
							std::int16_t amount) = 0;
	// Launches the attack described by `damageInfo`. Runs on every peer that plays it; only the server applies damage.
	virtual void LaunchDamageEntity(const DamageInfo &damageInfo, bool isLeftHand, const CharacterItem *weapon,
									const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel,
									Vector3 aimPosition, Vector3 stagger) = 0;
	// The origin of that attack.
	virtual SceneObject *GetDamageTransform(const DamageInfo &damageInfo, bool isLeftHand) const = 0;
	virtual Vector3 AimPosition() const = 0; // the default when an attack has no explicit aim

	// Server.
	virtual void ApplyBuff(int dataId, BuffType type, std::int16_t level, IGameEntity *buffApplier) = 0;
	virtual void Mount(const Ref<IVehicleEntity> &vehicle) = 0; // `vehicle` is a template
	virtual void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage) = 0;
	virtual void RequestCombatAmount(CombatAmountType type, int amount) = 0; // floating combat text on all clients
	virtual void RewardExp(const Reward &reward, float multiplier, RewardGivenType rewardGivenType) = 0;
	virtual void ValidateRecovery(IGameEntity *causer) = 0; // clamps to the maxima; kills at 0 HP
	virtual Vector3 GetSummonPosition() const = 0;
	virtual Quaternion GetSummonRotation() const = 0;
};

class IPlayerCharacterEntity : public virtual ICharacterEntity, public virtual IPlayerCharacterData
{
public:
	IPlayerCharacterEntity *AsPlayer() final { return this; }

	// The character classes that can use this entity template.
	virtual const std::vector<PlayerCharacter *> &PlayerCharacters() const = 0;
	// Called on every peer: the server consumes a bait, and the owning client casts the line to `position`.
	virtual void StartFishing(const CharacterItem *weapon, bool isLeftHand, Vector3 position) = 0;
	// Server.
	virtual void SendGameMessage(GameMessage message) = 0; // to the owning client
	virtual void ReturnToLife() = 0;                       // stops movement and notifies the owning client
};

class IMonsterCharacterEntity : public virtual ICharacterEntity
{
public:
	IMonsterCharacterEntity *AsMonster() final { return this; }

	virtual MonsterCharacter *GetMonsterCharacter() const = 0; // the monster's game data
	virtual SummonType GetSummonType() const = 0;
	virtual bool IsSummoned() const = 0;
	virtual ICharacterEntity *Summoner() const = 0;
	virtual bool IsInWoori() const = 0; // kept in a pen, a stable or a fish tank

	// Server. A level of 0 or less selects the monster's default level.
	virtual void Summon(ICharacterEntity &summoner, SummonType type, std::int16_t level) = 0;
	virtual void UnSummon() = 0;
};

}
