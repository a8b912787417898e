/*
 * Stands in for player and monster entities in tests of rules that need a character but no real
 * movement, combat or network. A shared template answers the interface from public fields that a
 * test sets beforehand, and appends some of the calls it receives to lists that the test reads
 * afterwards. The player and monster classes add what their own interfaces ask for. Many actions
 * do nothing, so state such as health changes only where the code under test or the test itself
 * writes it.
 */
#pragma once

#include "character/records/PlayerCharacterData.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/MovementState.h"
#include "core/actors/PlayerCharacter.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"

// Fake character entities: plain character data on a scene object, which records the calls it receives.
namespace Talvaro
{

// `Data` is a base, so the character's record and its entity are one object, and code given either
// view changes the same values.
template <class Data, class Interface> class TestCharacter : public Component, public Data, public virtual Interface
{
public:
	bool isServer = true;
	bool isDead = false;
	bool canUseItem = true;
	bool canUseSkill = true;
	bool hasAmmo = true;
	std::optional<ICharacterEntity::Submersion> submersion;
	Ref<SceneObject> target;
	std::vector<ICharacterEntity *> nearbyCharacters;
	std::vector<IBuildingEntity *> buildings;
	// While this is null, IsAlly and IsEnemy both answer false, so a test about sides must set a
	// map first.
	BaseMapInfo *map = nullptr;

	struct AppliedBuff
	{
		int dataId;
		BuffType type;
		int level;
		// Lets a test compare the whole list of buffs with an expected one in a single check.
		bool operator==(const AppliedBuff &) const = default;
	};
	std::vector<AppliedBuff> appliedBuffs;
	std::vector<Ref<IVehicleEntity>> mountedVehicles;
	std::vector<DamageAmounts> launchedDamages;

	SceneObject &MovementTransform() const override { return Self(); }
	// The identity is cut to its low 32 bits to fit the id.
	ObjectId GetObjectId() const override { return static_cast<std::uint32_t>(Identity()); }
	bool IsServer() const override { return isServer; }
	bool IsDead() const override { return isDead; }
	bool CanUseItem() const override { return canUseItem; }
	bool CanUseSkill() const override { return canUseSkill; }
	// The map decides, with this character as the first argument, so the answer follows the rules
	// of the map under test.
	bool IsAlly(ICharacterEntity &other) override { return map && map->IsAlly(this, &other); }
	bool IsEnemy(ICharacterEntity &other) override { return map && map->IsEnemy(this, &other); }
	MovementState GetMovementState() const override { return MovementState::IsGrounded; }
	ExtraMovementState GetExtraMovementState() const override { return ExtraMovementState::None; }
	float StoppingDistance() const override { return 0.5f; }
	void StopMove() override {}
	void KeyMovement(Vector3, MovementState) override {}
	void PointClickMovement(Vector3) override {}
	// Looking turns the object itself, so the look rotation and the object's rotation are the same
	// value here.
	void SetLookRotation(const Quaternion &rotation) override { SetRotation(rotation); }
	Quaternion GetLookRotation() const override { return Rotation(); }
	void Teleport(Vector3 position) override { SetPosition(position); }
	// Treats the given point as ground, so no colliders are needed.
	Vector3 FindGroundedPosition(Vector3 fromPosition, float) const override { return fromPosition; }
	std::optional<ICharacterEntity::Submersion> GetSubmersion() const override { return submersion; }
	SceneObject *GetTargetEntity() const override { return target; }
	// The distance is ignored: the full list comes back, so a test must leave out characters that
	// should be beyond reach.
	std::vector<ICharacterEntity *> FindCharacters(float) override { return nearbyCharacters; }
	std::vector<IBuildingEntity *> FindBuildings(float) override { return buildings; }
	float GetAttackDistance(bool) const override { return 2.0f; }
	float GetAttackFov(bool) const override { return 90.0f; }
	bool ValidateAmmo(const CharacterItem *, std::int16_t) const override { return hasAmmo; }
	void ReduceAmmo(const CharacterItem *, bool, DamageAmounts &, std::int16_t) override {}
	void LaunchDamageEntity(const DamageInfo &, bool, const CharacterItem *, const DamageAmounts &damageAmounts,
							BaseSkill *, std::int16_t, Vector3, Vector3) override
	{
		// Only the damage amounts are kept; weapon, skill, aim and the rest are dropped. One entry
		// per launch, so the size of the list is the number of launches.
		launchedDamages.push_back(damageAmounts);
	}
	SceneObject *GetDamageTransform(const DamageInfo &, bool) const override { return nullptr; }
	Vector3 AimPosition() const override { return Position(); }
	void ApplyBuff(int dataId, BuffType type, std::int16_t level, IGameEntity *) override
	{
		appliedBuffs.push_back({dataId, type, level});
	}
	void Mount(const Ref<IVehicleEntity> &vehicle) override { mountedVehicles.push_back(vehicle); }
	// Damage is not applied or recorded, so health stays as it was.
	void ReceivedDamage(IGameEntity *, CombatAmountType, int) override {}
	void RequestCombatAmount(CombatAmountType, int) override {}
	void RewardExp(const Reward &, float, RewardGivenType) override {}
	void ValidateRecovery(IGameEntity *) override {}
	Vector3 GetSummonPosition() const override { return Position(); }
	Quaternion GetSummonRotation() const override { return Rotation(); }
	BaseGameEntity *Entity() override { return nullptr; }
};

class TestPlayer : public TestCharacter<PlayerCharacterData, IPlayerCharacterEntity>
{
public:
	static void Describe(ClassInfo<TestPlayer> &c)
	{
		c.Base<Component>();
		c.Fields<&TestPlayer::playerCharacters>();
	}

	std::vector<PlayerCharacter *> playerCharacters;
	std::vector<GameMessage> messages;

	const std::vector<PlayerCharacter *> &PlayerCharacters() const override { return playerCharacters; }
	void SendGameMessage(GameMessage message) override { messages.push_back(message); }
	void StartFishing(const CharacterItem *, bool, Vector3) override {}
	// Clears the flag that IsDead reads and leaves the health in the record untouched.
	void ReturnToLife() override { isDead = false; }
};

class TestMonster : public TestCharacter<CharacterData, IMonsterCharacterEntity>
{
public:
	static void Describe(ClassInfo<TestMonster> &c)
	{
		c.Base<Component>();
		c.Fields<&TestMonster::monsterCharacter>();
	}

	MonsterCharacter *monsterCharacter = nullptr;
	Ref<ICharacterEntity> summoner;
	bool isSummoned = false, isInWoori = false, isTower = false;

	MonsterCharacter *GetMonsterCharacter() const override { return monsterCharacter; }
	// Derived from the flag alone: a summoned monster reports Skill, whatever type was passed to
	// Summon.
	SummonType GetSummonType() const override { return isSummoned ? SummonType::Skill : SummonType::None; }
	bool IsSummoned() const override { return isSummoned; }
	ICharacterEntity *Summoner() const override { return summoner; }
	bool IsInWoori() const override { return isInWoori; }
	bool IsTower() const override { return isTower; }
	void Summon(ICharacterEntity &by, SummonType, std::int16_t) override
	{
		// Summon keeps who called it but not the type or level, and does not move the monster.
		isSummoned = true;
		summoner = &by;
	}
	// Destroys the whole scene object, not just this component, so a test should hold a Ref if it
	// looks at the monster afterwards.
	void UnSummon() override { Self().Destroy(); }
};

}
