#pragma once

#include "core/actors/BaseCharacter.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

class UIAttributeAmounts;
class UICharacterStats;
class UIResistanceAmounts;
class UISkillLevels;

// Shows a character class, with its values at level 1.
class UICharacterClass : public UIGameDataEntry<BaseCharacter>
{
public:
	static void Describe(ClassInfo<UICharacterClass> &c);

	// Hidden without a class.
	Ref<UICharacterStats> uiStats;
	Ref<UIAttributeAmounts> uiAttributes;
	Ref<UIResistanceAmounts> uiResistances;
	Ref<UISkillLevels> uiSkills;

protected:
	void UpdateData() override;
};

class UICharacterClassSelectionManager : public UISelectionManagerOf<UICharacterClass>
{
};

}
