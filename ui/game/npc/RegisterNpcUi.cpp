#include "ui/game/npc/RegisterNpcUi.h"

#include "ui/character/crafting/UICraftItems.h"
#include "ui/character/quests/UICharacterQuests.h"
#include "ui/character/quests/UIQuestHint.h"
#include "ui/character/services/UIDismantleItem.h"
#include "ui/character/services/UIEnhanceSocketItem.h"
#include "ui/character/services/UIRefineItem.h"
#include "ui/game/npc/UINpc.h"
#include "ui/game/npc/UINpcDialog.h"
#include "ui/game/npc/UINpcEntity.h"

namespace Talvaro
{

void RegisterNpcUi()
{
	RegisterClasses<UINpc, UINpcDialog, UINpcDialogMenu, UINpcEntity, UINpcSellItem>();
	RegisterClasses<UICharacterQuest, UICharacterQuests, UIQuestHint, UIQuestTask>();
	RegisterClasses<UICraftItem, UICraftItems>();
	RegisterClasses<UIDismantleItem, UIDismantleItemDropHandler, UIEnhanceSocketItem, UIRefineItem>();
}

}
