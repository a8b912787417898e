/*
 * Draws a guild skill at one level and tells the content, through events, whether it can be
 * levelled up or used. UpdateData handles what depends on the skill and its level, UpdateUI raises
 * the events from the current state of player and guild, and OnUpdate moves the cooldown on. The
 * click handlers send the skill's data id through the player's Progression and leave the display
 * alone.
 */
#include "ui/game/social/UIGuildSkill.h"

#include "character/records/CharacterLookups.h"
#include "character/social/GuildData.h"
#include "core/skills/GuildSkill.h"
#include "ui/character/buffs/UIBuff.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/game/social/UIGuild.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro
{

namespace
{

constexpr int minUsableGuildSkillLevel = 2;

float ReplicatedCoolDown(BasePlayerCharacterEntity *player, const GuildSkill *skill)
{
	// The index is -1 without a player or a skill, and negative too when no usage of the skill is
	// recorded. All of these count as no cooldown.
	const int index = player && skill ? IndexOfSkillUsage(*player, skill->DataId(), SkillUsageType::GuildSkill) : -1;
	return index < 0 ? 0.0f : player->SkillUsages()[index]->coolDownRemainsDuration;
}

}

void UIGuildSkill::Describe(ClassInfo<UIGuildSkill> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIGuildSkill::formatKeyTitle, &UIGuildSkill::formatKeyDescription, &UIGuildSkill::formatKeyLevel,
			 &UIGuildSkill::formatKeyCoolDownDuration, &UIGuildSkill::formatKeyCoolDownRemainsDuration,
			 &UIGuildSkill::formatKeySkillType, &UIGuildSkill::uiTextTitle, &UIGuildSkill::uiTextDescription,
			 &UIGuildSkill::uiTextLevel, &UIGuildSkill::imageIcon, &UIGuildSkill::uiTextSkillType,
			 &UIGuildSkill::uiTextCoolDownDuration, &UIGuildSkill::uiTextCoolDownRemainsDuration,
			 &UIGuildSkill::imageCoolDownGage, &UIGuildSkill::uiTextIncreaseMaxMember,
			 &UIGuildSkill::uiTextIncreaseExpGainPercentage, &UIGuildSkill::uiTextIncreaseGoldGainPercentage,
			 &UIGuildSkill::uiTextIncreaseShareExpGainPercentage, &UIGuildSkill::uiTextIncreaseShareGoldGainPercentage,
			 &UIGuildSkill::uiTextDecreaseExpLostPercentage, &UIGuildSkill::uiSkillBuff,
			 &UIGuildSkill::uiNextLevelSkill, &UIGuildSkill::onSetLevelZeroData, &UIGuildSkill::onSetNonLevelZeroData,
			 &UIGuildSkill::onAbleToLevelUp, &UIGuildSkill::onUnableToLevelUp, &UIGuildSkill::onAbleToUse,
			 &UIGuildSkill::onUnableToUse>();
	c.Methods<&UIGuildSkill::OnClickAdd, &UIGuildSkill::OnClickUse>();
}

void UIGuildSkill::OnClickAdd()
{
	// Only the presence of player, skill and guild is checked here. Rank, points and the highest
	// level are judged in UpdateUI, whose events let the content switch the button.
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter(); player && GetGuildSkill() && UIGuild::Guild())
		player->Progression().RequestAddGuildSkill(GetGuildSkill()->DataId());
}

void UIGuildSkill::OnClickUse()
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter(); player && GetGuildSkill() && UIGuild::Guild())
		player->Progression().RequestUseGuildSkill(GetGuildSkill()->DataId());
}

void UIGuildSkill::UpdateData()
{
	GuildSkill *skill = GetGuildSkill();
	// The countdown starts over only when the entry turns to another skill. A new level of the
	// same skill keeps it running.
	if (std::exchange(coolingSkill, skill) != skill)
		coolDown.Restart();
	// One of the two events is raised at each call, not just when the level moves to or from 0, so
	// handlers must bear repeats.
	Level() <= 0 ? onSetLevelZeroData() : onSetNonLevelZeroData();
	ShowGameData(skill);
	uiTextLevel.Format(formatKeyLevel, Level());
	if (skill)
		uiTextSkillType.Format(formatKeySkillType, Localize(skill->GetSkillType() == GuildSkillType::Active
																? UISkillTypeKeys::UI_SKILL_TYPE_ACTIVE
																: UISkillTypeKeys::UI_SKILL_TYPE_PASSIVE));
	uiTextCoolDownDuration.Format(formatKeyCoolDownDuration,
								  FormatNumber(skill ? skill->GetCoolDownDuration(Level()) : 0.0f));
	UpdateBonuses();
	UpdateCoolDown();
	// The last argument decides whether the sub-view is shown. The skill pointer is tested
	// separately in the data, since that is built even when the view stays hidden.
	ShowSubView(uiSkillBuff, {skill ? &skill->GetBuff() : nullptr, Level()}, skill && skill->IsBuff());
	// At level 3 of 5 this shows level 4, and at level 5 it is hidden. The cast is needed because
	// Level() + 1 is an int, which braces would not narrow to std::int16_t.
	ShowSubView(uiNextLevelSkill, {skill, static_cast<std::int16_t>(Level() + 1)}, skill && Level() < skill->maxLevel);
}

void UIGuildSkill::UpdateUI()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const GuildSkill *skill = GetGuildSkill();
	const GuildData *guild = UIGuild::Guild();
	// Judged here rather than in UpdateData because leadership and skill points can change while
	// the skill and its level stay the same. A leader with 1 point and a skill at level 2 of 5 can
	// level it up; with 0 points, or at level 5, nobody can.
	const bool canLevelUp =
		player && skill && Level() < skill->maxLevel && guild && guild->IsLeader(player->Id()) && guild->skillPoint > 0;
	canLevelUp ? onAbleToLevelUp() : onUnableToLevelUp();
	const bool canUse =
		player && skill && Level() >= minUsableGuildSkillLevel && skill->GetSkillType() == GuildSkillType::Active;
	canUse ? onAbleToUse() : onUnableToUse();
}

void UIGuildSkill::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	// The replicated remainder is read again at each update and passed on with the frame time.
	// Drawing follows, so that the label and gauge show the advanced value.
	coolDown.Advance(ReplicatedCoolDown(LocalPlayerCharacter(), GetGuildSkill()), DeltaTime());
	UpdateCoolDown();
}

void UIGuildSkill::UpdateBonuses()
{
	using enum UIFormatKeys;
	const GuildSkill *skill = GetGuildSkill();
	// The getter is an auto parameter, so the bonuses may differ in return type; each result is
	// widened to double. The count of members is shown without decimals, the percentages with up
	// to 2.
	const auto show = [&](const TextRef &label, UIFormatKeys format, auto getBonus, int decimals)
	{
		const double bonus = skill ? (skill->*getBonus)(Level()) : 0;
		// Tests for anything other than 0, so a negative bonus would be shown as well.
		label.SetActive(bonus != 0.0);
		label.Format(format, FormatNumber(bonus, decimals));
	};
	show(uiTextIncreaseMaxMember, UI_FORMAT_INCREASE_MAX_MEMBER, &GuildSkill::GetIncreaseMaxMember, 0);
	show(uiTextIncreaseExpGainPercentage, UI_FORMAT_INCREASE_EXP_GAIN_PERCENTAGE,
		 &GuildSkill::GetIncreaseExpGainPercentage, 2);
	show(uiTextIncreaseGoldGainPercentage, UI_FORMAT_INCREASE_GOLD_GAIN_PERCENTAGE,
		 &GuildSkill::GetIncreaseGoldGainPercentage, 2);
	show(uiTextIncreaseShareExpGainPercentage, UI_FORMAT_INCREASE_SHARE_EXP_GAIN_PERCENTAGE,
		 &GuildSkill::GetIncreaseShareExpGainPercentage, 2);
	show(uiTextIncreaseShareGoldGainPercentage, UI_FORMAT_INCREASE_SHARE_GOLD_GAIN_PERCENTAGE,
		 &GuildSkill::GetIncreaseShareGoldGainPercentage, 2);
	show(uiTextDecreaseExpLostPercentage, UI_FORMAT_DECREASE_EXP_PENALTY_PERCENTAGE,
		 &GuildSkill::GetDecreaseExpLostPercentage, 2);
}

void UIGuildSkill::UpdateCoolDown()
{
	// Called from both UpdateData and OnUpdate. The gauge is measured against the full cooldown at
	// the entry's level, so it has to be drawn again when the level changes, even if the remaining
	// time does not.
	coolDown.Show(uiTextCoolDownRemainsDuration, formatKeyCoolDownRemainsDuration);
	if (imageCoolDownGage)
		imageCoolDownGage->SetFill(
			coolDown.FractionOf(GetGuildSkill() ? GetGuildSkill()->GetCoolDownDuration(Level()) : 0.0f));
}

}
