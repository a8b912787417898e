/*
 * Makes the views of the character sheet known to the class registry in a single function, one
 * RegisterClasses call per group of related views. The function keeps no state and only names
 * types, so a new view of this kind has to be added to one of the lists by hand.
 */
#include "ui/character/RegisterSheet.h"

#include "ui/character/buffs/UIBuff.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/equipment/ImageBasedOnEquippedWeaponType.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeyAssigner.h"
#include "ui/character/hotkeys/UICharacterHotkeyDropHandler.h"
#include "ui/character/skills/UICharacterSkillDragHandler.h"
#include "ui/character/skills/UICharacterSkills.h"
#include "ui/character/skills/UISkillRequirement.h"
#include "ui/character/stats/ImageBasedOnPlayingCharacterClass.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterAttribute.h"
#include "ui/character/stats/UICharacterStats.h"
#include "ui/character/summons/UICharacterSummons.h"

namespace Talvaro
{

void RegisterSheetUi()
{
	// Views that show a whole set of amounts, such as those UIBuff fills through ShowAmounts.
	RegisterClasses<UIAttributeAmounts, UISkillLevels, UIItemAmounts, UIArmorAmounts, UIResistanceAmounts,
					UIDamageElementAmounts, UIDamageElementInflictions>();
	RegisterClasses<UIArmorAmount, UIDamageElementAmount, UIDamageElementInfliction, UICharacterStats>();
	RegisterClasses<UICharacterAttribute, ImageBasedOnPlayingCharacterClass, ImageBasedOnEquippedWeaponType>();
	// UICharacterBuff and its selection manager have no include of their own above; their header
	// comes in through UICharacterBuffs.h.
	RegisterClasses<UIBuff, UICharacterBuff, UICharacterBuffs, UICharacterBuffSelectionManager>();
	RegisterClasses<UICharacterSkill, UISkillRequirement, UICharacterSkillSelectionManager, UICharacterSkills,
					UICharacterSkillDragHandler>();
	RegisterClasses<UICharacterSummon, UICharacterSummons, UICharacterSummonSelectionManager>();
	RegisterClasses<UICharacterHotkeyAssigner, UICharacterHotkeyDropHandler, UICharacterHotkeySelectionManager>();
}

}
