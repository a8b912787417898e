#pragma once

#include <cstdint>

#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UICountdown.h"

namespace Talvaro
{

class GuildSkill;
class UIBuff;

struct UIGuildSkillData
{
	GuildSkill *guildSkill = nullptr;
	std::int16_t targetLevel = 0; // 0: not learned
};

// A guild skill at one level, with its bonuses, its buff and the local player's cooldown. Content binds its events to
// the buttons that apply.
class UIGuildSkill : public UISelectionEntry<UIGuildSkillData>, public GameDataView
{
public:
	static void Describe(ClassInfo<UIGuildSkill> &c);

	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeyCoolDownDuration = UIFormatKeys::UI_FORMAT_SKILL_COOLDOWN_DURATION;
	UILocaleKeySetting formatKeyCoolDownRemainsDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeySkillType = UIFormatKeys::UI_FORMAT_SKILL_TYPE;
	TextRef uiTextLevel, uiTextSkillType, uiTextCoolDownDuration, uiTextCoolDownRemainsDuration;
	Ref<Image> imageCoolDownGage;
	// Each is inactive while its bonus is 0.
	TextRef uiTextIncreaseMaxMember, uiTextIncreaseExpGainPercentage, uiTextIncreaseGoldGainPercentage,
		uiTextIncreaseShareExpGainPercentage, uiTextIncreaseShareGoldGainPercentage, uiTextDecreaseExpLostPercentage;
	Ref<UIBuff> uiSkillBuff;            // hidden for a passive skill
	Ref<UIGuildSkill> uiNextLevelSkill; // hidden at the highest level

	Event<> onSetLevelZeroData, onSetNonLevelZeroData;
	Event<> onAbleToLevelUp, onUnableToLevelUp, onAbleToUse, onUnableToUse; // at every redraw

	GuildSkill *GetGuildSkill() const { return Data().guildSkill; }
	std::int16_t Level() const { return Data().targetLevel; }

	void OnClickAdd();
	void OnClickUse();

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnUpdate() override;
	void OnDisable() override { coolDown.Restart(); }

private:
	void UpdateBonuses();
	void UpdateCoolDown();

	const GuildSkill *coolingSkill = nullptr; // the one that the countdown belongs to
	UICountdown coolDown;
};

class UIGuildSkillSelectionManager : public UISelectionManagerOf<UIGuildSkill>
{
};

}
