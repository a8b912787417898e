#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

class Attribute;
class UIArmorAmounts;
class UICharacterAttribute;
class UICharacterBuffs;
class UICharacterClass;
class UICharacterStats;
class UIDamageElementAmounts;
class UIResistanceAmounts;
struct StatTotals;

// False for the monsters of a night's waves: they all arrive at level 1, however strong they are.
bool IsLevelShown(ICharacterData &character);

// The summary of a character, a record or an entity. Gauges follow it in every frame; name, level, experience, points
// and cash at each redraw; totals, attributes and buffs when the data is set. Only totals that are shown are computed.
class UICharacter : public UISelectionEntry<CharacterRef>
{
public:
	struct UICharacterAttributePair
	{
		Attribute *attribute = nullptr;
		Ref<UICharacterAttribute> ui;
		static void Describe(ClassInfo<UICharacterAttributePair> &c);
	};

	static void Describe(ClassInfo<UICharacter> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeyStatPoint = UIFormatKeys::UI_FORMAT_STAT_POINTS;
	UILocaleKeySetting formatKeySkillPoint = UIFormatKeys::UI_FORMAT_SKILL_POINTS;
	UILocaleKeySetting formatKeyGold = UIFormatKeys::UI_FORMAT_GOLD;
	UILocaleKeySetting formatKeyWeightLimitStats = UIFormatKeys::UI_FORMAT_CURRENT_WEIGHT;
	UILocaleKeySetting formatKeySlotLimitStats = UIFormatKeys::UI_FORMAT_CURRENT_SLOT;
	UILocaleKeySetting formatKeyWeaponDamage = UIFormatKeys::UI_FORMAT_DAMAGE_AMOUNT;
	TextRef uiTextName, uiTextLevel, uiTextStatPoint, uiTextSkillPoint, uiTextWeightLimit, uiTextSlotLimit,
		uiTextWeaponDamages;
	TextRef uiTextGold; // the user's cash, not the character's gold
	UIGageValue uiGageExp, uiGageHp, uiGageMp, uiGagePirodo, uiGageFood, uiGageWater;

	Ref<UIDamageElementAmounts> uiRightHandDamages, uiLeftHandDamages; // hidden for a hand without a weapon
	Ref<UICharacterStats> uiCharacterStats;
	Ref<UICharacterBuffs> uiCharacterBuffs;
	Ref<UIResistanceAmounts> uiCharacterResistances;
	Ref<UIArmorAmounts> uiCharacterArmors;
	Ref<UICharacterClass> uiCharacterClass;
	std::vector<UICharacterAttributePair> uiCharacterAttributes; // of two for an attribute, the first is filled

	// Totals always include equipment and set bonuses.
	bool showStatsWithBuffs = false;
	bool showAttributeWithBuffs = false;
	bool showResistanceWithBuffs = false;
	bool showArmorWithBuffs = false;
	bool showDamageWithBuffs = false;

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnUpdate() override;

private:
	StatTotals ShownTotals(ICharacterData &character) const;
	void UpdateDamages(ICharacterData *character, const StatTotals &totals) const;
	void UpdateAttributes(ICharacterData *character, const StatTotals &totals) const;
	void UpdateNameAndLevel(ICharacterData *character);
	void UpdateExperience(ICharacterData *character);
	void UpdatePoints(ICharacterData *character) const;

	// What the labels show, so that a periodic redraw formats only what has changed. Reset when the data is set.
	std::optional<std::string> shownName;
	std::optional<int> shownLevel;
};

class UICharacterSelectionManager : public UISelectionManagerOf<UICharacter>
{
};

}
