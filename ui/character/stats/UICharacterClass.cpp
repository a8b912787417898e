#include "ui/character/stats/UICharacterClass.h"

#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterStats.h"

namespace Talvaro
{

void UICharacterClass::Describe(ClassInfo<UICharacterClass> &c)
{
	UIGameDataEntry::Describe(c);
	c.Fields<&UICharacterClass::uiStats, &UICharacterClass::uiAttributes, &UICharacterClass::uiResistances,
			 &UICharacterClass::uiSkills>();
}

void UICharacterClass::UpdateData()
{
	UIGameDataEntry::UpdateData();
	const BaseCharacter *shown = Data();
	if (!shown)
	{
		HideSubView(uiStats);
		HideSubView(uiAttributes);
		HideSubView(uiResistances);
		HideSubView(uiSkills);
		return;
	}
	if (uiStats)
		ShowAmounts(uiStats, shown->GetCharacterStats(1), UICharacterStats::DisplayType::Simple, false);
	if (uiAttributes)
		ShowAmounts(uiAttributes, shown->GetCharacterAttributes(1), UIAttributeAmounts::DisplayType::Simple, false);
	if (uiResistances)
		ShowAmounts(uiResistances, shown->GetCharacterResistances(1), false);
	if (uiSkills)
		ShowAmounts(uiSkills, shown->CacheSkillLevels(), UISkillLevels::DisplayType::Simple, false);
}

}
