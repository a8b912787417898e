#include "ui/character/RegisterSheet.h"

#include "ui/character/buffs/UIBuff.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/skills/UISkillRequirement.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterStats.h"

namespace Talvaro
{

void RegisterSheetUi()
{
	RegisterClasses<UIAttributeAmounts, UISkillLevels, UIItemAmounts, UIArmorAmounts, UIResistanceAmounts,
					UIDamageElementAmounts, UIDamageElementInflictions>();
	RegisterClasses<UIArmorAmount, UIDamageElementAmount, UIDamageElementInfliction, UICharacterStats>();
	RegisterClasses<UIBuff, UICharacterBuff, UICharacterBuffs, UICharacterBuffSelectionManager>();
	RegisterClasses<UICharacterSkill, UISkillRequirement, UICharacterSkillSelectionManager>();
}

}
