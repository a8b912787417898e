/*
 * Turns amounts keyed by attribute, skill, item or damage element into text. The shared
 * UIAmounts::UpdateData fills the texts bound to single keys, then one text with a line for each
 * amount; it asks the view's Line for an amount and ZeroText where there is none. In requirement
 * mode Line also looks up what the local player has and picks the format for enough or not enough.
 * The views of a single amount at the end write one text straight from their data.
 */
#include "ui/character/stats/UIAmounts.h"

#include <algorithm>
#include <cmath>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/StatTotals.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "core/util/GenericUtils.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Amounts are written without decimals by default; the percentages of attributes and resistances
// ask for 2.
std::string AmountText(float amount, bool isBonus, int decimals = 0)
{
	return isBonus ? GenericUtils::ToBonusString(amount, decimals) : FormatNumber(amount, decimals);
}

// Null while there is no game instance, so callers have to cope with that.
DamageElement *DefaultElement()
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? game->DefaultDamageElement() : nullptr;
}

// A null damage element stands for the default one; with other key types null stays null. The
// constexpr branch is needed because DefaultElement would not convert to their pointer types.
template <class Key> Key *KeyOrDefault(Key *key)
{
	if constexpr (std::is_same_v<Key, DamageElement>)
		return key ? key : DefaultElement();
	else
		return key;
}

std::string ElementTitle(DamageElement *element)
{
	element = KeyOrDefault(element);
	return element ? element->Title() : LanguageManager::GetUnknowTitle();
}

// The plain format gets the percentage as {0}, where its text expects it; the elemental one gets title and percentage.
std::string InflictionText(const UILocaleKeySetting &plain, const UILocaleKeySetting &elemental,
						   const DamageElement *element, float rate)
{
	// A rate of 0.25 becomes 25. A missing element counts as the default one and gets the plain
	// format.
	const std::string percentage = FormatNumber(rate * 100.0f, 0);
	return !element || element == DefaultElement() ? Localize(plain, percentage, percentage)
												   : Localize(elemental, element->Title(), percentage);
}

}

template <class Key, class Value> void UIAmounts<Key, Value>::TextPair::Describe(ClassInfo<TextPair> &c)
{
	// The member is called key for all types, but it is described under a name that fits the type.
	// A new key type would end up as damageElement unless it gets its own case.
	c.Field(std::is_same_v<Key, Attribute>   ? "attribute"
			: std::is_same_v<Key, BaseSkill> ? "skill"
			: std::is_same_v<Key, BaseItem>  ? "item"
											 : "damageElement",
			&TextPair::key);
	c.template Fields<&TextPair::uiText>();
}

template <class Key, class Value> void UIAmounts<Key, Value>::UpdateData()
{
	for (auto pair = textAmounts.begin(); pair != textAmounts.end(); ++pair)
	{
		const Key *key = KeyOrDefault(pair->key);
		if (!key || !pair->uiText)
			continue;
		// If two pairs share a key, the last one that has a text shows the amount and the earlier
		// ones show zero. With fire, ice, fire and 5 for fire, the first reads 0 and the third 5.
		// For damage elements, a pair without a key and one with the default element count as the
		// same.
		const bool isReplaced =
			std::any_of(pair + 1, textAmounts.end(),
						[&](const TextPair &later) { return later.uiText && KeyOrDefault(later.key) == key; });
		const Value amount = isReplaced ? Value{} : this->Data().Get(key);
		pair->uiText.SetText(amount == Value{} ? ZeroText(*key) : Line(*key, amount));
	}
	if (!uiTextAllAmounts)
		return;
	std::string text;
	// Null keys are skipped here, not turned into the default element as in the pairs above.
	for (const auto &[key, amount] : this->Data())
		if (key && amount != Value{})
			text.append(text.empty() ? "" : "\n").append(Line(*key, amount));
	// Noted before the move, because the content of text is unspecified afterwards.
	const bool hasLines = !text.empty();
	uiTextAllAmounts.SetText(std::move(text));
	uiTextAllAmounts.SetActive(hasLines);
}

// The template bodies live in this file, so each combination that a view uses has to be
// instantiated here, or linking fails.
template class UIAmounts<Attribute, float>;
template class UIAmounts<BaseItem, short>;
template class UIAmounts<BaseSkill, short>;
template class UIAmounts<DamageElement, float>;
template class UIAmounts<DamageElement, MinMaxFloat>;

void UIAttributeAmounts::Describe(ClassInfo<UIAttributeAmounts> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIAttributeAmounts::uiTextAllAmounts, &UIAttributeAmounts::textAmounts,
			 &UIAttributeAmounts::formatKeyAmount, &UIAttributeAmounts::formatKeyAmountNotEnough,
			 &UIAttributeAmounts::formatKeySimpleAmount, &UIAttributeAmounts::formatKeyRateAmount,
			 &UIAttributeAmounts::displayType, &UIAttributeAmounts::isBonus>();
}

std::string UIAttributeAmounts::Line(const Attribute &attribute, float amount) const
{
	// A rate is a fraction: 0.125 is shown as 12.5.
	if (displayType == DisplayType::Rate)
		return Localize(formatKeyRateAmount, attribute.Title(), AmountText(amount * 100.0f, isBonus, 2));
	if (displayType != DisplayType::Requirement)
		return Localize(formatKeySimpleAmount, attribute.Title(), AmountText(amount, isBonus));
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// Without a local player the current value is 0, so a positive requirement shows as not met.
	const float current = player ? GetAttributes(*player, sumWithEquipments, false).Get(&attribute) : 0.0f;
	return Localize(amount <= current ? formatKeyAmount : formatKeyAmountNotEnough, attribute.Title(),
					FormatNumber(std::floor(current), 0), FormatNumber(amount, 0)); // 6.5 points are not yet 7
}

std::string UIAttributeAmounts::ZeroText(const Attribute &attribute) const
{
	// An attribute that is not required shows 0 of 0 in the normal format, whatever the player
	// has.
	return displayType == DisplayType::Requirement ? Localize(formatKeyAmount, attribute.Title(), 0, 0)
												   : Line(attribute, 0.0f);
}

void UISkillLevels::Describe(ClassInfo<UISkillLevels> &c)
{
	c.Base<UISelectionEntryBase>();
	// The inherited members are described under this view's own names, so data refers to them as
	// levels.
	c.Field("uiTextAllLevels", &UISkillLevels::uiTextAllAmounts);
	c.Field("textLevels", &UISkillLevels::textAmounts);
	c.Fields<&UISkillLevels::formatKeyLevel, &UISkillLevels::formatKeyLevelNotEnough,
			 &UISkillLevels::formatKeySimpleLevel, &UISkillLevels::displayType, &UISkillLevels::isBonus>();
}

std::string UISkillLevels::Line(const BaseSkill &skill, short level) const
{
	if (displayType != DisplayType::Requirement)
		return Localize(formatKeySimpleLevel, skill.Title(), AmountText(level, isBonus));
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// Learned levels are what count: 3 learned against 5 required gives the not-enough format with
	// 3 and 5.
	const int current = player ? GetLearnedSkillLevel(*player, skill.DataId()) : 0;
	return Localize(current < level ? formatKeyLevelNotEnough : formatKeyLevel, skill.Title(), current, level);
}

std::string UISkillLevels::ZeroText(const BaseSkill &skill) const
{
	return displayType == DisplayType::Requirement ? Localize(formatKeyLevel, skill.Title(), 0, 0) : Line(skill, 0);
}

void UIItemAmounts::Describe(ClassInfo<UIItemAmounts> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIItemAmounts::uiTextAllAmounts, &UIItemAmounts::textAmounts, &UIItemAmounts::formatKeyAmount,
			 &UIItemAmounts::formatKeyAmountNotEnough, &UIItemAmounts::formatKeySimpleAmount,
			 &UIItemAmounts::showAsRequirement>();
}

std::string UIItemAmounts::Line(const BaseItem &item, short amount) const
{
	if (!showAsRequirement)
		return Localize(formatKeySimpleAmount, item.Title(), amount);
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// The count comes from the non-equipped items. Owning 3 where 10 are needed picks the
	// not-enough format; owning exactly 10 is enough.
	const int owned = player ? CountNonEquipItems(*player, item.DataId()) : 0;
	return Localize(owned < amount ? formatKeyAmountNotEnough : formatKeyAmount, item.Title(), owned, amount);
}

std::string UIItemAmounts::ZeroText(const BaseItem &item) const
{
	return Localize(formatKeyAmount, item.Title(), 0, 0);
}

void UIArmorAmounts::Describe(ClassInfo<UIArmorAmounts> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIArmorAmounts::uiTextAllAmounts, &UIArmorAmounts::textAmounts, &UIArmorAmounts::formatKeyAmount,
			 &UIArmorAmounts::isBonus>();
}

std::string UIArmorAmounts::Line(const DamageElement &element, float amount) const
{
	return Localize(formatKeyAmount, element.Title(), AmountText(amount, isBonus));
}

void UIResistanceAmounts::Describe(ClassInfo<UIResistanceAmounts> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIResistanceAmounts::uiTextAllAmounts, &UIResistanceAmounts::textAmounts,
			 &UIResistanceAmounts::formatKeyAmount, &UIResistanceAmounts::isBonus>();
}

std::string UIResistanceAmounts::Line(const DamageElement &element, float amount) const
{
	// Resistance is a fraction as well, so 0.25 is shown as 25, unlike armor, which is shown as it
	// is.
	return Localize(formatKeyAmount, element.Title(), AmountText(amount * 100.0f, isBonus, 2));
}

std::string UIResistanceAmounts::ZeroText(const DamageElement &element) const
{
	// Zero is written without the two decimals that Line asks for.
	return Localize(formatKeyAmount, element.Title(), AmountText(0.0f, isBonus));
}

void UIDamageElementAmounts::Describe(ClassInfo<UIDamageElementAmounts> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("uiTextAllDamages", &UIDamageElementAmounts::uiTextAllAmounts);
	c.Field("textDamages", &UIDamageElementAmounts::textAmounts);
	c.Fields<&UIDamageElementAmounts::uiTextSumDamage, &UIDamageElementAmounts::formatKeyDamage,
			 &UIDamageElementAmounts::formatKeySumDamage, &UIDamageElementAmounts::isBonus>();
}

std::string UIDamageElementAmounts::Line(const DamageElement &element, MinMaxFloat amount) const
{
	// Just the minimum takes the bonus form; the maximum follows as a plain number.
	return Localize(formatKeyDamage, element.Title(), AmountText(amount.min, isBonus), FormatNumber(amount.max, 0));
}

void UIDamageElementAmounts::UpdateData()
{
	// The base fills the texts per element first; a view without a sum text is then done.
	UIAmounts::UpdateData();
	if (!uiTextSumDamage)
		return;
	// Entries without an element are left out, as in the combined text, so the sum matches its
	// lines. Fire 2 to 4 and ice 1 to 3 give 3 to 7. With no entries the sum text still gets
	// written, with zeros.
	MinMaxFloat sum;
	for (const auto &[element, amount] : Data())
		if (element)
			sum += amount;
	uiTextSumDamage.Format(formatKeySumDamage, AmountText(sum.min, isBonus), FormatNumber(sum.max, 0));
}

void UIDamageElementInflictions::Describe(ClassInfo<UIDamageElementInflictions> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("uiTextAllInflictions", &UIDamageElementInflictions::uiTextAllAmounts);
	c.Field("textInflictions", &UIDamageElementInflictions::textAmounts);
	c.Fields<&UIDamageElementInflictions::formatKeyInfliction,
			 &UIDamageElementInflictions::formatKeyInflictionAsElemental>();
}

std::string UIDamageElementInflictions::Line(const DamageElement &element, float rate) const
{
	// The element is never null here, so the plain format is chosen just for the default element.
	return InflictionText(formatKeyInfliction, formatKeyInflictionAsElemental, &element, rate);
}

void UIArmorAmount::Describe(ClassInfo<UIArmorAmount> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIArmorAmount::formatKeyAmount, &UIArmorAmount::uiTextAmount>();
}

void UIArmorAmount::UpdateData()
{
	// Data without an element gets the default element's title, or the unknown title if there is
	// no default either.
	uiTextAmount.Format(formatKeyAmount, ElementTitle(Data().damageElement), FormatNumber(Data().amount, 0));
}

void UIDamageElementAmount::Describe(ClassInfo<UIDamageElementAmount> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIDamageElementAmount::formatKeyAmount, &UIDamageElementAmount::uiTextAmount>();
}

void UIDamageElementAmount::UpdateData()
{
	uiTextAmount.Format(formatKeyAmount, ElementTitle(Data().damageElement), FormatNumber(Data().amount.min, 0),
						FormatNumber(Data().amount.max, 0));
}

void UIDamageElementInfliction::Describe(ClassInfo<UIDamageElementInfliction> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIDamageElementInfliction::formatKeyInfliction,
			 &UIDamageElementInfliction::formatKeyInflictionAsElemental,
			 &UIDamageElementInfliction::uiTextInfliction>();
}

void UIDamageElementInfliction::UpdateData()
{
	// The format depends on the element, so the helper returns the finished text and it is set as
	// it is.
	uiTextInfliction.SetText(
		InflictionText(formatKeyInfliction, formatKeyInflictionAsElemental, Data().damageElement, Data().infliction));
}

}
