/*
 * Declares the view of a buff's effects together with the small record that feeds it. The record
 * is handed to the base entry, and GetBuff and Level read it back from there, so the view has no
 * second copy to keep in step.
 */
#pragma once

#include "ui/framework/lists/SubView.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Forward declarations are enough for the references below; a source that fills these views
// includes their full headers.
class UIArmorAmounts;
class UIAttributeAmounts;
class UICharacterStats;
class UIDamageElementAmounts;
class UIResistanceAmounts;
struct Buff;

// The default value, no buff at level 0, is what UICharacterBuff passes to empty this view.
struct UIBuffData
{
	const Buff *buff = nullptr; // part of a game data asset
	std::int16_t targetLevel = 0;
};

// Shows what a buff does at a level. Whatever it doesn't do is hidden.
class UIBuff : public UISelectionEntry<UIBuffData>
{
public:
	static void Describe(ClassInfo<UIBuff> &c);

	UILocaleKeySetting formatKeyDuration = UIFormatKeys::UI_FORMAT_BUFF_DURATION;
	UILocaleKeySetting formatKeyRecoveryHp = UIFormatKeys::UI_FORMAT_BUFF_RECOVERY_HP;
	UILocaleKeySetting formatKeyRecoveryMp = UIFormatKeys::UI_FORMAT_BUFF_RECOVERY_MP;
	UILocaleKeySetting formatKeyRecoveryPirodo = UIFormatKeys::UI_FORMAT_BUFF_RECOVERY_STAMINA;
	UILocaleKeySetting formatKeyRecoveryFood = UIFormatKeys::UI_FORMAT_BUFF_RECOVERY_FOOD;
	UILocaleKeySetting formatKeyRecoveryWater = UIFormatKeys::UI_FORMAT_BUFF_RECOVERY_WATER;
	TextRef uiTextDuration, uiTextRecoveryHp, uiTextRecoveryMp, uiTextRecoveryPirodo, uiTextRecoveryFood,
		uiTextRecoveryWater;
	Ref<UICharacterStats> uiBuffStats, uiBuffStatsRate;
	Ref<UIAttributeAmounts> uiBuffAttributes, uiBuffAttributesRate;
	Ref<UIResistanceAmounts> uiBuffResistances;
	Ref<UIArmorAmounts> uiBuffArmors;
	Ref<UIDamageElementAmounts> uiBuffDamages, uiDamageOverTimes;
	Ref<SceneObject> disallowMoveObject, disallowAttackObject, disallowUseSkillObject, disallowUseItemObject;

	// Null while the entry has no buff, so callers have to test it.
	const Buff *GetBuff() const { return Data().buff; }
	std::int16_t Level() const { return Data().targetLevel; }

protected:
	void UpdateData() override;
};

}
