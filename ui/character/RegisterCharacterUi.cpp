/*
 * Registers the widgets that show and handle a character's buffs, crafting, equipment, hotkeys,
 * items, quests, services, skills, stats and summons, so that content files can name them. There
 * is one call for each subfolder, in the same order as the includes. Nothing is created here; the
 * widgets come to life when content asks for them.
 */
#include "ui/character/RegisterCharacterUi.h"

#include "engine/core/object/Describe.h"
#include "ui/character/buffs/UIBuff.h"
#include "ui/character/buffs/UICharacterBuff.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/crafting/UICraftItem.h"
#include "ui/character/crafting/UICraftItems.h"
#include "ui/character/equipment/ImageBasedOnEquippedWeaponType.h"
#include "ui/character/equipment/UIAmmoAmount.h"
#include "ui/character/equipment/UICharacterDoll.h"
#include "ui/character/equipment/UIEquipItems.h"
#include "ui/character/equipment/UIEquipWeaponsManager.h"
#include "ui/character/equipment/UIEquipmentBonus.h"
#include "ui/character/equipment/UIEquipmentItemRequirement.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeyAssigner.h"
#include "ui/character/hotkeys/UICharacterHotkeyDropHandler.h"
#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/character/items/ButtonsActivatorForUICharacterItem.h"
#include "ui/character/items/UIBagTotals.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/items/UICharacterItemDragHandler.h"
#include "ui/character/items/UIItemDropHandlers.h"
#include "ui/character/items/UIItemRank.h"
#include "ui/character/items/UINonEquipItems.h"
#include "ui/character/quests/UICharacterQuest.h"
#include "ui/character/quests/UICharacterQuests.h"
#include "ui/character/quests/UIQuestHint.h"
#include "ui/character/quests/UIQuestTask.h"
#include "ui/character/services/UIDismantleItem.h"
#include "ui/character/services/UIEnhanceSocketItem.h"
#include "ui/character/services/UIRefineItem.h"
#include "ui/character/skills/UICharacterSkill.h"
#include "ui/character/skills/UICharacterSkillDragHandler.h"
#include "ui/character/skills/UICharacterSkills.h"
#include "ui/character/skills/UISkillRequirement.h"
#include "ui/character/stats/ImageBasedOnPlayingCharacterClass.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/character/stats/UICharacterAttribute.h"
#include "ui/character/stats/UICharacterClass.h"
#include "ui/character/stats/UICharacterStats.h"
#include "ui/character/summons/UICharacterSummon.h"
#include "ui/character/summons/UICharacterSummons.h"

namespace Talvaro
{

// A new widget needs both its include above and its entry in the call for its folder. An include
// alone compiles, but leaves the class unknown to content.
void RegisterCharacterUi()
{
	// UICharacterBuffSelectionManager has no include of its own name, and neither do the other
	// selection managers below. Each comes in through a header of its folder.
	RegisterClasses<UIBuff, UICharacterBuff, UICharacterBuffSelectionManager, UICharacterBuffs>();
	RegisterClasses<UICraftItem, UICraftItems, UICraftItemSelectionManager>();
	// UIEquipmentSet and UIEquipmentSockets are likewise classes without a header of their own
	// name.
	RegisterClasses<ImageBasedOnEquippedWeaponType, UIAmmoAmount, UICharacterDoll, UIEquipItems, UIEquipWeaponsManager,
					UIEquipmentItemRequirement, UIEquipmentSet, UIEquipmentSockets>();
	RegisterClasses<UICharacterHotkey, UICharacterHotkeyAssigner, UICharacterHotkeyDropHandler,
					UICharacterHotkeyJoystickEventHandler, UICharacterHotkeySelectionManager, UICharacterHotkeys>();
	// One header can bring several entries, as with the drop handlers here, so the number of
	// includes does not tell how many classes a call should list.
	RegisterClasses<ButtonsActivatorForUICharacterItem, UIBagTotals, UICharacterItem, UICharacterItemDragHandler,
					UICharacterItemDropHandler, UICharacterItemSelectionManager, UIEquipItemSlotDropHandler,
					UIItemFilterTab, UIItemRank, UINonEquipItems, UIRefineItemDropHandler, UISellItemDropHandler>();
	RegisterClasses<UICharacterQuest, UICharacterQuests, UICharacterQuestSelectionManager, UIQuestHint, UIQuestTask>();
	// UIDismantleItemDropHandler is listed with the services, apart from the drop handlers for
	// items above.
	RegisterClasses<UIDismantleItem, UIDismantleItemDropHandler, UIEnhanceSocketItem, UIRefineItem>();
	RegisterClasses<UICharacterSkill, UICharacterSkillDragHandler, UICharacterSkillSelectionManager, UICharacterSkills,
					UISkillRequirement>();
	// The amounts come in singular and plural pairs, such as UIArmorAmount and UIArmorAmounts.
	// They are separate classes, and each has to be listed to be usable from content.
	RegisterClasses<ImageBasedOnPlayingCharacterClass, UIArmorAmount, UIArmorAmounts, UIAttributeAmounts, UICharacter,
					UICharacterAttribute, UICharacterClass, UICharacterClassSelectionManager,
					UICharacterSelectionManager, UICharacterStats, UIDamageElementAmount, UIDamageElementAmounts,
					UIDamageElementInfliction, UIDamageElementInflictions, UIItemAmounts, UIResistanceAmounts,
					UISkillLevels>();
	RegisterClasses<UICharacterSummon, UICharacterSummonSelectionManager, UICharacterSummons>();
}

}
