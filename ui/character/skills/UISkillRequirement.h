#pragma once

#include "ui/character/skills/UICharacterSkill.h"

namespace Talvaro
{

class UIAttributeAmounts;
class UISkillLevels;

// What the next level of a skill requires, compared with what the local player has.
class UISkillRequirement : public UISelectionEntry<UICharacterSkillData>
{
public:
	static void Describe(ClassInfo<UISkillRequirement> &c);

	UILocaleKeySetting formatKeyRequireLevel = UIFormatKeys::UI_FORMAT_REQUIRE_LEVEL;
	UILocaleKeySetting formatKeyRequireLevelNotEnough = UIFormatKeys::UI_FORMAT_REQUIRE_LEVEL;
	TextRef uiTextRequireLevel;
	Ref<UIAttributeAmounts> uiRequireAttributeAmounts;
	Ref<UISkillLevels> uiRequireSkillLevels;

protected:
	void UpdateData() override;
};

}
