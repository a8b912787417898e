#include "core/skills/BaseSkill.h"

#include <algorithm>
#include <map>

#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/stats/CharacterDataCache.h"
#include "character/stats/StatTotals.h"
#include "core/actors/BaseCharacter.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/items/ItemCraft.h"
#include "core/items/WeaponType.h"
#include "core/language/LanguageManager.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/GameDataHelpers.h"
#include "core/scene/PoolDescriptor.h"
#include "core/skills/Buff.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SkillRequirement::Describe(ClassInfo<SkillRequirement> &c)
{
	c.Fields<&SkillRequirement::characterLevel, &SkillRequirement::attributeAmounts, &SkillRequirement::skillLevels>();
}

void SkillSummon::Describe(ClassInfo<SkillSummon> &c)
{
	c.Fields<&SkillSummon::monsterEntity, &SkillSummon::duration, &SkillSummon::amountEachTime, &SkillSummon::maxStack,
			 &SkillSummon::level>();
}

void SkillMount::Describe(ClassInfo<SkillMount> &c)
{
	c.Fields<&SkillMount::mountEntity>();
}

void BaseSkill::Describe(ClassInfo<BaseSkill> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&BaseSkill::maxLevel, &BaseSkill::moveSpeedRateWhileUsingSkill, &BaseSkill::skillCastEffects,
			 &BaseSkill::castDuration, &BaseSkill::canBeInterruptedWhileCasting, &BaseSkill::damageHitEffects,
			 &BaseSkill::availableWeapons, &BaseSkill::availableBuildings, &BaseSkill::range, &BaseSkill::consumeMp,
			 &BaseSkill::coolDownDuration, &BaseSkill::requirement>();
}

void BaseSkill::PrepareRelatesData()
{
	GameInstance::AddWeaponTypes(availableWeapons);
	GameInstance::AddPoolingObjects(skillCastEffects);
	GameInstance::AddPoolingObjects(damageHitEffects);
	GameInstance::AddPoolingObjects(GetBuff().effects);
	GameInstance::AddPoolingObjects(GetDebuff().effects);
}

std::string BaseSkill::TypeTitle() const
{
	switch (GetSkillType())
	{
	case SkillType::Active:
		return LanguageManager::GetText("UI_SKILL_TYPE_ACTIVE");
	case SkillType::Passive:
		return LanguageManager::GetText("UI_SKILL_TYPE_PASSIVE");
	case SkillType::CraftItem:
		return LanguageManager::GetText("UI_SKILL_TYPE_CRAFT_ITEM");
	}
	return LanguageManager::GetUnknowTitle();
}

const Buff &BaseSkill::GetBuff() const
{
	static const Buff none;
	return none;
}

const Buff &BaseSkill::GetDebuff() const
{
	static const Buff none;
	return none;
}

const SkillSummon &BaseSkill::GetSummon() const
{
	static const SkillSummon none;
	return none;
}

const SkillMount &BaseSkill::GetMount() const
{
	static const SkillMount none;
	return none;
}

const ItemCraft &BaseSkill::GetItemCraft() const
{
	static const ItemCraft none;
	return none;
}

bool BaseSkill::CanLevelUp(IPlayerCharacterData *character, short level, GameMessage &gameMessage,
						   bool checkSkillPoint) const
{
	gameMessage = GameMessage::None;
	if (!character)
		return false;
	const auto refuse = [&](GameMessage reason)
	{
		gameMessage = reason;
		return false;
	};

	const BaseCharacter *characterClass = GetDatabase(*character);
	if (!characterClass || !characterClass->CacheSkillLevels().Contains(this))
		return false;

	const AttributeAmounts attributes = GetCharacterAttributes(*character);
	for (const auto &[attribute, required] : CacheRequireAttributeAmounts())
	{
		const float *amount = attributes.Find(attribute);
		if (!amount || *amount < required)
			return refuse(GameMessage::NotEnoughAttributeAmounts);
	}

	std::map<const BaseSkill *, short> learned;
	for (const auto &skill : character->Skills())
		if (skill->GetSkill())
			learned[skill->GetSkill()] = skill->level;
	for (const auto &[skill, required] : CacheRequireSkillLevels())
	{
		const auto found = learned.find(skill);
		if (found == learned.end() || found->second < required)
			return refuse(GameMessage::NotEnoughSkillLevels);
	}

	if (character->Level() < GetRequireCharacterLevel(level))
		return refuse(GameMessage::NotEnoughLevel);
	if (!HasNextLevel(*character, level))
		return refuse(GameMessage::SkillReachedMaxLevel);
	if (checkSkillPoint && character->SkillPoint() <= 0)
		return refuse(GameMessage::NotEnoughSkillPoint);
	return true;
}

bool BaseSkill::HasNextLevel(ICharacterData &character, short level) const
{
	const BaseCharacter *characterClass = GetDatabase(character);
	return characterClass && characterClass->CacheSkillLevels().Contains(this) && (maxLevel <= 0 || level < maxLevel);
}

bool BaseSkill::CanUse(ICharacterEntity *character, short level, bool isLeftHand, GameMessage &gameMessage,
					   bool isItem) const
{
	gameMessage = GameMessage::None;
	if (!character)
		return false;
	const auto refuse = [&](GameMessage reason)
	{
		gameMessage = reason;
		return false;
	};
	if (level <= 0)
		return refuse(GameMessage::SkillLevelIsZero);

	auto *player = dynamic_cast<IPlayerCharacterEntity *>(character);
	if (player)
	{
		if (!isItem && !IsAvailable(*character))
			return refuse(GameMessage::SkillIsNotLearned);
		if (!IsPassive())
		{
			const bool hasWeapon = HasAvailableWeapon(*character);
			if (!availableBuildings.empty() && !HasAvailableBuilding(*character))
				return refuse(GameMessage::NoAvailableBuilding);
			if (!hasWeapon)
				return refuse(GameMessage::CannotUseSkillByCurrentWeapon);
		}
	}

	if (character->CurrentMp() < GetConsumeMp(level))
		return refuse(GameMessage::NotEnoughMp);
	const int usage = IndexOfSkillUsage(*character, DataId(), SkillUsageType::Skill);
	if (usage >= 0 && character->SkillUsages()[usage]->coolDownRemainsDuration > 0.0f)
		return refuse(GameMessage::SkillIsCoolingDown);
	if (IsCraftItem())
		return player && GetItemCraft().CanCraft(*player, gameMessage);

	if (RequiredTarget())
	{
		const SceneObject *target = character->GetTargetEntity();
		if (!target || (!target->Get<ICharacterEntity>() && !target->Get<IBuildingEntity>()))
			return refuse(GameMessage::NoSkillTarget);
		if (Distance(character->MovementTransform().Position(), target->Position()) >
			GetCastDistance(*character, level, isLeftHand))
			return refuse(GameMessage::CharacterIsTooFar);
	}

	const Shared<CharacterItem> weapon = GetAvailableWeapon(*character, isLeftHand);
	if (IsAttack() && GetUseAmmoAmount() > 0 &&
		!character->ValidateAmmo(weapon.get(), static_cast<std::int16_t>(GetUseAmmoAmount())))
		return refuse(GameMessage::NoAmmo);
	return true;
}

bool BaseSkill::NeedsWeapon() const
{
	return std::ranges::any_of(availableWeapons, [](const WeaponType *type) { return type != nullptr; });
}

bool BaseSkill::HasAvailableWeapon(ICharacterEntity &character) const
{
	if (!NeedsWeapon())
		return true;
	const auto hands = character.GetEquipWeapons();
	const IWeaponItem *right = hands->GetRightHandWeaponItem();
	const IWeaponItem *left = hands->GetLeftHandWeaponItem();
	const IWeaponItem *unarmed = !right && !left ? GameInstance::Singleton()->DefaultWeaponItem() : nullptr;
	return std::ranges::any_of(availableWeapons,
							   [&](const WeaponType *type)
							   {
								   return type && ((right && right->GetWeaponType() == type) ||
												   (left && left->GetWeaponType() == type) ||
												   (unarmed && unarmed->GetWeaponType() == type));
							   });
}

bool BaseSkill::HasAvailableBuilding(ICharacterEntity &character) const
{
	// Crafting that needs water accepts wading in place of a building.
	if (IsCraftItem() && range < 0.1f)
		if (const auto submersion = character.GetSubmersion())
			if (submersion->current < submersion->underWater && submersion->current > 0.01f)
				return true;
	for (const IBuildingEntity *building : character.FindBuildings(range))
		for (const Ref<IBuildingEntity> &available : availableBuildings)
			if (available && available->DataId() == building->DataId())
				return true;
	return false;
}

SceneObject &BaseSkill::GetApplyTransform(ICharacterEntity &skillUser, bool isLeftHand) const
{
	return skillUser.MovementTransform();
}

float BaseSkill::GetCoolDownDuration(short level) const
{
	return std::max(coolDownDuration.GetAmount(level), 0.0f);
}

short BaseSkill::GetRequireCharacterLevel(short level) const
{
	return requirement.characterLevel.GetAmount(static_cast<short>(level + 1));
}

bool BaseSkill::IsAvailable(ICharacterData &character) const
{
	return CharacterDataCacheManager::GetCaches(character).Skills.Get(this) > 0;
}

DamageAmounts BaseSkill::GetAttackDamages(ICharacterData &skillUser, short skillLevel, bool isLeftHand) const
{
	DamageAmounts damages;
	if (!IsAttack())
		return damages;
	GameDataHelpers::CombineDamages(damages, GetBaseAttackDamageAmount(skillUser, skillLevel, isLeftHand));
	const ElementAmounts inflictions = GetAttackWeaponDamageInflictions(skillUser, skillLevel);
	if (!inflictions.IsEmpty())
	{
		const MinMaxFloat weaponDamage = GetWeaponDamage(skillUser, isLeftHand).second;
		for (const auto &[element, rate] : inflictions)
			GameDataHelpers::CombineDamages(damages, {element, weaponDamage * rate});
	}
	GameDataHelpers::CombineDamages(damages, GetAttackAdditionalDamageAmounts(skillUser, skillLevel));
	if (IsIncreaseAttackDamageAmountsWithBuffs(skillUser, skillLevel))
		GameDataHelpers::CombineDamages(damages, CharacterDataCacheManager::GetCaches(skillUser).IncreaseDamages);
	return damages;
}

const AttributeAmounts &BaseSkill::CacheRequireAttributeAmounts() const
{
	if (!requireAttributeAmounts)
		GameDataHelpers::CombineAttributes(requireAttributeAmounts.emplace(), requirement.attributeAmounts, 1.0f);
	return *requireAttributeAmounts;
}

const SkillLevels &BaseSkill::CacheRequireSkillLevels() const
{
	if (!requireSkillLevels)
		GameDataHelpers::CombineSkills(requireSkillLevels.emplace(), requirement.skillLevels);
	return *requireSkillLevels;
}

std::string BaseSkill::AvailableWeaponsText() const
{
	std::string text;
	for (const WeaponType *type : availableWeapons)
		if (type)
			text += (text.empty() ? "" : "/") + type->Title();
	return text;
}

std::string BaseSkill::AvailableBuildingsText() const
{
	std::string text;
	for (const Ref<IBuildingEntity> &building : availableBuildings)
	{
		if (!building)
			break;
		text += (text.empty() ? "" : " / ") + building->Title();
	}
	return text;
}

}
