/*
 * Turns a buff and a level into text lines, amount views and flags. UpdateData lets BuffValues
 * work out the numbers for the level once, then passes them on group by group: single numbers to
 * labels, sets of values to nested views, and the disallow flags to plain scene objects. Without a
 * buff the same steps run on default values, so there is no separate path for clearing the view.
 */
#include "ui/character/buffs/UIBuff.h"

#include "character/stats/BuffValues.h"
#include "core/skills/Buff.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterStats.h"

namespace Talvaro
{

void UIBuff::Describe(ClassInfo<UIBuff> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIBuff::formatKeyDuration, &UIBuff::formatKeyRecoveryHp, &UIBuff::formatKeyRecoveryMp,
			 &UIBuff::formatKeyRecoveryPirodo, &UIBuff::formatKeyRecoveryFood, &UIBuff::formatKeyRecoveryWater,
			 &UIBuff::uiTextDuration, &UIBuff::uiTextRecoveryHp, &UIBuff::uiTextRecoveryMp,
			 &UIBuff::uiTextRecoveryPirodo, &UIBuff::uiTextRecoveryFood, &UIBuff::uiTextRecoveryWater,
			 &UIBuff::uiBuffStats, &UIBuff::uiBuffStatsRate, &UIBuff::uiBuffAttributes, &UIBuff::uiBuffAttributesRate,
			 &UIBuff::uiBuffResistances, &UIBuff::uiBuffArmors, &UIBuff::uiBuffDamages, &UIBuff::uiDamageOverTimes,
			 &UIBuff::disallowMoveObject, &UIBuff::disallowAttackObject, &UIBuff::disallowUseSkillObject,
			 &UIBuff::disallowUseItemObject>();
}

void UIBuff::UpdateData()
{
	// May be null, which is why the flags further down test the pointer before reading from it.
	const Buff *buff = GetBuff();
	const BuffValues values = buff ? BuffValues(*buff, Level()) : BuffValues();

	// Formats a label only if it is shown. The test is on the exact amount and not on the
	// formatted text, so 0.4 or a negative amount also keeps its line visible.
	const auto showLine = [](const TextRef &label, const UILocaleKeySetting &format, double amount)
	{
		label.SetActive(amount != 0.0);
		if (amount != 0.0)
			label.Format(format, FormatNumber(amount, 0));
	};
	showLine(uiTextDuration, formatKeyDuration, values.duration);
	showLine(uiTextRecoveryHp, formatKeyRecoveryHp, values.recoveryHp);
	showLine(uiTextRecoveryMp, formatKeyRecoveryMp, values.recoveryMp);
	showLine(uiTextRecoveryPirodo, formatKeyRecoveryPirodo, values.recoveryPirodo);
	showLine(uiTextRecoveryFood, formatKeyRecoveryFood, values.recoveryFood);
	showLine(uiTextRecoveryWater, formatKeyRecoveryWater, values.recoveryWater);

	// Flat increases and rates go to two views of the same type, and the display type tells each
	// view how to present its numbers. The last argument decides whether the view is shown.
	ShowAmounts(uiBuffStats, values.increaseStats, UICharacterStats::DisplayType::Simple, true,
				values.increaseStats != CharacterStats::Empty);
	ShowAmounts(uiBuffStatsRate, values.increaseStatsRate, UICharacterStats::DisplayType::Rate, true,
				values.increaseStatsRate != CharacterStats::Empty);
	ShowAmounts(uiBuffAttributes, values.increaseAttributes, UIAttributeAmounts::DisplayType::Simple, true,
				!values.increaseAttributes.IsEmpty());
	ShowAmounts(uiBuffAttributesRate, values.increaseAttributesRate, UIAttributeAmounts::DisplayType::Rate, true,
				!values.increaseAttributesRate.IsEmpty());
	ShowAmounts(uiBuffResistances, values.increaseResistances, true, !values.increaseResistances.IsEmpty());
	ShowAmounts(uiBuffArmors, values.increaseArmors, true, !values.increaseArmors.IsEmpty());
	ShowAmounts(uiBuffDamages, values.increaseDamages, true, !values.increaseDamages.IsEmpty());
	// Uses the same type of view as uiBuffDamages, but with false for the flag that the other
	// groups set.
	ShowAmounts(uiDamageOverTimes, values.damageOverTimes, false, !values.damageOverTimes.IsEmpty());

	// These come straight from the buff and not from the values, so the level has no influence on
	// them.
	SetActive(disallowMoveObject, buff && buff->disallowMove);
	SetActive(disallowAttackObject, buff && buff->disallowAttack);
	SetActive(disallowUseSkillObject, buff && buff->disallowUseSkill);
	SetActive(disallowUseItemObject, buff && buff->disallowUseItem);
}

}
