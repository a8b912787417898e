/*
 * Runs a conversation on the server as a walk through a graph of dialogs. GetNextDialog checks
 * that the current dialog has its data, carries out the player's choice and hands back the dialog
 * that follows, or null. Normal and Quest dialogs have their own selection methods, while the
 * other types go through Confirm or Cancel, which rely on that check having been made. One table
 * of link fields serves both the loader and the connecting of ports, so the names agree.
 * FindQuestFromDialog follows links without carrying anything out, to list the quests that can be
 * reached.
 */
#include "world/npcs/NpcDialog.h"

#include <algorithm>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Quest.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/text/Log.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerStorage.h"

namespace Talvaro
{

namespace
{

constexpr std::string_view menuPortPrefix = "menus ";

// Describe and SetDialogByPort both read this table, so a link added here can be loaded as a field
// and connected as a port at once. QuestSearchLinks keeps its own choice of links and has to be
// extended separately.
constexpr std::pair<const char *, NpcDialog * NpcDialog::*> linkFields[] = {
	{"questAcceptedDialog", &NpcDialog::questAcceptedDialog},
	{"questDeclinedDialog", &NpcDialog::questDeclinedDialog},
	{"questAbandonedDialog", &NpcDialog::questAbandonedDialog},
	{"questCompletedDialog", &NpcDialog::questCompletedDialog},
	{"questBackDialog", &NpcDialog::questBackDialog},
	{"craftDoneDialog", &NpcDialog::craftDoneDialog},
	{"craftItemWillOverwhelmingDialog", &NpcDialog::craftItemWillOverwhelmingDialog},
	{"craftNotMeetRequirementsDialog", &NpcDialog::craftNotMeetRequirementsDialog},
	{"craftCancelDialog", &NpcDialog::craftCancelDialog},
	{"saveRespawnConfirmDialog", &NpcDialog::saveRespawnConfirmDialog},
	{"saveRespawnCancelDialog", &NpcDialog::saveRespawnCancelDialog},
	{"warpCancelDialog", &NpcDialog::warpCancelDialog},
	{"refineItemCancelDialog", &NpcDialog::refineItemCancelDialog},
	{"dismantleItemCancelDialog", &NpcDialog::dismantleItemCancelDialog},
	{"storageCancelDialog", &NpcDialog::storageCancelDialog},
};

// The links along which quests are searched.
std::vector<const NpcDialog *> QuestSearchLinks(const NpcDialog &dialog, IPlayerCharacterData *character)
{
	// The result may hold null links, which the caller skips. A type under default ends the search
	// there, even if its cancel link is set.
	switch (dialog.type)
	{
	case NpcDialogType::Normal:
	{
		std::vector<const NpcDialog *> links;
		// Without a character, conditions are ignored and every menu that does not close is
		// followed. With one, a failed condition cuts off the whole branch behind that menu.
		for (const NpcDialogMenu &menu : dialog.menus)
			if (!menu.isCloseMenu && (!character || menu.IsPassConditions(*character)))
				links.push_back(menu.dialog);
		return links;
	}
	case NpcDialogType::Quest:
		return {dialog.questAcceptedDialog, dialog.questDeclinedDialog, dialog.questAbandonedDialog,
				dialog.questCompletedDialog};
	case NpcDialogType::CraftItem:
		return {dialog.craftNotMeetRequirementsDialog, dialog.craftDoneDialog, dialog.craftCancelDialog};
	case NpcDialogType::SaveRespawnPoint:
		return {dialog.saveRespawnConfirmDialog, dialog.saveRespawnCancelDialog};
	case NpcDialogType::Warp:
		return {dialog.warpCancelDialog};
	default:
		return {};
	}
}

}

void NpcDialogMenu::Describe(ClassInfo<NpcDialogMenu> &c)
{
	c.Fields<&NpcDialogMenu::title, &NpcDialogMenu::titles, &NpcDialogMenu::showConditions, &NpcDialogMenu::isCloseMenu,
			 &NpcDialogMenu::dialog>();
}

bool NpcDialogMenu::IsPassConditions(IPlayerCharacterData &character) const
{
	if (dialog && dialog->type == NpcDialogType::Quest)
	{
		if (!dialog->quest)
			return false;
		// The index is negative if the character has no record of the quest, so it must be tested
		// before it is used. A quest that was never accepted goes on to the menu's own conditions.
		const int index = IndexOfQuest(character, dialog->quest->DataId());
		if (index >= 0 && character.Quests()[index]->isComplete)
			return false;
	}
	// An empty list passes, so a menu without conditions needs no special case.
	return std::ranges::all_of(showConditions,
							   [&](const NpcDialogCondition &condition) { return condition.IsPass(character); });
}

void NpcDialog::Describe(ClassInfo<NpcDialog> &c)
{
	c.Base<BaseNpcDialog>();
	c.Fields<&NpcDialog::type, &NpcDialog::menus, &NpcDialog::quest, &NpcDialog::sellItems, &NpcDialog::itemCraft,
			 &NpcDialog::saveRespawnMap, &NpcDialog::saveRespawnPosition, &NpcDialog::warpPortalType,
			 &NpcDialog::warpMap, &NpcDialog::warpPosition>();
	for (const auto &[port, link] : linkFields)
		c.Field(port, link);
}

// Registers the content this dialog refers to with the GameInstance. Pointers that are not set are
// handed over as they are, so the lists can contain nulls.
void NpcDialog::PrepareRelatesData()
{
	std::vector<BaseNpcDialog *> destinations;
	for (const NpcDialogMenu &menu : menus)
		destinations.push_back(menu.dialog);
	std::vector<BaseItem *> items;
	for (const NpcSellItem &offer : sellItems)
		items.push_back(offer.item);
	items.push_back(itemCraft.craftingItem);
	GameInstance::AddNpcDialogs(destinations);
	GameInstance::AddItems(items);
	GameInstance::AddQuests({quest});
}

// The views point to string literals, so they stay valid after the call. SelectQuestMenu and
// Confirm use quest and warpMap without a null test because of these checks, so a new type with a
// required field needs its own line here.
std::string_view NpcDialog::MissingData() const
{
	if (type == NpcDialogType::Quest && !quest)
		return "Quest dialog's quest is empty";
	if (type == NpcDialogType::CraftItem && !itemCraft.craftingItem)
		return "Item craft dialog's crafting item is empty";
	if (type == NpcDialogType::SaveRespawnPoint && !saveRespawnMap)
		return "Save respawn point dialog's save respawn map is empty";
	if (type == NpcDialogType::Warp && !warpMap)
		return "Warp dialog's warp map is empty";
	return {};
}

// The character is not used here, but an override can make the result depend on it.
bool NpcDialog::ValidateDialog(IPlayerCharacterData &) const
{
	const std::string_view problem = MissingData();
	if (!problem.empty())
		LogWarning("[{}] {}", Name(), problem);
	return problem.empty();
}

NpcDialog *NpcDialog::GetNextDialog(BasePlayerCharacterEntity &character, std::uint8_t menuIndex)
{
	// A start dialog is opened without validation.
	if (!ValidateDialog(character))
		return nullptr;
	// This is also the bounds check for SelectMenu. With three menus, index 2 goes on to the
	// selection, while index 3 leaves the dialog open.
	if (type == NpcDialogType::Normal && menuIndex >= menus.size())
		return this;
	// Just one branch is evaluated, which matters because the selections have effects such as
	// accepting a quest. For the types that ask for a confirmation, an index of 2 or more does
	// nothing and gives null.
	NpcDialog *next = type == NpcDialogType::Normal     ? SelectMenu(character, menuIndex)
					  : type == NpcDialogType::Quest    ? SelectQuestMenu(character, menuIndex)
					  : menuIndex == CONFIRM_MENU_INDEX ? Confirm(character)
					  : menuIndex == CANCEL_MENU_INDEX  ? Cancel(character)
														: nullptr;
	// The choice has been carried out by now. If the next dialog lacks its data, the conversation
	// ends, but an accepted quest stays accepted.
	return next && next->ValidateDialog(character) ? next : nullptr;
}

std::vector<Quest *> NpcDialog::FindQuestFromDialog(const BaseNpcDialog *dialog, IPlayerCharacterData *character)
{
	std::vector<Quest *> quests;
	// An explicit stack with a list of visited dialogs, because answers may lead back to earlier
	// dialogs and the walk would not end otherwise. A null start gives an empty result.
	std::vector<const NpcDialog *> foundDialogs, pending{dynamic_cast<const NpcDialog *>(dialog)};
	while (!pending.empty())
	{
		const NpcDialog *current = pending.back();
		pending.pop_back();
		if (!current || std::ranges::find(foundDialogs, current) != foundDialogs.end())
			continue;
		foundDialogs.push_back(current);
		// Dialogs are visited once, but quests are not compared: two dialogs with the same quest
		// put it in the result twice.
		if (current->type == NpcDialogType::Quest && current->quest)
			quests.push_back(current->quest);
		const std::vector<const NpcDialog *> links = QuestSearchLinks(*current, character);
		// Pushed in reverse so that the first link is popped first. For links A and B the stack
		// receives B, then A, and everything below A is searched before B.
		pending.insert(pending.end(), links.rbegin(), links.rend());
	}
	return quests;
}

bool NpcDialog::SetDialogByPort(const NodePort &from, const NodePort &to)
{
	if (from.node != this)
		return false;
	NpcDialog **link = nullptr;
	// "menus 2" is accepted only if the dialog already has three menus or more, so the menus must
	// be loaded before the links are connected.
	if (int index = 0; from.fieldName.starts_with(menuPortPrefix) &&
					   ParseNumber(from.fieldName.substr(menuPortPrefix.size()), index) && index >= 0 &&
					   index < std::ssize(menus))
		link = &menus[static_cast<std::size_t>(index)].dialog;
	for (const auto &[port, field] : linkFields)
		if (from.fieldName == port)
			link = &(this->*field);
	// A target that is not an NpcDialog clears the link. The result is still true, as it only
	// tells whether the port exists.
	if (link)
		*link = dynamic_cast<NpcDialog *>(GetValue(to));
	return link != nullptr;
}

NpcDialog *NpcDialog::SelectMenu(BasePlayerCharacterEntity &character, std::uint8_t menuIndex) const
{
	// The index must be within range, which GetNextDialog ensures. The conditions are tested again
	// here because the index may name a menu that the player was not shown.
	const NpcDialogMenu &menu = menus[menuIndex];
	return !menu.isCloseMenu && menu.IsPassConditions(character) ? menu.dialog : nullptr;
}

NpcDialog *NpcDialog::SelectQuestMenu(BasePlayerCharacterEntity &character, std::uint8_t menuIndex)
{
	switch (menuIndex)
	{
	case QUEST_ACCEPT_MENU_INDEX:
		character.Npc().AcceptQuest(quest->DataId());
		return questAcceptedDialog;
	case QUEST_DECLINE_MENU_INDEX:
	case QUEST_BACK_MENU_INDEX:
		return questDeclinedDialog;
	case QUEST_ABANDON_MENU_INDEX:
		character.Npc().AbandonQuest(quest->DataId());
		return questAbandonedDialog;
	case QUEST_COMPLETE_MENU_INDEX:
		// The dialog stays open if the quest can't be completed: its tasks are not done, or the bag is full.
		return character.Npc().CompleteQuest(quest->DataId()) ? questCompletedDialog : this;
	default:
		return nullptr;
	}
}

NpcDialog *NpcDialog::Confirm(BasePlayerCharacterEntity &character) const
{
	switch (type)
	{
	case NpcDialogType::CraftItem:
		// CanCraft fills in the refusal, which picks the dialog: a lack of room has its own, and
		// any other reason leads to the one for unmet requirements.
		if (GameMessage refusal = GameMessage::None; !itemCraft.CanCraft(character, refusal))
			return refusal == GameMessage::CannotCarryAnymore ? craftItemWillOverwhelmingDialog
															  : craftNotMeetRequirementsDialog;
		itemCraft.CraftItem(character);
		return craftDoneDialog;
	case NpcDialogType::SaveRespawnPoint:
		// Without a current map nothing is saved, but the dialog is hidden all the same.
		if (const BaseMapInfo *map = BaseGameNetworkManager::CurrentMapInfo())
		{
			character.SetRespawnMapName(map->Id());
			character.SetRespawnPosition(character.Position());
		}
		character.Npc().RequestHideNpcDialog();
		break;
	case NpcDialogType::Warp:
		if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
			session->WarpCharacter(warpPortalType, character, warpMap->Id(), warpPosition);
		break;
	case NpcDialogType::RefineItem:
		character.Npc().RequestShowNpcRefineItem();
		break;
	case NpcDialogType::PlayerStorage:
		character.Storage().OpenStorage(StorageType::Player, nullptr);
		break;
	case NpcDialogType::GuildStorage:
		character.Storage().OpenStorage(StorageType::Guild, nullptr);
		break;
	case NpcDialogType::DismantleItem:
		character.Npc().RequestShowNpcDismantleItem();
		break;
	default:
		break;
	}
	// Apart from crafting, a confirmed dialog has no successor, so the conversation ends here.
	return nullptr;
}

NpcDialog *NpcDialog::Cancel(BasePlayerCharacterEntity &character) const
{
	switch (type)
	{
	case NpcDialogType::CraftItem:
		return craftCancelDialog;
	case NpcDialogType::SaveRespawnPoint:
		character.Npc().RequestHideNpcDialog();
		return nullptr;
	// The hide request comes before the return, so a caller that shows the returned dialog does so
	// after it.
	case NpcDialogType::Warp:
		character.Npc().RequestHideNpcDialog();
		return warpCancelDialog;
	case NpcDialogType::RefineItem:
		character.Npc().RequestHideNpcDialog();
		return refineItemCancelDialog;
	case NpcDialogType::PlayerStorage:
	case NpcDialogType::GuildStorage:
		return storageCancelDialog;
	case NpcDialogType::DismantleItem:
		character.Npc().RequestHideNpcDialog();
		return dismantleItemCancelDialog;
	default:
		return nullptr;
	}
}

}
