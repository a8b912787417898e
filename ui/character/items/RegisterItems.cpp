#include "ui/character/items/RegisterItems.h"

#include "ui/character/equipment/UICharacterDoll.h"
#include "ui/character/equipment/UIEquipItems.h"
#include "ui/character/equipment/UIEquipWeaponsManager.h"
#include "ui/character/equipment/UIEquipmentBonus.h"
#include "ui/character/equipment/UIEquipmentItemRequirement.h"
#include "ui/character/items/ButtonsActivatorForUICharacterItem.h"
#include "ui/character/items/UIBagTotals.h"
#include "ui/character/items/UICharacterItemDragHandler.h"
#include "ui/character/items/UIItemDropHandlers.h"
#include "ui/character/items/UIItemRank.h"
#include "ui/character/items/UINonEquipItems.h"

namespace Talvaro
{

void RegisterItemUi()
{
	RegisterClasses<UICharacterItem, UICharacterItemSelectionManager, UIItemRank, ButtonsActivatorForUICharacterItem,
					UINonEquipItems, UIItemFilterTab, UIBagTotals, UICharacterDoll>();
	RegisterClasses<UICharacterItemDragHandler, UICharacterItemDropHandler, UIEquipItemSlotDropHandler,
					UIRefineItemDropHandler, UISellItemDropHandler>();
	RegisterClasses<UIEquipItems, UIEquipWeaponsManager, UIEquipmentItemRequirement, UIEquipmentSet,
					UIEquipmentSockets>();
}

}
