#include "ui/character/stats/UICharacter.h"

#include <algorithm>

#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterAttribute.h"
#include "character/records/CharacterLookups.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/stats/CharacterDataCache.h"
#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/items/ItemExtension.h"
#include "core/rules/Attribute.h"
#include "core/rules/GameDataHelpers.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/combat/DamageableEntity.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterAttribute.h"
#include "ui/character/stats/UICharacterClass.h"
#include "ui/character/stats/UICharacterStats.h"

namespace Talvaro
{

bool IsLevelShown(ICharacterData &character)
{
	const auto *monster = dynamic_cast<const MonsterCharacter *>(GetDatabase(character));
	return !monster || !monster->iswaveMonster;
}

void UICharacter::UICharacterAttributePair::Describe(ClassInfo<UICharacterAttributePair> &c)
{
	c.Fields<&UICharacterAttributePair::attribute, &UICharacterAttributePair::ui>();
}

void UICharacter::Describe(ClassInfo<UICharacter> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacter::formatKeyName, &UICharacter::formatKeyLevel, &UICharacter::formatKeyStatPoint,
			 &UICharacter::formatKeySkillPoint, &UICharacter::formatKeyGold, &UICharacter::formatKeyWeightLimitStats,
			 &UICharacter::formatKeySlotLimitStats, &UICharacter::formatKeyWeaponDamage, &UICharacter::uiTextName,
			 &UICharacter::uiTextLevel, &UICharacter::uiTextStatPoint, &UICharacter::uiTextSkillPoint,
			 &UICharacter::uiTextGold, &UICharacter::uiTextWeightLimit, &UICharacter::uiTextSlotLimit,
			 &UICharacter::uiTextWeaponDamages, &UICharacter::uiGageExp, &UICharacter::uiGageHp, &UICharacter::uiGageMp,
			 &UICharacter::uiGagePirodo, &UICharacter::uiGageFood, &UICharacter::uiGageWater,
			 &UICharacter::uiRightHandDamages, &UICharacter::uiLeftHandDamages, &UICharacter::uiCharacterStats,
			 &UICharacter::uiCharacterBuffs, &UICharacter::uiCharacterResistances, &UICharacter::uiCharacterArmors,
			 &UICharacter::uiCharacterClass, &UICharacter::uiCharacterAttributes, &UICharacter::showStatsWithBuffs,
			 &UICharacter::showAttributeWithBuffs, &UICharacter::showResistanceWithBuffs,
			 &UICharacter::showArmorWithBuffs, &UICharacter::showDamageWithBuffs>();
}

void UICharacter::UpdateData()
{
	shownName.reset();
	shownLevel.reset();
	ICharacterData *character = Data().Get();
	const StatTotals totals = character ? ShownTotals(*character) : StatTotals();
	if (uiTextWeightLimit || uiTextSlotLimit)
	{
		const CharacterDataCache none;
		const CharacterDataCache &cache = character ? CharacterDataCacheManager::GetCaches(*character) : none;
		uiTextWeightLimit.Format(formatKeyWeightLimitStats, FormatNumber(cache.TotalItemWeight, 2),
								 FormatNumber(cache.LimitItemWeight, 2));
		uiTextSlotLimit.Format(formatKeySlotLimitStats, cache.TotalItemSlot, cache.LimitItemSlot);
	}
	UpdateDamages(character, totals);
	ShowAmounts(uiCharacterStats, totals.Stats, UICharacterStats::DisplayType::Simple, false, character != nullptr);
	ShowAmounts(uiCharacterResistances, totals.Resistances, false, character != nullptr);
	ShowAmounts(uiCharacterArmors, totals.Armors, false, character != nullptr);
	UpdateAttributes(character, totals);
	if (uiCharacterBuffs)
		uiCharacterBuffs->UpdateData(Data());
}

StatTotals UICharacter::ShownTotals(ICharacterData &character) const
{
	const bool showsDamages = uiTextWeaponDamages || uiRightHandDamages || uiLeftHandDamages;
	StatTotals totals;
	if (uiCharacterStats)
		totals.Stats = GetStats(character, true, showStatsWithBuffs);
	if (!uiCharacterAttributes.empty())
		totals.Attributes = GetAttributes(character, true, showAttributeWithBuffs);
	if (uiCharacterResistances)
		totals.Resistances = GetResistances(character, true, showResistanceWithBuffs);
	if (uiCharacterArmors)
		totals.Armors = GetArmors(character, true, showArmorWithBuffs);
	if (showsDamages)
		totals.IncreaseDamages = GetIncreaseDamages(character, true, showDamageWithBuffs);
	if (uiCharacterStats || !uiCharacterAttributes.empty() || uiCharacterResistances || uiCharacterArmors ||
		showsDamages)
		GetEquipmentSetBonus(character, totals);
	return totals;
}

void UICharacter::UpdateDamages(ICharacterData *character, const StatTotals &totals) const
{
	if (!uiTextWeaponDamages && !uiRightHandDamages && !uiLeftHandDamages)
		return;
	std::string text;
	const auto addLine = [&](MinMaxFloat damage)
	{
		text.append(text.empty() ? "" : "\n")
			.append(Localize(formatKeyWeaponDamage, FormatNumber(damage.min, 0), FormatNumber(damage.max, 0)));
	};
	const auto updateHand =
		[&](const Shared<CharacterItem> EquipWeapons::*hand, const Ref<UIDamageElementAmounts> &view)
	{
		const CharacterItem *item = character ? ((*character->GetEquipWeapons()).*hand).get() : nullptr;
		if (!item || !item->GetWeaponItem())
			return HideSubView(view);
		DamageAmounts damages = totals.IncreaseDamages;
		GameDataHelpers::CombineDamages(damages, item->GetDamageAmount(*character));
		addLine(GameDataHelpers::GetSumDamages(damages));
		ShowAmounts(view, std::move(damages), false);
	};
	updateHand(&EquipWeapons::rightHand, uiRightHandDamages);
	updateHand(&EquipWeapons::leftHand, uiLeftHandDamages);
	if (text.empty())
		addLine(character
					? ItemExtension::GetDamageAmount(GameInstance::Singleton()->DefaultWeaponItem(), 1, 1.0f, character)
						  .second
					: MinMaxFloat());
	uiTextWeaponDamages.SetText(std::move(text));
}

void UICharacter::UpdateAttributes(ICharacterData *character, const StatTotals &totals) const
{
	for (auto pair = uiCharacterAttributes.begin(); pair != uiCharacterAttributes.end(); ++pair)
	{
		const auto isSame = [&](const UICharacterAttributePair &other)
		{ return other.ui && other.attribute == pair->attribute; };
		if (!pair->attribute || !pair->ui || std::any_of(uiCharacterAttributes.begin(), pair, isSame))
			continue;
		if (!character)
		{
			HideSubView(pair->ui);
			continue;
		}
		const int index = IndexOfAttribute(*character, pair->attribute->DataId());
		pair->ui->Setup({index < 0 ? CharacterAttribute::Create(*pair->attribute, 0) : character->Attributes()[index],
						 totals.Attributes.Get(pair->attribute)},
						Data(), index);
		ShowSubView(pair->ui);
	}
}

void UICharacter::UpdateUI()
{
	ICharacterData *character = Data().Get();
	UpdateNameAndLevel(character);
	UpdateExperience(character);
	UpdatePoints(character);
	if (uiCharacterClass)
		uiCharacterClass->SetData(character ? GetDatabase(*character) : nullptr);
}

void UICharacter::UpdateNameAndLevel(ICharacterData *character)
{
	if (!character)
	{
		shownName.reset();
		shownLevel.reset();
		if (uiTextName)
			uiTextName.Format(formatKeyName, LanguageManager::GetUnknowTitle());
		return uiTextLevel.Format(formatKeyLevel, 1);
	}
	if (uiTextName)
	{
		// A monster's title is translated; its name is not.
		const auto *entity = dynamic_cast<const BaseGameEntity *>(Data().Entity());
		if (std::string name = entity ? entity->Title() : character->CharacterName(); name != shownName)
		{
			uiTextName.Format(formatKeyName, EscapeTags(name));
			shownName = std::move(name);
		}
	}
	if (const int level = character->Level(); level != shownLevel)
	{
		uiTextLevel.Format(formatKeyLevel, level);
		shownLevel = level;
	}
	uiTextLevel.SetActive(IsLevelShown(*character));
}

void UICharacter::UpdateExperience(ICharacterData *character)
{
	if (!uiGageExp.IsSet())
		return;
	if (!character)
		return uiGageExp.Update(0, 0);
	if (const int next = GetNextLevelExp(*character); next >= 1)
		return uiGageExp.Update(character->Exp(), next);
	// At the highest level the gauge is full, with the amount of the last level-up.
	const std::vector<int> &table = GameInstance::Singleton()->ExpTree();
	const int index = character->Level() - 2;
	const int last = index >= 1 && index < std::ssize(table) ? table[static_cast<std::size_t>(index)] : 0;
	uiGageExp.Update(last, last);
}

void UICharacter::UpdatePoints(ICharacterData *character) const
{
	if (!uiTextStatPoint && !uiTextSkillPoint && !uiTextGold)
		return;
	auto *player = dynamic_cast<IPlayerCharacterData *>(character);
	if (uiTextStatPoint)
		uiTextStatPoint.Format(formatKeyStatPoint,
							   FormatNumber(player ? AttributeExtension::AvailableStatPoints(*player) : 0.0f, 0));
	uiTextSkillPoint.Format(formatKeySkillPoint, player ? player->SkillPoint() : 0);
	uiTextGold.Format(formatKeyGold, player ? player->UserCash() : 0);
}

void UICharacter::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (!uiGageHp.IsSet() && !uiGageMp.IsSet() && !uiGagePirodo.IsSet() && !uiGageFood.IsSet() && !uiGageWater.IsSet())
		return;
	ICharacterData *character = Data().Get();
	if (!character)
	{
		for (UIGageValue *gauge : {&uiGageHp, &uiGageMp, &uiGagePirodo, &uiGageFood, &uiGageWater})
			gauge->Update(0, 0);
		return;
	}
	const CharacterDataCache &stats = CharacterDataCacheManager::GetCaches(*character);
	const auto *entity = dynamic_cast<const DamageableEntity *>(character);
	const int maxHp = entity ? entity->MaxHp() : stats.MaxHp;
	uiGageHp.Update(std::min(character->CurrentHp(), maxHp), maxHp); // a stranger's maximum may be higher
	uiGageMp.Update(character->CurrentMp(), stats.MaxMp);
	uiGagePirodo.Update(character->CurrentPirodo(), stats.MaxPirodo);
	uiGageFood.Update(character->CurrentFood(), stats.MaxFood);
	uiGageWater.Update(character->CurrentWater(), stats.MaxWater);
}
}
