#pragma once

#include <string>
#include <vector>

#include "core/skills/SkillType.h"
#include "ui/character/skills/UICharacterSkill.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

// The skills window: every skill that a character has, at its level with equipment, and details of the selected one.
class UICharacterSkills : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterSkills> &c);

	Ref<UICharacterSkill> uiCharacterSkillPrefab, uiSkillDialog;
	Ref<SceneObject> uiCharacterSkillContainer;
	// An empty list lets all pass, and a skill without a category passes any list of categories.
	std::vector<std::string> filterCategories;
	std::vector<SkillType> filterSkillTypes;

	const CharacterRef &Character() const { return character; }
	UISelectionList<UICharacterSkill> &Entries() { return skills; }
	void UpdateData(CharacterRef value);

private:
	CharacterRef character;
	UISelectionList<UICharacterSkill> skills{*this, uiCharacterSkillPrefab, uiCharacterSkillContainer, uiSkillDialog};
};

}
