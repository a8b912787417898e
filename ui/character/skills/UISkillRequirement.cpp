/*
 * Shows the character level, attributes and skill levels that a skill asks for at the entry's
 * target level. The character level is compared here with the local player's, while the two
 * sub-views receive the amounts and compare them line by line in their requirement mode.
 */
#include "ui/character/skills/UISkillRequirement.h"

#include "core/skills/BaseSkill.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UISkillRequirement::Describe(ClassInfo<UISkillRequirement> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UISkillRequirement::formatKeyRequireLevel, &UISkillRequirement::formatKeyRequireLevelNotEnough,
			 &UISkillRequirement::uiTextRequireLevel, &UISkillRequirement::uiRequireAttributeAmounts,
			 &UISkillRequirement::uiRequireSkillLevels>();
}

void UISkillRequirement::UpdateData()
{
	const BaseSkill *skill = Data().GetSkill();
	uiTextRequireLevel.SetActive(skill != nullptr);
	if (!skill)
	{
		// Otherwise the requirements of the skill shown before would stay visible.
		HideSubView(uiRequireAttributeAmounts);
		HideSubView(uiRequireSkillLevels);
		return;
	}
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const int level = skill->GetRequireCharacterLevel(Data().targetLevel);
	// Without a local player the level counts as not reached.
	const bool isEnough = player && player->Level() >= level;
	uiTextRequireLevel.Format(isEnough ? formatKeyRequireLevel : formatKeyRequireLevelNotEnough, level);
	// Set before the amounts are shown, because the attribute lines read it when they look up the
	// player's points.
	if (uiRequireAttributeAmounts)
		uiRequireAttributeAmounts->sumWithEquipments = false;
	ShowAmounts(uiRequireAttributeAmounts, skill->CacheRequireAttributeAmounts(),
				UIAttributeAmounts::DisplayType::Requirement, false);
	ShowAmounts(uiRequireSkillLevels, skill->CacheRequireSkillLevels(), UISkillLevels::DisplayType::Requirement, false);
}

}
