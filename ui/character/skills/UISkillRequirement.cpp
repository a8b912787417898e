#include "ui/character/skills/UISkillRequirement.h"

#include "core/skills/BaseSkill.h"
#include "ui/character/stats/UIAmounts.h"

namespace Talvaro
{

void UISkillRequirement::Describe(ClassInfo<UISkillRequirement> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("formatKeyRequireLevel", &UISkillRequirement::formatKeyRequireLevel);
	c.Field("uiTextRequireLevel", &UISkillRequirement::uiTextRequireLevel);
	c.Field("uiRequireAttributeAmounts", &UISkillRequirement::uiRequireAttributeAmounts);
	c.Field("uiRequireSkillLevels", &UISkillRequirement::uiRequireSkillLevels);
}

void UISkillRequirement::UpdateData()
{
	const BaseSkill *skill = Data().GetSkill();
	uiTextRequireLevel.SetActive(skill != nullptr);
	if (!skill)
	{
		HideSubView(uiRequireAttributeAmounts);
		HideSubView(uiRequireSkillLevels);
		return;
	}
	uiTextRequireLevel.Format(formatKeyRequireLevel, skill->GetRequireCharacterLevel(Data().targetLevel));
	ShowAmounts(uiRequireAttributeAmounts, skill->CacheRequireAttributeAmounts(),
				UIAttributeAmounts::DisplayType::Requirement, false);
	ShowAmounts(uiRequireSkillLevels, skill->CacheRequireSkillLevels(), UISkillLevels::DisplayType::Requirement, false);
}

}
