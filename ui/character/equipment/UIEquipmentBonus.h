#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class EquipmentSet;
struct EquipmentBonus;

// The formats and the label of the views that turn equipment bonuses into text.
struct EquipmentBonusView
{
	UILocaleKeySetting formatKeyHpStats = UIFormatKeys::UI_FORMAT_HP;
	UILocaleKeySetting formatKeyMpStats = UIFormatKeys::UI_FORMAT_MP;
	UILocaleKeySetting formatKeyAccuracyStats = UIFormatKeys::UI_FORMAT_ACCURACY;
	UILocaleKeySetting formatKeyEvasionStats = UIFormatKeys::UI_FORMAT_EVASION;
	UILocaleKeySetting formatKeyCriRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_RATE;
	UILocaleKeySetting formatKeyCriDmgRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE;
	UILocaleKeySetting formatKeyBlockRateStats = UIFormatKeys::UI_FORMAT_BLOCK_RATE;
	UILocaleKeySetting formatKeyBlockDmgRateStats = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE;
	UILocaleKeySetting formatKeyMoveSpeedStats = UIFormatKeys::UI_FORMAT_MOVE_SPEED;
	UILocaleKeySetting formatKeyAtkSpeedStats = UIFormatKeys::UI_FORMAT_ATTACK_SPEED;
	UILocaleKeySetting formatKeyWeightLimitStats = UIFormatKeys::UI_FORMAT_WEIGHT;
	UILocaleKeySetting formatKeySlotLimitStats = UIFormatKeys::UI_FORMAT_SLOT;
	UILocaleKeySetting formatKeyPirodoStats = UIFormatKeys::UI_FORMAT_STAMINA;
	UILocaleKeySetting formatKeyFoodStats = UIFormatKeys::UI_FORMAT_FOOD;
	UILocaleKeySetting formatKeyWaterStats = UIFormatKeys::UI_FORMAT_WATER;

	UILocaleKeySetting formatKeyHpRateStats = UIFormatKeys::UI_FORMAT_HP_RATE;
	UILocaleKeySetting formatKeyMpRateStats = UIFormatKeys::UI_FORMAT_MP_RATE;
	UILocaleKeySetting formatKeyAccuracyRateStats = UIFormatKeys::UI_FORMAT_ACCURACY_RATE;
	UILocaleKeySetting formatKeyEvasionRateStats = UIFormatKeys::UI_FORMAT_EVASION_RATE;
	UILocaleKeySetting formatKeyCriRateRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_RATE_RATE;
	UILocaleKeySetting formatKeyCriDmgRateRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyBlockRateRateStats = UIFormatKeys::UI_FORMAT_BLOCK_RATE_RATE;
	UILocaleKeySetting formatKeyBlockDmgRateRateStats = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyMoveSpeedRateStats = UIFormatKeys::UI_FORMAT_MOVE_SPEED_RATE;
	UILocaleKeySetting formatKeyAtkSpeedRateStats = UIFormatKeys::UI_FORMAT_ATTACK_SPEED_RATE;
	UILocaleKeySetting formatKeyWeightLimitRateStats = UIFormatKeys::UI_FORMAT_WEIGHT_RATE;
	UILocaleKeySetting formatKeySlotLimitRateStats = UIFormatKeys::UI_FORMAT_SLOT_RATE;
	UILocaleKeySetting formatKeyPirodoRateStats = UIFormatKeys::UI_FORMAT_STAMINA_RATE;
	UILocaleKeySetting formatKeyFoodRateStats = UIFormatKeys::UI_FORMAT_FOOD_RATE;
	UILocaleKeySetting formatKeyWaterRateStats = UIFormatKeys::UI_FORMAT_WATER_RATE;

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
