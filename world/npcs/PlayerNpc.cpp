/*
 * Carries a conversation from the owning client to the server and back. The client asks to
 * activate an NPC, choose a menu or buy; the matching remote function on the server checks the
 * request and, for dialogs, answers with a notice that raises an event on that client.
 * currentNpcDialog links the steps: activation sets it, a menu choice moves it on, and a purchase
 * reads its offers from it, so neither of the latter works while it is null.
 */
#include "world/npcs/PlayerNpc.h"

#include "character/inventory/Inventory.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Quest.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerNpc::Describe(ClassInfo<PlayerNpc> &c)
{
	c.Base<Component>();
}

bool PlayerNpc::RequestNpcActivate(ObjectId objectId)
{
	activatedNpc = objectId;
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncNpcActivate, objectId);
}

bool PlayerNpc::ForgetVanishedNpc()
{
	// Without a manager the question stays open: the id is kept, and a later call can still answer
	// it.
	if (!activatedNpc || !Player().Manager() || Player().Manager()->Find<NpcEntity>(*activatedNpc))
		return false;
	activatedNpc.reset();
	return true;
}

bool PlayerNpc::AcceptQuest(std::int32_t questDataId)
{
	const Quest *quest = GameInstance::Quests().Find(questDataId);
	// A completed quest that cannot be repeated keeps its record, so it is refused here too.
	if (!quest || IndexOfQuest(Player(), questDataId) >= 0)
		return false;
	Player().Quests().Add(CharacterQuest::Create(*quest));
	return true;
}

bool PlayerNpc::AbandonQuest(std::int32_t questDataId)
{
	const int index = IndexOfQuest(Player(), questDataId);
	// A completed record has to stay: without it AcceptQuest would take the quest again, and its
	// reward could be paid twice.
	if (index < 0 || !GameInstance::Quests().Contains(questDataId) || Player().Quests()[index]->isComplete)
		return false;
	Player().Quests().RemoveAt(index);
	return true;
}

bool PlayerNpc::CompleteQuest(std::int32_t questDataId)
{
	BasePlayerCharacterEntity &player = Player();
	const int index = IndexOfQuest(player, questDataId);
	const Quest *quest = GameInstance::Quests().Find(questDataId);
	if (index < 0 || !quest)
		return false;
	const Shared<CharacterQuest> record = player.Quests()[index];
	if (record->isComplete || !record->IsAllTasksDone(player))
		return false;
	const Reward reward = player.CurrentGameplayRule()->MakeQuestReward(*quest);
	// Comes before any payment, so that a full inventory leaves the quest open to be handed in
	// later.
	if (IncreasingItemsWillOverwhelming(player, quest->rewardItems))
	{
		player.SendGameMessage(GameMessage::CannotCarryAnymore);
		return false;
	}

	for (const ItemAmount &rewardItem : quest->rewardItems)
		if (rewardItem.item && rewardItem.amount > 0)
			GiveItem(*rewardItem.item, rewardItem.amount);
	FillEmptySlots(player, false);
	player.RewardExp(reward, 1.0f, RewardGivenType::Quest);
	player.RewardCurrencies(reward, 1.0f, RewardGivenType::Quest);
	// The flag is set through the shared record, past the list, so Set hands the record back
	// through the list. A repeatable quest loses its record instead, which lets AcceptQuest add it
	// again.
	record->isComplete = true;
	if (quest->canRepeat)
		player.Quests().RemoveAt(index);
	else
		player.Quests().Set(index, record);
	return true;
}

void PlayerNpc::NetFuncShowNpcDialog(std::int32_t dataId)
{
	Player().onShowNpcDialog(dataId);
}

void PlayerNpc::NetFuncShowNpcDialog2(std::int32_t dataId)
{
	Player().onShowNpcDialog2(dataId);
}

void PlayerNpc::NetFuncShowNpcRefineItem()
{
	// Id 0 stands for no dialog: the conversation's window goes before the refine window comes.
	Player().onShowNpcDialog(0);
	Player().onShowNpcRefineItem();
}

void PlayerNpc::NetFuncShowNpcDismantleItem()
{
	Player().onShowNpcDialog(0);
	Player().onShowNpcDismantleItem();
}

void PlayerNpc::NetFuncNpcActivate(ObjectId objectId)
{
	const NpcEntity *npc = Player().Manager() ? Player().Manager()->Find<NpcEntity>(objectId) : nullptr;
	if (!npc || !Player().CanDoActions())
		return;
	// The old dialog matters only if the NPC has no start dialog: the client may then still show a
	// window, and 0 closes it.
	const BaseNpcDialog *previous = std::exchange(currentNpcDialog, npc->StartDialog());
	if (currentNpcDialog && npc->isBuilding)
		RequestShowNpcDialog2(currentNpcDialog->DataId());
	else if (currentNpcDialog)
		RequestShowNpcDialog(currentNpcDialog->DataId());
	else if (previous)
		RequestShowNpcDialog(0); // its menu would get no more answers
}

void PlayerNpc::NetFuncSelectNpcDialogMenu(std::uint8_t menuIndex)
{
	auto *dialog = dynamic_cast<NpcDialog *>(currentNpcDialog);
	if (!dialog || Player().IsDead())
		return;
	// A null result ends the conversation: later choices and purchases find no dialog, and the
	// client is sent 0.
	currentNpcDialog = dialog->GetNextDialog(Player(), menuIndex);
	RequestShowNpcDialog(currentNpcDialog ? currentNpcDialog->DataId() : 0);
}

void PlayerNpc::NetFuncBuyNpcItem(std::int16_t itemIndex, std::int16_t amount)
{
	BasePlayerCharacterEntity &player = Player();
	const auto *dialog = dynamic_cast<NpcDialog *>(currentNpcDialog);
	// The index must lie from 0 to one below the number of offers, and at least one piece must be
	// bought.
	if (!dialog || player.IsDead() || itemIndex < 0 || itemIndex >= std::ssize(dialog->sellItems) || amount < 1)
		return;
	const NpcSellItem &offer = dialog->sellItems[static_cast<std::size_t>(itemIndex)];
	if (!offer.item)
		return;
	BaseGameplayRule &rule = *player.CurrentGameplayRule();
	if (!rule.CurrenciesEnoughToBuyItem(player, offer, amount))
		return player.SendGameMessage(GameMessage::NotEnoughGold);
	// Both refusals come before the payment, so a refused purchase takes no money and gives no
	// item.
	if (IncreasingItemsWillOverwhelming(player, offer.item->DataId(), amount))
		return player.SendGameMessage(GameMessage::CannotCarryAnymore);

	rule.DecreaseCurrenciesWhenBuyItem(player, offer, amount);
	GiveItem(*offer.item, amount);
	FillEmptySlots(player, false);
}

void PlayerNpc::GiveItem(const BaseItem &item, std::int16_t amount)
{
	IncreaseItems(Player(), CharacterItem::Create(item, 1, amount));
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->SendNotifyRewardItem(Player().GetConnectionId(), item.DataId(), amount);
}
}
