#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/contracts/ICharacterEntity.h"
#include "entity/base/SyncRecords.h"
#include "entity/character/SyncListRecachingState.h"
#include "entity/combat/CharacterActionState.h"
#include "entity/combat/DamageableEntity.h"

namespace Talvaro
{

class BaseCharacterModel;
class BaseGameNetworkManager;
class CharacterAttackComponent;
class CharacterDataCache;
class CharacterEquipmentComponent;
class CharacterGender;
class CharacterHitBox;
class CharacterLootComponent;
class CharacterModelManager;
class CharacterRace;
class CharacterSkillComponent;

// Which characters a search accepts. Relations are evaluated from the candidate's side.
struct CharacterFilter
{
	bool findForAlive = false; // rejects the dead
	bool findForAlly = false, findForEnemy = false, findForNeutral = false;
	bool findInFov = false;
	float fov = 0.0f; // degrees
};

// Base class of player characters and monsters. It holds their replicated data and implements ICharacterData, so all
// character operations work on it directly. The server writes everything except the target and the pitch, which the
// owning client may write too.
//
// Actions live in components, and callers go to them directly: character.Equipment().RequestEquipItem(3).
class BaseCharacterEntity : public DamageableEntity, public virtual ICharacterEntity
{
public:
	static void Describe(ClassInfo<BaseCharacterEntity> &c);
	BaseCharacterEntity();
	~BaseCharacterEntity() override;

	// Seconds.
	static constexpr float RespawnGroundedCheckDuration = 1.0f; // the kill plane is ignored after a respawn
	static constexpr float MountDelay = 1.0f;                   // between two mounts

	// Template values. The transforms default to the entity's own; the missile origin defaults to the melee origin.
	bool isTower = false; // stationary, and never recovers or starves
	Ref<SceneObject> meleeDamageTransform, missileDamageTransform;
	Ref<SceneObject> characterUITransform, miniMapUITransform;
	CharacterGender *gender = nullptr;
	CharacterRace *race = nullptr;

	std::string ownerBuildingID; // the pen that owns this creature, or empty

	CharacterActionState action; // the running attack, skill or reload; death clears it

	// Raised on the owning client.
	Event<> onDead, onRespawn, onLevelUp;
	// Raised on the server, with the data id, type and level.
	Event<int, BuffType, std::int16_t> onApplyBuff;
	// Raised on every peer, with the new value.
	Event<const std::string &> onIdChange, onCharacterNameChange;
	Event<std::int16_t> onLevelChange;
	Event<int> onExpChange, onCurrentHpChange, onCurrentMpChange, onCurrentFoodChange, onCurrentWaterChange;
	Event<std::uint8_t> onEquipWeaponSetChange, onPitchChange;
	Event<ObjectId> onTargetEntityIdChange;
	// Raised at the next update, once, with the last change of the list.
	Event<ListOperation, int> onSelectableWeaponSetsOperation, onAttributesOperation, onSkillsOperation,
		onBuffsOperation, onEquipItemsOperation, onNonEquipItemsOperation, onSummonsOperation;
	// Raised immediately.
	Event<ListOperation, int> onSkillUsagesOperation;

	// --- Components. They are added on creation unless the template has them.
	CharacterAttackComponent &AttackComponent() const { return *attackComponent; }
	CharacterSkillComponent &SkillComponent() const { return *skillComponent; }
	CharacterModelManager &ModelManager() const { return *modelManager; }
	// Only for characters that carry items: monsters have neither.
	CharacterEquipmentComponent &Equipment() const;
	CharacterLootComponent &Loot() const;
	BaseCharacterModel *CharacterModel() const; // the active model; never null
	BaseCharacterModel *FpsModel() const;       // null without a first-person view
	const std::vector<CharacterHitBox *> &HitBoxes() const { return hitBoxes; }
	bool HasHitBoxes() const final { return !hitBoxes.empty(); }

	SceneObject &MeleeDamageTransform() const;
	SceneObject &MissileDamageTransform() const;
	SceneObject &CharacterUITransform() const;
	SceneObject &MiniMapUITransform() const;

	// --- Character data. Subclasses supply DataId.
	const std::string &Id() const final { return id; }
	void SetId(std::string value) final { id = value; }
	std::int32_t EntityId() const final;
	void SetEntityId(std::int32_t) final {}
	const std::string &CharacterName() const final { return syncTitle; }
	void SetCharacterName(std::string value) final { syncTitle = value; }
	std::int16_t Level() const final { return level; }
	void SetLevel(std::int16_t value) final { level = value; }
	std::int32_t Exp() const final { return exp; }
	void SetExp(std::int32_t value) final { exp = value; }
	std::int32_t CurrentHp() const final { return currentHp; }
	void SetCurrentHp(std::int32_t value) final { currentHp = value; }
	std::int32_t CurrentMp() const final { return currentMp; }
	void SetCurrentMp(std::int32_t value) final { currentMp = value; }
	std::int32_t CurrentPirodo() const final { return currentPirodo; }
	void SetCurrentPirodo(std::int32_t value) final { currentPirodo = value; }
	std::int32_t CurrentFood() const final { return currentFood; }
	void SetCurrentFood(std::int32_t value) final { currentFood = value; }
	std::int32_t CurrentWater() const final { return currentWater; }
	void SetCurrentWater(std::int32_t value) final { currentWater = value; }
	std::uint8_t EquipWeaponSet() const final { return equipWeaponSet; }
	void SetEquipWeaponSet(std::uint8_t value) final { equipWeaponSet = value; }

	Records<EquipWeapons> &SelectableWeaponSets() final { return selectableWeaponSets; }
	Records<CharacterAttribute> &Attributes() final { return attributes; }
	Records<CharacterSkill> &Skills() final { return skills; }
	Records<CharacterSkillUsage> &SkillUsages() final { return skillUsages; }
	Records<CharacterBuff> &Buffs() final { return buffs; }
	Records<CharacterItem> &EquipItems() final { return equipItems; }
	Records<CharacterItem> &NonEquipItems() final { return nonEquipItems; }
	Records<CharacterSummon> &Summons() final { return summons; }
	// Keeps only armor, and only the first piece for each position and slot.
	void SetEquipItems(std::vector<Shared<CharacterItem>> value) final;

	float Pitch() const; // degrees, replicated in steps of 3.6
	void SetPitch(float degrees);

	// --- Derived stats.
	const CharacterDataCache &Caches() const;
	int MaxHp() const override;
	int MaxMp() const;
	int MaxPirodo() const;
	int MaxFood() const;
	int MaxWater() const;
	bool IsRecaching() const { return isRecaching; } // changes wait to be announced
	void ForceMakeCaches();

	// --- What the character may do.
	bool IsDead() const final { return currentHp <= 0; }
	bool IsTower() const final { return isTower; }
	virtual bool IsPlayingActionAnimation() const;
	virtual bool CanDoActions() const;
	bool CanMove() const override;
	bool CanSprint() const override;
	bool CanCrouch() const override;
	bool CanCrawl() const override;
	bool CanUseItem() const final;
	bool CanUseSkill() const final;

	virtual bool IsExhausted() const { return false; } // halves the move speed
	float GetMoveSpeed() const override;
	float MaxMoveSpeed() const override;
	float GetMoveSpeed(MovementState state, ExtraMovementState extraState) const;
	float GetAttackSpeed() const; // attacks per second, at least 0.1
	float MoveAnimationSpeedMultiplier() const override;
	bool MuteFootstepSound() const override;
	std::optional<Submersion> GetSubmersion() const final;

	// --- Target and relations.
	void SetTargetEntity(const BaseGameEntity *entity);
	SceneObject *GetTargetEntity() const final;
	// The target if it is spawned on this peer and is a T, otherwise null.
	template <class T = BaseGameEntity> T *TryGetTargetEntity() const
	{
		BaseGameEntity *target = FindTarget();
		if (!target)
			return nullptr;
		T *found = target->Type().Cast<T>(target);
		return found ? found : target->Get<T>();
	}
	bool IsAlly(ICharacterEntity &target) final;
	bool IsEnemy(ICharacterEntity &target) final;
	bool IsNeutral(ICharacterEntity &target) { return !IsAlly(target) && !IsEnemy(target); }
	bool IsCharacterWhichLookingFor(BaseCharacterEntity *candidate, const CharacterFilter &filter);
	virtual void NotifyEnemySpottedToAllies(BaseCharacterEntity *enemy); // tells its summons
	virtual void NotifyEnemySpotted(BaseCharacterEntity *ally, BaseCharacterEntity *enemy) = 0;

	// --- Searches within `distance` metres. At most 512 colliders count; no entity is listed twice.
	template <class T> T *FindNearestCharacter(float distance, const CharacterFilter &filter);
	template <class T> T *FindNearestAliveCharacter(float distance, CharacterFilter filter);
	// Unfiltered: this character and the dead are included. Narrow the list with IsCharacterWhichLookingFor.
	template <class T> std::vector<T *> FindCharacters(float distance);
	std::vector<ICharacterEntity *> FindCharacters(float distance) final;
	template <class T> std::vector<T *> FindBuildings(float distance) { return OfType<T>(FindBuildings(distance)); }
	std::vector<IBuildingEntity *> FindBuildings(float distance) final;
	// The filter's relation flags are not used.
	template <class T>
	std::vector<T *> FindDamageableEntities(float distance, std::uint32_t layerMask, const CharacterFilter &filter = {})
	{
		return OfType<T>(OverlapDamageableEntities(distance, layerMask, filter));
	}
	template <class T>
	std::vector<T *> FindAliveDamageableEntities(float distance, std::uint32_t layerMask, CharacterFilter filter = {})
	{
		filter.findForAlive = true;
		return FindDamageableEntities<T>(distance, layerMask, filter);
	}

	// --- What skills need of attacks. The rest is in the attack and skill components.
	float GetAttackDistance(bool isLeftHand) const final;
	float GetAttackFov(bool isLeftHand) const final;
	// Set by a controller that aims attacks itself.
	virtual bool HasAimPosition() const { return hasAimPosition; }
	virtual void SetHasAimPosition(bool value) { hasAimPosition = value; }
	Vector3 AimPosition() const override { return aimPosition; }
	virtual void SetAimPosition(Vector3 value) { aimPosition = value; }
	bool ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const final;
	void ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages,
					std::int16_t amount) final;
	void LaunchDamageEntity(const DamageInfo &damageInfo, bool isLeftHand, const CharacterItem *weapon,
							const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel, Vector3 aim,
							Vector3 stagger) final;
	SceneObject *GetDamageTransform(const DamageInfo &damageInfo, bool isLeftHand) const final;

	// --- Damage, buffs, death and rewards. They do nothing on a client.
	bool CanReceiveDamageFrom(IGameEntity *attacker) override;
	// A character with hit boxes ignores this and takes damage only through them.
	void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill *skill, std::int16_t skillLevel) final;
	// A hit on the character's own collider or on one of its hit boxes.
	void ReceiveDamageFunction(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
							   BaseSkill *skill, std::int16_t skillLevel) final;
	void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage) override;
	void RequestCombatAmount(CombatAmountType type, int amount) override;
	// Replaces a buff with the same data id and type. One without duration takes effect at once.
	void ApplyBuff(int dataId, BuffType type, std::int16_t buffLevel, IGameEntity *buffApplier) final;
	// Clamps hp, mp, fatigue, food and water. Calls Killed every time it finds the character dead.
	void ValidateRecovery(IGameEntity *causer) final;
	virtual void Killed(IGameEntity *lastAttacker);
	virtual void Respawn(); // only while dead; the caller moves the character
	void RewardExp(const Reward &reward, float multiplier, RewardGivenType rewardGivenType) final;
	void RewardCurrencies(const Reward &reward, float multiplier, RewardGivenType rewardGivenType);
	// Notify the owning client.
	void RequestOnDead() { CallOwner(&BaseCharacterEntity::NetFuncOnDead); }
	void RequestOnRespawn() { CallOwner(&BaseCharacterEntity::NetFuncOnRespawn); }
	void RequestOnLevelUp() { CallOwner(&BaseCharacterEntity::NetFuncOnLevelUp); }
	void SendServerGameMessage(GameMessage message);

	// --- Mount and summons.
	void Mount(const Ref<IVehicleEntity> &vehicle) final;
	// Owning client; pets only.
	void RequestUnSummon(ObjectId objectId) { CallServer(&BaseCharacterEntity::NetFuncUnSummon, objectId); }
	Vector3 GetSummonPosition() const override;
	Quaternion GetSummonRotation() const override;

	// --- UI.
	// Owning client: shows a message without asking the server, at most one per second.
	void QueueGameMessage(GameMessage message);
	// Replaces the nameplate. The copy finds its character among its parents.
	virtual void InstantiateUI(SceneObject *prefab);
	SceneObject *CharacterUI() const { return uiCharacterEntity; }

protected:
	void InitialRequiredComponents() override;
	void EntityAwake() override;
	void EntityUpdate() override;
	bool NeedsLateUpdate() const override { return IsClient() || GetPassengingVehicle().objectId; }
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;
	void OnTeleport(Vector3 position) override;
	void UpdateMovementEnabled() override;

	virtual bool CarriesItems() const { return true; }
	// Announces the list changes since the last update. Only called when something has changed.
	virtual void MakeCaches();
	// Schedules MakeCaches. InvalidateStats also has the derived stats rebuilt at their next read.
	void ScheduleRecaching() { isRecaching = true; }
	void InvalidateStats();
	// Server: the factor for the damage of a hit.
	virtual float GetDamageEffectiveness(BaseCharacterEntity *attacker, const CharacterItem *weapon) { return 1.0f; }
	// Server: a character has attacked this one, which survived. Called for misses too.
	virtual void OnAttacked(BaseCharacterEntity &attacker) {}

	virtual void NetFuncOnDead();
	virtual void NetFuncOnRespawn();
	virtual void NetFuncOnLevelUp();
	virtual void NetFuncUnSummon(ObjectId objectId);

private:
	template <class T, class U> static std::vector<T *> OfType(const std::vector<U *> &entities);
	std::vector<DamageableEntity *> OverlapDamageableEntities(float distance, std::uint32_t layerMask,
															  const CharacterFilter &filter);
	std::uint32_t CharacterLayerMask() const;

	BaseGameEntity *FindTarget() const;
	bool IsOnDryGround() const;
	BaseGameNetworkManager *OwnerSession() const;

	void AddChangeHandlers();
	void InvalidateEquipment();
	void InvalidateInventory();
	void RegisterRemoteFunctions(NetworkSetup &net);
	void OnSkillUsagesOperation(ListOperation operation, int index);
	void OnBuffsOperation(ListOperation operation, int index);
	void UpdateFallDamage();
	void UpdateKillPlane();
	void UpdateModels();
	void ShowQueuedGameMessage();

	// Replicated to all observers.
	EventField<std::string> id;
	SyncField<std::int16_t> level;
	EventField<std::int32_t> exp, currentMp, currentFood, currentWater;
	SyncField<std::int32_t> currentPirodo;
	SyncField<std::uint8_t> equipWeaponSet;
	EventField<std::uint8_t> pitch;
	EventField<ObjectId> targetEntityId;
	mutable Ref<BaseGameEntity> targetEntity; // cached lookup of that id
	SyncListEquipWeapons selectableWeaponSets;
	SyncListCharacterAttribute attributes;
	SyncListCharacterBuff buffs;
	SyncListCharacterItem equipItems;
	// Replicated to the owner.
	SyncListCharacterSkill skills;
	SyncListCharacterSkillUsage skillUsages;
	SyncListCharacterItem nonEquipItems;
	SyncListCharacterSummon summons;

	// On the same object or below it, so they share its lifetime.
	CharacterAttackComponent *attackComponent = nullptr;
	CharacterSkillComponent *skillComponent = nullptr;
	CharacterModelManager *modelManager = nullptr;
	CharacterEquipmentComponent *equipment = nullptr;
	CharacterLootComponent *loot = nullptr;
	std::vector<CharacterHitBox *> hitBoxes;
	Ref<SceneObject> uiCharacterEntity;

	bool isRecaching = true;
	bool areModelsDirty = true; // the equipment or the buffs have changed
	bool wasRiding = false;     // at the last update
	SyncListRecachingState selectableWeaponSetsRecachingState, attributesRecachingState, skillsRecachingState,
		buffsRecachingState, equipItemsRecachingState, nonEquipItemsRecachingState, summonsRecachingState;

	bool hasAimPosition = false;
	Vector3 aimPosition = Zero;
	bool isBelowKillPlane = false;
	float respawnGroundedCheckCountDown = 0.0f;
	double lastMountTime = -MountDelay; // unscaled

	// Owning client.
	std::vector<GameMessage> pushingGameMessages; // oldest first
	float pushGameMessageCountDown = 0.0f;
};

// The character behind an attacker, a buff applier or a hit box; null for anything else.
BaseCharacterEntity *AsCharacter(IGameEntity *entity);

template <class T, class U> std::vector<T *> BaseCharacterEntity::OfType(const std::vector<U *> &entities)
{
	std::vector<T *> found;
	for (U *entity : entities)
		if (T *typed = dynamic_cast<T *>(entity))
			found.push_back(typed);
	return found;
}

template <class T> std::vector<T *> BaseCharacterEntity::FindCharacters(float distance)
{
	return FindDamageableEntities<T>(distance, CharacterLayerMask());
}

template <class T> T *BaseCharacterEntity::FindNearestCharacter(float distance, const CharacterFilter &filter)
{
	T *nearest = nullptr;
	float nearestDistance = 0.0f;
	for (T *candidate : FindCharacters<T>(distance))
	{
		const float candidateDistance = Distance(Position(), candidate->Position());
		if ((!nearest || candidateDistance < nearestDistance) && IsCharacterWhichLookingFor(candidate, filter))
		{
			nearest = candidate;
			nearestDistance = candidateDistance;
		}
	}
	return nearest;
}

template <class T> T *BaseCharacterEntity::FindNearestAliveCharacter(float distance, CharacterFilter filter)
{
	filter.findForAlive = true;
	return FindNearestCharacter<T>(distance, filter);
}

}
