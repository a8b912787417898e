/*
 * Lists a character's skills from its cached levels. Entries are keyed by the skill's data id,
 * pass the category and type filters, and are then bound to a row that shows the skill at its
 * cached level. A null character, or one without a database entry, empties the list.
 */
#include "ui/character/skills/UICharacterSkills.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/skills/BaseSkill.h"
#include "ui/character/skills/UICharacterSkillDragHandler.h"

namespace Talvaro
{

void UICharacterSkills::Describe(ClassInfo<UICharacterSkills> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterSkills::uiCharacterSkillPrefab, &UICharacterSkills::uiCharacterSkillContainer,
			 &UICharacterSkills::uiSkillDialog, &UICharacterSkills::filterCategories,
			 &UICharacterSkills::filterSkillTypes>();
}

void UICharacterSkills::UpdateData(CharacterRef value)
{
	character = std::move(value);
	if (!character || !GetDatabase(*character))
		return skills.Clear();

	using Entry = SkillLevels::Entry;
	const auto isListed = [this](const Entry &entry)
	{
		const auto passes = [](const auto &filter, const auto &property)
		{ return filter.empty() || std::ranges::find(filter, property) != filter.end(); };
		const BaseSkill &skill = *entry.first;
		// With filterCategories holding just "A", a skill of category "B" is left out, while one
		// without a category is judged by its type alone.
		return (skill.category.empty() || passes(filterCategories, skill.category)) &&
			   passes(filterSkillTypes, skill.GetSkillType());
	};
	const auto bind = [this](UICharacterSkill &ui, const Entry &entry, int)
	{
		ui.ShowSkill(*entry.first, entry.second, character);
		// Until it is given its row, the drag handler refuses to drag.
		if (auto *drag = ui.Self().GetInChildren<UICharacterSkillDragHandler>(true))
			drag->SetupForSkills(&ui);
	};
	skills.Fill(SkillLevels(CharacterDataCacheManager::GetCaches(*character).Skills),
				{.key = [](const Entry &entry) { return entry.first->DataId(); }, .filter = isListed, .bind = bind});
}

}
