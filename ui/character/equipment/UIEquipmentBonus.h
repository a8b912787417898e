#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ui/character/stats/StatFormatKeys.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class EquipmentSet;
struct EquipmentBonus;

// The formats and the label of the views that turn equipment bonuses into text.
struct EquipmentBonusView : StatFormatKeys
{
	UILocaleKeySetting formatKeyAttributeAmount = UIFormatKeys::UI_FORMAT_ATTRIBUTE_AMOUNT;
	UILocaleKeySetting formatKeyAttributeAmountRate = UIFormatKeys::UI_FORMAT_ATTRIBUTE_RATE;
	UILocaleKeySetting formatKeyResistanceAmount = UIFormatKeys::UI_FORMAT_RESISTANCE_AMOUNT;
	UILocaleKeySetting formatKeyDamageAmount = UIFormatKeys::UI_FORMAT_DAMAGE_WITH_ELEMENTAL;
	UILocaleKeySetting formatKeyArmorAmount = UIFormatKeys::UI_FORMAT_ARMOR_AMOUNT;
	UILocaleKeySetting formatKeySkillLevel = UIFormatKeys::UI_FORMAT_SKILL_LEVEL;

	TextRef uiTextAllBonus; // inactive without lines

	// A line for each value that isn't zero.
	std::string GetEquipmentBonusText(const EquipmentBonus &bonus) const;

protected:
	template <class View> static void DescribeFormats(ClassInfo<View> &c);
};

template <class T> class UIBaseEquipmentBonus : public UISelectionEntry<T>, public EquipmentBonusView
{
};

struct UIEquipmentSetData
{
	const EquipmentSet *equipmentSet = nullptr;
	int equippedCount = 0; // as the stat cache counts: the number of effects that apply
};

// The numbered effects of an equipment set, with those that apply marked.
class UIEquipmentSet : public UIBaseEquipmentBonus<UIEquipmentSetData>
{
public:
	static void Describe(ClassInfo<UIEquipmentSet> &c);

	UILocaleKeySetting formatKeySet = UIFormatKeys::UI_FORMAT_EQUIPMENT_SET;
	// {0} is the effect's number, {1} its lines, {2} the number of pieces that it needs.
	UILocaleKeySetting formatKeyAppliedEffect = UIFormatKeys::UI_FORMAT_EQUIPMENT_SET_APPLIED_EFFECT;
	UILocaleKeySetting formatKeyUnappliedEffect = UIFormatKeys::UI_FORMAT_EQUIPMENT_SET_UNAPPLIED_EFFECT;

protected:
	void UpdateData() override;
};

struct UIEquipmentSocketsData
{
	std::vector<std::int32_t> sockets; // data ids of the enhancers
	int maxSocket = 0;
};

// An item's sockets, each empty or with its enhancer's bonus.
class UIEquipmentSockets : public UIBaseEquipmentBonus<UIEquipmentSocketsData>
{
public:
	static void Describe(ClassInfo<UIEquipmentSockets> &c);

	UILocaleKeySetting formatKeySocketFilled = UIFormatKeys::UI_FORMAT_EQUIPMENT_SOCKET_FILLED;
	UILocaleKeySetting formatKeySocketEmpty = UIFormatKeys::UI_FORMAT_EQUIPMENT_SOCKET_EMPTY;

protected:
	void UpdateData() override;
};

}
