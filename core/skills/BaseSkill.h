#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/game/BaseGameData.h"
#include "core/game/GameMessage.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "core/skills/ICustomAimController.h"
#include "core/skills/SkillType.h"
#include "core/util/Incremental.h"

namespace Talvaro
{

class CharacterItem;
class IBuildingEntity;
class ICharacterData;
class ICharacterEntity;
class IMonsterCharacterEntity;
class IPlayerCharacterData;
class IVehicleEntity;
class ItemCraft;
class PoolDescriptor;
class WeaponType;
struct Buff;

// The requirements for learning or leveling up a skill.
struct SkillRequirement
{
	IncrementalShort characterLevel;
	std::vector<AttributeAmount> attributeAmounts;
	std::vector<SkillLevel> skillLevels;
	static void Describe(ClassInfo<SkillRequirement> &c);
};

// The monsters that a skill summons.
struct SkillSummon
{
	Ref<IMonsterCharacterEntity> monsterEntity; // template
	IncrementalFloat duration;                  // seconds
	IncrementalInt amountEachTime;
	IncrementalInt maxStack;
	IncrementalShort level; // of the monsters
	static void Describe(ClassInfo<SkillSummon> &c);
};

struct SkillMount
{
	Ref<IVehicleEntity> mountEntity; // template
	static void Describe(ClassInfo<SkillMount> &c);
};

// Base class of character skills. `isLeftHand` selects the weapon that the skill is used with.
class BaseSkill : public BaseGameData, public ICustomAimController
{
public:
	static void Describe(ClassInfo<BaseSkill> &c);

	std::int16_t maxLevel = 1; // to learn, on top of what class and equipment give; below 1: no limit
	float moveSpeedRateWhileUsingSkill = 0.0f;
	std::vector<Ref<PoolDescriptor>> skillCastEffects; // templates
	IncrementalFloat castDuration;                     // seconds
	bool canBeInterruptedWhileCasting = false;
	std::vector<Ref<PoolDescriptor>> damageHitEffects;    // templates
	std::vector<WeaponType *> availableWeapons;           // one must be equipped; empty: any
	std::vector<Ref<IBuildingEntity>> availableBuildings; // one must be within `range`; empty: anywhere
	float range = 0.0f;
	IncrementalInt consumeMp;
	IncrementalFloat coolDownDuration; // seconds
	SkillRequirement requirement;

	void PrepareRelatesData() override;

	virtual std::string TypeTitle() const;
	virtual SkillType GetSkillType() const = 0;
	virtual bool IsAttack() const = 0;
	virtual bool IsBuff() const = 0;
	virtual bool IsDebuff() const = 0;
	virtual float GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const = 0;
	virtual float GetCastFov(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const = 0; // degrees
	virtual std::pair<DamageElement *, MinMaxFloat>
	GetBaseAttackDamageAmount(ICharacterData &skillUser, short skillLevel, bool isLeftHand) const = 0;
	virtual ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &skillUser, short skillLevel) const = 0;
	virtual DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &skillUser, short skillLevel) const = 0;
	virtual bool RequiredTarget() const { return false; }
	virtual bool IsIncreaseAttackDamageAmountsWithBuffs(ICharacterData &skillUser, short skillLevel) const
	{
		return false;
	}
	virtual int GetUseAmmoAmount() const { return 0; }
	// These return an empty value if the skill has no such effect.
	virtual const Buff &GetBuff() const;
	virtual const Buff &GetDebuff() const;
	virtual const SkillSummon &GetSummon() const;
	virtual const SkillMount &GetMount() const;
	virtual const ItemCraft &GetItemCraft() const;

	// Called at each trigger point of the skill's animation, on every peer that plays it. Only the server changes game
	// state.
	virtual void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
							int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) = 0;
	// Returns true if the skill overrides the normal attack.
	virtual bool OnAttack(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
						  int hitIndex, const DamageAmounts &damageAmounts, std::optional<Vector3> aimPosition)
	{
		return false;
	}

	// Whether the character can level the skill up from `level`, which it has learned (GetLearnedSkillLevel).
	virtual bool CanLevelUp(IPlayerCharacterData *character, short level, GameMessage &gameMessage,
							bool checkSkillPoint = true) const;
	// Whether the character can use the skill now; `isItem` if an item casts it.
	virtual bool CanUse(ICharacterEntity *character, short level, bool isLeftHand, GameMessage &gameMessage,
						bool isItem = false) const;
	// The origin of the skill's effect.
	virtual SceneObject &GetApplyTransform(ICharacterEntity &skillUser, bool isLeftHand) const;

	const std::vector<Ref<PoolDescriptor>> &GetSkillCastEffect() const { return skillCastEffects; }
	const std::vector<Ref<PoolDescriptor>> &GetDamageHitEffects() const { return damageHitEffects; }
	float GetCastDuration(short skillLevel) const { return castDuration.GetAmount(skillLevel); }
	int GetConsumeMp(short level) const { return consumeMp.GetAmount(level); }
	float GetCoolDownDuration(short level) const;
	// The character level required to go from `level` to the next skill level.
	short GetRequireCharacterLevel(short level) const;
	bool IsAvailable(ICharacterData &character) const; // whether it is learned
	bool IsActive() const { return GetSkillType() == SkillType::Active; }
	bool IsPassive() const { return GetSkillType() == SkillType::Passive; }
	bool IsCraftItem() const { return GetSkillType() == SkillType::CraftItem; }
	bool NeedsWeapon() const; // one of `availableWeapons`
	// Whether the character's class can learn more than `level` of the skill.
	bool HasNextLevel(ICharacterData &character, short level) const;
	// The damage of one use, by element.
	DamageAmounts GetAttackDamages(ICharacterData &skillUser, short skillLevel, bool isLeftHand) const;

	const AttributeAmounts &CacheRequireAttributeAmounts() const;
	const SkillLevels &CacheRequireSkillLevels() const;
	std::string AvailableWeaponsText() const;
	std::string AvailableBuildingsText() const;

private:
	bool HasAvailableWeapon(ICharacterEntity &character) const;
	bool HasAvailableBuilding(ICharacterEntity &character) const;

	mutable std::optional<AttributeAmounts> requireAttributeAmounts;
	mutable std::optional<SkillLevels> requireSkillLevels;
};

}
