#pragma once

#include <string>
#include <vector>

#include "core/rules/AmountMap.h"
#include "core/util/MinMaxFloat.h"
#include "ui/framework/lists/SubView.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Shows a map of amounts as text: one line for each entry that isn't zero. Owners set the mode, then the data.
template <class Key, class Value> class UIAmounts : public UISelectionEntry<AmountMap<Key, Value>>
{
public:
	// A label of its own for one key. Content names the key "attribute", "skill", "item" or "damageElement".
	struct TextPair
	{
		Key *key = nullptr; // a missing damage element is the default one
		TextRef uiText;
		static void Describe(ClassInfo<TextPair> &c);
	};

	TextRef uiTextAllAmounts;          // inactive without lines; may be on the view's own object
	std::vector<TextPair> textAmounts; // each shows its key's line, or else its zero text; of two for a key, the later

protected:
	virtual std::string Line(const Key &key, Value amount) const = 0;
	virtual std::string ZeroText(const Key &key) const { return Line(key, Value{}); }

	void UpdateData() override;
};

extern template class UIAmounts<Attribute, float>;
extern template class UIAmounts<BaseItem, short>;
extern template class UIAmounts<BaseSkill, short>;
extern template class UIAmounts<DamageElement, float>;
extern template class UIAmounts<DamageElement, MinMaxFloat>;

// In the views below, `isBonus` gives amounts a sign, and requirements are compared with the local player's character.

class UIAttributeAmounts : public UIAmounts<Attribute, float>
{
public:
	enum class DisplayType
	{
		Simple = 0,
		Rate = 1,
		Requirement = 2,
	};

	static void Describe(ClassInfo<UIAttributeAmounts> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_CURRENT_ATTRIBUTE;
	UILocaleKeySetting formatKeyAmountNotEnough = UIFormatKeys::UI_FORMAT_CURRENT_ATTRIBUTE_NOT_ENOUGH;
	UILocaleKeySetting formatKeySimpleAmount = UIFormatKeys::UI_FORMAT_ATTRIBUTE_AMOUNT;
	UILocaleKeySetting formatKeyRateAmount = UIFormatKeys::UI_FORMAT_ATTRIBUTE_RATE;
	DisplayType displayType = DisplayType::Simple;
	bool isBonus = false;
	bool sumWithEquipments = true; // whether equipment helps to fulfil a requirement

protected:
	std::string Line(const Attribute &attribute, float amount) const override;
	std::string ZeroText(const Attribute &attribute) const override;
};

// In content its labels are "uiTextAllLevels" and "textLevels".
class UISkillLevels : public UIAmounts<BaseSkill, short>
{
public:
	enum class DisplayType
	{
		Simple = 0,
		Requirement = 1,
	};

	static void Describe(ClassInfo<UISkillLevels> &c);

	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_CURRENT_SKILL;
	UILocaleKeySetting formatKeyLevelNotEnough = UIFormatKeys::UI_FORMAT_CURRENT_SKILL_NOT_ENOUGH;
	UILocaleKeySetting formatKeySimpleLevel = UIFormatKeys::UI_FORMAT_SKILL_LEVEL;
	DisplayType displayType = DisplayType::Simple;
	bool isBonus = false;

protected:
	std::string Line(const BaseSkill &skill, short level) const override;
	std::string ZeroText(const BaseSkill &skill) const override;
};

class UIItemAmounts : public UIAmounts<BaseItem, short>
{
public:
	static void Describe(ClassInfo<UIItemAmounts> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_CURRENT_ITEM;
	UILocaleKeySetting formatKeyAmountNotEnough = UIFormatKeys::UI_FORMAT_CURRENT_ITEM_NOT_ENOUGH;
	UILocaleKeySetting formatKeySimpleAmount = UIFormatKeys::UI_FORMAT_ITEM_AMOUNT;
	bool showAsRequirement = false; // with the amount in the inventory

protected:
	std::string Line(const BaseItem &item, short amount) const override;
	std::string ZeroText(const BaseItem &item) const override;
};

class UIArmorAmounts : public UIAmounts<DamageElement, float>
{
public:
	static void Describe(ClassInfo<UIArmorAmounts> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_ARMOR_AMOUNT;
	bool isBonus = false;

protected:
	std::string Line(const DamageElement &element, float amount) const override;
};

class UIResistanceAmounts : public UIAmounts<DamageElement, float>
{
public:
	static void Describe(ClassInfo<UIResistanceAmounts> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_RESISTANCE_AMOUNT;
	bool isBonus = false;

protected:
	std::string Line(const DamageElement &element, float amount) const override;
	std::string ZeroText(const DamageElement &element) const override;
};

// In content its labels are "uiTextAllDamages" and "textDamages".
class UIDamageElementAmounts : public UIAmounts<DamageElement, MinMaxFloat>
{
public:
	static void Describe(ClassInfo<UIDamageElementAmounts> &c);

	UILocaleKeySetting formatKeyDamage = UIFormatKeys::UI_FORMAT_DAMAGE_WITH_ELEMENTAL;
	UILocaleKeySetting formatKeySumDamage = UIFormatKeys::UI_FORMAT_DAMAGE_AMOUNT;
	TextRef uiTextSumDamage;
	bool isBonus = false;

protected:
	std::string Line(const DamageElement &element, MinMaxFloat amount) const override;
	void UpdateData() override;
};

// Fractions of the weapon's damage. In content its labels are "uiTextAllInflictions" and "textInflictions".
class UIDamageElementInflictions : public UIAmounts<DamageElement, float>
{
public:
	static void Describe(ClassInfo<UIDamageElementInflictions> &c);

	UILocaleKeySetting formatKeyInfliction = UIFormatKeys::UI_FORMAT_DAMAGE_INFLICTION; // for the default element
	UILocaleKeySetting formatKeyInflictionAsElemental = UIFormatKeys::UI_FORMAT_DAMAGE_INFLICTION_AS_ELEMENTAL;

protected:
	std::string Line(const DamageElement &element, float rate) const override;
};

// Views of a single element's amount. A missing element is the default one.

struct UIArmorAmountData
{
	DamageElement *damageElement = nullptr;
	float amount = 0.0f;
};

class UIArmorAmount : public UISelectionEntry<UIArmorAmountData>
{
public:
	static void Describe(ClassInfo<UIArmorAmount> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_ARMOR_AMOUNT;
	TextRef uiTextAmount;

protected:
	void UpdateData() override;
};

struct UIDamageElementAmountData
{
	DamageElement *damageElement = nullptr;
	MinMaxFloat amount;
};

class UIDamageElementAmount : public UISelectionEntry<UIDamageElementAmountData>
{
public:
	static void Describe(ClassInfo<UIDamageElementAmount> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_DAMAGE_WITH_ELEMENTAL;
	TextRef uiTextAmount;

protected:
	void UpdateData() override;
};

struct UIDamageElementInflictionData
{
	DamageElement *damageElement = nullptr;
	float infliction = 0.0f; // 1 is 100%
};

class UIDamageElementInfliction : public UISelectionEntry<UIDamageElementInflictionData>
{
public:
	static void Describe(ClassInfo<UIDamageElementInfliction> &c);

	UILocaleKeySetting formatKeyInfliction = UIFormatKeys::UI_FORMAT_DAMAGE_INFLICTION;
	UILocaleKeySetting formatKeyInflictionAsElemental = UIFormatKeys::UI_FORMAT_DAMAGE_INFLICTION_AS_ELEMENTAL;
	TextRef uiTextInfliction;

protected:
	void UpdateData() override;
};

}
