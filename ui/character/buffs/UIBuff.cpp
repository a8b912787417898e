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
	c.Field("formatKeyDuration", &UIBuff::formatKeyDuration);
	c.Field("formatKeyRecoveryHp", &UIBuff::formatKeyRecoveryHp);
	c.Field("formatKeyRecoveryMp", &UIBuff::formatKeyRecoveryMp);
	c.Field("formatKeyRecoveryPirodo", &UIBuff::formatKeyRecoveryPirodo);
	c.Field("formatKeyRecoveryFood", &UIBuff::formatKeyRecoveryFood);
	c.Field("formatKeyRecoveryWater", &UIBuff::formatKeyRecoveryWater);
	c.Field("uiTextDuration", &UIBuff::uiTextDuration);
	c.Field("uiTextRecoveryHp", &UIBuff::uiTextRecoveryHp);
	c.Field("uiTextRecoveryMp", &UIBuff::uiTextRecoveryMp);
	c.Field("uiTextRecoveryPirodo", &UIBuff::uiTextRecoveryPirodo);
	c.Field("uiTextRecoveryFood", &UIBuff::uiTextRecoveryFood);
	c.Field("uiTextRecoveryWater", &UIBuff::uiTextRecoveryWater);
	c.Field("uiBuffStats", &UIBuff::uiBuffStats);
	c.Field("uiBuffStatsRate", &UIBuff::uiBuffStatsRate);
	c.Field("uiBuffAttributes", &UIBuff::uiBuffAttributes);
	c.Field("uiBuffAttributesRate", &UIBuff::uiBuffAttributesRate);
	c.Field("uiBuffResistances", &UIBuff::uiBuffResistances);
	c.Field("uiBuffArmors", &UIBuff::uiBuffArmors);
	c.Field("uiBuffDamages", &UIBuff::uiBuffDamages);
	c.Field("uiDamageOverTimes", &UIBuff::uiDamageOverTimes);
	c.Field("disallowMoveObject", &UIBuff::disallowMoveObject);
	c.Field("disallowAttackObject", &UIBuff::disallowAttackObject);
	c.Field("disallowUseSkillObject", &UIBuff::disallowUseSkillObject);
	c.Field("disallowUseItemObject", &UIBuff::disallowUseItemObject);
}

void UIBuff::UpdateData()
{
	const Buff *buff = GetBuff();
	const BuffValues values = buff ? BuffValues(*buff, Level()) : BuffValues();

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
	ShowAmounts(uiDamageOverTimes, values.damageOverTimes, false, !values.damageOverTimes.IsEmpty());

	SetActive(disallowMoveObject, buff && buff->disallowMove);
	SetActive(disallowAttackObject, buff && buff->disallowAttack);
	SetActive(disallowUseSkillObject, buff && buff->disallowUseSkill);
	SetActive(disallowUseItemObject, buff && buff->disallowUseItem);
}

}
