/*
 * Checks NPC conversations, trade, item services and quest rewards by changing the host's state,
 * making requests and comparing what comes out. The NpcRequests tests run on a small dialog graph
 * written as JSON, with a guest whose remote calls the host answers, while the NpcContent tests
 * play or inspect dialogs and quests with a host alone, with a party, or by running the content
 * check. In the fixture a test sets the bag, gold and current dialog on the host's copy of the
 * guest's character, sends a request, lets the session run briefly, then reads that copy and the
 * messages the guest received. The recordings are cleared by each Send, so a check covers what has
 * arrived since the last one.
 */
#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Harvestable.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/Quest.h"
#include "core/items/BaseItem.h"
#include "core/maps/NpcDatabase.h"
#include "engine/core/text/Log.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "session/social/PartyService.h"
#include "tests/support/CombatWorld.h"
#include "tests/support/TestSession.h"
#include "world/npcs/CheckNpcs.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/NpcDialogGraph.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/NpcQuestIndicator.h"
#include "world/npcs/PlayerNpc.h"
#include "world/npcs/QuestGivers.h"
#include "world/player/PlayerItems.h"

using namespace Talvaro;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{

// The tests lean on these numbers and on the order of entries. A nail costs 4 in the shop and
// sells for 3, and a hinge sells for 9 or dismantles into 12 gold and 3 nails. Menus are chosen by
// their position in Start and dialogs get ids from their position in the graph, so put new entries
// at the end.
const TestPeer::Files npcFiles = {
	{"Nail.json", R"({"class": "JunkItem", "sellPrice": 3, "maxStack": 10})"},
	{"Hinge.json", R"({"class": "JunkItem", "sellPrice": 9, "maxStack": 10, "dismantleReturnGold": 12,
		"dismantleReturnItems": [{"item": "Nail", "amount": 3}]})"},
	{"Errand.json",
	 R"({"class": "Quest", "tasks": [{"taskType": "CollectItem", "itemAmount": {"item": "Nail", "amount": 2}}],
		"rewardGold": 7, "rewardExp": 5, "rewardItems": [{"item": "Hinge", "amount": 2}]})"},
	{"Cull.json", R"({"class": "Quest", "canRepeat": true, "rewardGold": 1,
		"tasks": [{"monsterCharacterAmount": {"monster": "Boar", "amount": 1}}]})"},
	{"Chat.json", R"({"class": "NpcDialogGraph", "nodes": {
		"Start": {"menus": [{}, {"showConditions": [{"conditionType": "QuestCompleted", "quest": "Errand"}]}, {}, {}, {}, {},
				{"isCloseMenu": true}, {"showConditions": [{"conditionType": "Custom", "conditionData": "Conditions.IsInGuild"}]},
				{"showConditions": [{"conditionType": "Custom", "conditionData": "Conditions.IsQuestUnderWay", "quest": "Errand"}]}],
			"links": {"menus 0": "Errand", "menus 1": "Cull", "menus 2": "Shop", "menus 3": "Craft", "menus 4": "Warp",
				"menus 5": "Broken", "menus 6": "Shop", "menus 7": "Yes", "menus 8": "Shop"}},
		"Note": "not a dialog",
		"Errand": {"type": "Quest", "quest": "Errand", "links": {"questAcceptedDialog": "Start", "questDeclinedDialog": "No",
			"questBackDialog": "Yes", "questCompletedDialog": "Yes"}},
		"Cull": {"type": "Quest", "quest": "Cull"},
		"Shop": {"type": "Shop", "sellItems": [{"item": "Nail", "sellPrice": 4}, {}]},
		"Craft": {"type": "CraftItem", "itemCraft": {"craftingItem": "Hinge", "craftRequirements": [{"item": "Nail", "amount": 4}]},
			"links": {"craftDoneDialog": "Yes", "craftNotMeetRequirementsDialog": "No", "craftItemWillOverwhelmingDialog": "Full"}},
		"Warp": {"type": "Warp", "warpMap": "Field", "warpPosition": [40, 0, 0], "links": {"warpCancelDialog": "No"}},
		"Broken": {"type": "Warp"}, "Yes": {}, "No": {}, "Full": {}}})"},
	{"People.json", R"({"class": "NpcDatabase", "maps": [{"mapInfo": "Field", "npcs": [
		{"entityPrefab": "Elder", "graph": "Chat", "position": [2, 0, 0]}, {"entityPrefab": "Bed", "graph": "BedTalk", "position": [5, 0, 5]},
		{"entityPrefab": "Smith", "position": [-3, 0, 0]}]}]})"},
};

// Tests act on two views of one character: requests leave from the guest's own entity, while
// results are read from `player`, the host's copy.
class NpcRequests : public testing::Test
{
protected:
	using Bag = std::vector<std::pair<std::string, int>>;

	// The events are hooked before the session runs, and the wait for the Elder makes sure the
	// guest already knows the NPCs when a test begins.
	NpcRequests()
	{
		// Nails and hinges are junk items, so the dismantling test depends on this setting.
		GameInstance::Singleton()->dismantleFilter.includeJunk = true;
		// With a limit on slots, a bag is full when no slot is empty, which is what Fill with
		// `isFull` produces.
		GameInstance::Singleton()->inventorySystem = InventorySystem::LimitSlots;
		guest.Manager().onClientReceiveGameMessage.Add(nullptr, [this](GameMessage code) { messages.push_back(code); });
		guest.Player()->onShowNpcDialog.Add(nullptr, [this](int id) { shown.push_back(id); });
		session.RunUntil([&] { return guest.Find<NpcEntity>("Elder") != nullptr; });
		// Drops whatever the character started with, so counts and Wealth begin from an empty bag.
		Fill({});
	}

	static int Id(const std::string &name) { return BaseGameData::MakeDataId(name); }
	// Gives null for a label that is not in the graph. The tests use this on purpose: Node("")
	// equals the null dialog of a conversation that has ended.
	NpcDialog *Node(const std::string &label) const
	{
		const auto &nodes = host->content.Find<NpcDialogGraph>("Chat")->nodes;
		const auto node = std::ranges::find(nodes, label, &NpcDialogGraph::Node::label);
		return node == nodes.end() ? nullptr : static_cast<NpcDialog *>(node->dialog.get());
	}
	// With `isFull`, full stacks of nails take the remaining slots.
	void Fill(const Bag &bag, bool isFull = false)
	{
		player.NonEquipItems().Clear();
		// Entries keep their order, so the first one lies in slot 0, the second in slot 1, and
		// tests can send these numbers as item indices.
		for (const auto &[name, amount] : bag)
			player.NonEquipItems().Add(CharacterItem::Create(Id(name), 1, static_cast<std::int16_t>(amount)));
		FillEmptySlots(player, true);
		// Each pass takes one empty slot, so the loop ends when none is left. Ten is a nail's
		// largest stack, so the filler has no room for even one more nail.
		while (isFull && IndexOfEmptyNonEquipItemSlot(player) >= 0)
			AddOrSetNonEquipItems(player, CharacterItem::Create(Id("Nail"), 1, 10));
	}
	int Count(const std::string &item) { return CountNonEquipItems(player, Id(item)); }
	// Calls a remote function as a modified client would, without the local checks.
	template <class T, class... Params, class... Args> void Forge(void (T::*function)(Params...), Args... args)
	{
		// The component is found by the class that the function belongs to, and each argument is
		// cast to its parameter's type, so tests can pass plain ints. A call made here alone is
		// not followed by a run of the session; several can be lined up before one Send.
		BasePlayerCharacterEntity &own = *guest.Player();
		guest.Do([&] { own.GetNetworkIdentity().Call(*own.Get<T>(), function, static_cast<Params>(args)...); });
	}
	template <class F, class... Args> void Send(F function, Args... args)
	{
		// Clearing comes before the call, and the short run afterwards gives the request time to
		// reach the host and the answer time to come back.
		messages.clear();
		shown.clear();
		Forge(function, args...);
		session.Run(0.1f, 0.05f);
	}
	// Returns the dialog that the guest is shown in answer.
	const BaseNpcDialog *Choose(const std::string &label, int menuIndex)
	{
		// Sets the dialog directly on the host, so a test can start at any node without walking
		// there through the menus.
		player.Npc().currentNpcDialog = Node(label);
		Send(&PlayerNpc::NetFuncSelectNpcDialogMenu, menuIndex);
		// Demands exactly one answer per choice: the id of the dialog now current, or 0 when the
		// conversation is over. A choice that changes nothing must be answered too.
		EXPECT_THAT(shown, ElementsAre(player.Npc().currentNpcDialog ? player.Npc().currentNpcDialog->DataId() : 0));
		return player.Npc().currentNpcDialog;
	}
	// The gold that everything in the inventory would bring, plus the purse.
	std::int64_t Wealth()
	{
		// Items count at their selling price, so a losing trade shows as a drop: four nails worth
		// 12 crafted into a hinge worth 9 lower the sum by 3. Equipped items and the cash that
		// quests pay are not included.
		std::int64_t total = player.Gold();
		for (const auto &item : player.NonEquipItems())
			total += IsEmptySlot(item) ? 0 : item->GetItem()->sellPrice * item->amount;
		return total;
	}

	// Members are initialized in this order, and host, guest, scope and player are all taken from
	// the session, so it has to stay first.
	TestSession session{{.files = npcFiles, .gameOverrides = R"("GameInstance.npcDatabase": "People")"}};
	TestSession::Peer &host = session.Host(), &guest = session.Join();
	PeerScope scope{host.App()};
	BasePlayerCharacterEntity &player = *host.Copy(guest);
	std::vector<GameMessage> messages;
	std::vector<int> shown;
};

TEST_F(NpcRequests, ChoicesWalkTheGraph)
{
	// Ids count every entry under "nodes": Start is 0, Note is 1 and Errand is 2. Note is a plain
	// string and yields no dialog, yet it still uses up its number.
	EXPECT_EQ(GameInstance::NpcDialogs().Find(Id("Chat 2")), Node("Errand"));
	EXPECT_FALSE(GameInstance::NpcDialogs().Contains(Id("Chat 1")));
	const struct
	{
		// Both are labels in the Chat graph. An empty `to` means that the conversation ends, as
		// opposed to staying where it was, which repeats the label of `from`.
		const char *what, *from;
		// In a quest dialog 0 accepts, 1 declines, 3 completes and 4 goes back. Going back is
		// expected to lead to No although the graph links questBackDialog to Yes.
		int menu;
		const char *to;
	} cases[] = {
		{"a menu", "Start", 0, "Errand"},
		{"a hidden menu", "Start", 1, ""},
		{"a custom condition that fails", "Start", 7, ""},
		{"a close menu ignores its link", "Start", 6, ""},
		{"a dialog without its data", "Start", 5, ""},
		{"no such menu", "Start", 255, "Start"},
		{"decline", "Errand", 1, "No"},
		{"back is decline", "Errand", 4, "No"},
		{"complete what was never taken", "Errand", 3, "Errand"},
		{"no such quest menu", "Errand", 5, ""},
		{"a shop has no menus", "Shop", 0, ""},
		{"no materials", "Craft", 0, "No"},
		{"stay", "Warp", 1, "No"},
		{"neither go nor stay", "Warp", 2, ""},
	};
	for (const auto &c : cases)
		EXPECT_EQ(Choose(c.from, c.menu), Node(c.to)) << c.what;
	// The bag is still empty after all these choices, so the refused craft and the refused quest
	// reward have handed out nothing of value.
	EXPECT_EQ(Wealth(), player.Gold());

	// Being in a guild satisfies the custom condition of menu 7, which failed in the table above.
	player.SetGuildId(3);
	EXPECT_EQ(Choose("Start", 7), Node("Yes"));
	// Crafting uses 4 of the 5 nails, and the one left keeps its slot occupied, so the hinge finds
	// no room. With exactly 4 nails a slot would have become free.
	Fill({{"Nail", 5}}, true);
	EXPECT_EQ(Choose("Craft", 0), Node("Full"));
	Fill({{"Nail", 5}});
	EXPECT_EQ(Choose("Craft", 0), Node("Yes"));
	EXPECT_THAT((std::array{Count("Nail"), Count("Hinge")}), ElementsAre(1, 1));
	// The dialog is gone after the warp, and the guest's own entity has to arrive at x 40, not
	// just the host's copy.
	EXPECT_EQ(Choose("Warp", 0), nullptr);
	EXPECT_NEAR(guest.Player()->Position().x, 40.0f, 0.1f);
}

TEST_F(NpcRequests, ABedOpensTheSecondWindowAndSavesWhereThePlayerStands)
{
	// The bed's dialog arrives through a different event, so it gets its own list. Send does not
	// clear this one, which is why both the opening id and the closing 0 are found in it later.
	std::vector<int> second;
	guest.Player()->onShowNpcDialog2.Add(nullptr, [&](int id) { second.push_back(id); });
	// This is about 2.2 units from the bed at (5, 0, 5). With the tolerance of 0.3 below, saving
	// the bed's position instead of the player's would fail the test.
	player.Teleport({4.0f, 0.0f, 3.0f});
	Send(&PlayerNpc::NetFuncNpcActivate, host.Find<NpcEntity>("Bed")->GetObjectId());
	EXPECT_THAT(shown, IsEmpty());
	Send(&PlayerNpc::NetFuncSelectNpcDialogMenu, 0);
	EXPECT_THAT(second, ElementsAre(Id("BedTalk 0"), 0));
	EXPECT_EQ(player.RespawnMapName(), "Field");
	EXPECT_LT(Distance(player.RespawnPosition(), {4.0f, 0.0f, 3.0f}), 0.3f);

	// An NPC who says nothing ends the conversation before.
	Send(&PlayerNpc::NetFuncNpcActivate, host.Find<NpcEntity>("Elder")->GetObjectId());
	EXPECT_THAT(shown, ElementsAre(Id("Chat 0")));
	// The Smith has no graph in the database. Since the talk with the Elder is still open, the
	// guest must be told 0 to close it.
	Send(&PlayerNpc::NetFuncNpcActivate, host.Find<NpcEntity>("Smith")->GetObjectId());
	EXPECT_THAT(shown, ElementsAre(0));
}

TEST_F(NpcRequests, ATalkGoesOnFromAfar)
{
	// The Elder stands at x 2, so the player is 28 units away for the whole conversation and the
	// trade.
	player.Teleport({30.0f, 0.0f, 0.0f});
	session.Run(0.3f);
	Fill({{"Nail", 5}});
	// Exactly the price of one nail. After buying it the purse is empty, and selling all 6 nails
	// at 3 each gives the 18 gold expected at the end.
	player.SetGold(4);
	Send(&PlayerNpc::NetFuncNpcActivate, host.Find<NpcEntity>("Elder")->GetObjectId());
	EXPECT_THAT(shown, ElementsAre(Id("Chat 0")));
	EXPECT_EQ(Choose("Start", 2), Node("Shop"));
	Send(&PlayerNpc::NetFuncBuyNpcItem, 0, 1);
	EXPECT_EQ(Count("Nail"), 6);
	Send(&PlayerItems::NetFuncSellItem, 0, 6);
	EXPECT_EQ(player.Gold(), 18);
}

TEST_F(NpcRequests, AQuestPaysOnceAndMarksItsGiver)
{
	session.Run(5.5f, 0.25f);
	// Lets time pass first so that the guest's indicators can follow the host's state. The result
	// joins all active marks, so comparing with "!" also proves that the other two are off.
	const auto marks = [&](const std::string &npc)
	{
		session.Run(0.6f, 0.2f);
		const auto *indicator = guest.Find<NpcEntity>(npc)->GetInChildren<NpcQuestIndicator>();
		return std::string(indicator->haveNewQuestIndicator->IsActive() ? "!" : "") +
			   (indicator->doneLook->IsActive() ? "done" : "") + (indicator->undoneLook->IsActive() ? "?" : "");
	};
	EXPECT_EQ(marks("Elder"), "!");
	EXPECT_EQ(marks("Smith"), "");
	EXPECT_EQ(FindQuestOffer(player)->quest->Name(), "Errand");

	player.SetUserCash(0); // rewards are paid in cash
	EXPECT_EQ(Choose("Start", 8), nullptr) << "not under way";
	// Accepting twice must leave a single record.
	Choose("Errand", 0);
	Choose("Errand", 0);
	EXPECT_EQ(player.Quests().Count(), 1);
	EXPECT_EQ(Choose("Start", 8), Node("Shop"));
	EXPECT_EQ(marks("Elder"), "?");
	// Nothing new is offered while Errand is under way, not even Cull.
	EXPECT_FALSE(FindQuestOffer(player));

	// Completing Errand does not take the nails, as the final count of 2 shows, so no slot becomes
	// free for the hinges. The quest stays open and the player can make room and try again.
	Fill({{"Nail", 2}}, true);
	EXPECT_EQ(Choose("Errand", 3), Node("Errand"));
	EXPECT_THAT(messages, ElementsAre(GameMessage::CannotCarryAnymore));
	Fill({{"Nail", 2}});
	// With 2 nails in the bag the tasks are done, so the quest no longer counts as under way
	// although it has not been handed in.
	EXPECT_EQ(Choose("Start", 8), nullptr);
	EXPECT_EQ(marks("Elder"), "done");
	EXPECT_EQ(Choose("Errand", 3), Node("Yes"));
	// Completing, accepting again and completing once more must all change nothing. A second
	// payment would show as 14 cash and 4 hinges.
	for (const int again : {3, 2, 0, 3})
		Choose("Errand", again);
	EXPECT_THAT((std::array{player.UserCash(), player.Exp(), Count("Hinge"), Count("Nail")}), ElementsAre(7, 5, 2, 2));
	// Losing the nails afterwards does not reopen a completed quest: its condition still fails,
	// and its dialog is no longer shown.
	Fill({});
	EXPECT_EQ(Choose("Start", 8), nullptr);
	EXPECT_EQ(Choose("Start", 0), nullptr);
	EXPECT_EQ(FindQuestOffer(player)->quest->Name(), "Cull");

	// A repeatable quest leaves no record, and starts from no kills.
	Choose("Cull", 0);
	// Errand keeps its record at index 0, so Cull is at index 1. One boar is all it asks for.
	player.Quests()[1]->AddKillMonster(Id("Boar"), 1);
	// The first 3 pays 1 cash and removes the record, 0 takes the quest again, and the last 3 is
	// refused because the earlier kill does not carry over. So the cash goes from 7 to 8, not 9.
	for (const int menu : {3, 0, 3})
		Choose("Cull", menu);
	EXPECT_EQ(player.UserCash(), 8);

	player.Teleport({33.0f, 0.0f, 0.0f});
	EXPECT_EQ(marks("Elder"), "");
}

TEST_F(NpcRequests, TradeNeedsTheShopGoldAndRoom)
{
	const auto buy = &PlayerNpc::NetFuncBuyNpcItem;
	const auto sell = &PlayerItems::NetFuncSellItem;
	// Enough for exactly 3 nails at 4 each, so the pair with amount 4 below fails on gold.
	player.SetGold(12);
	Fill({{"Nail", 3}});
	// Start is not a shop, so neither request may do anything. The gold and nail counts checked
	// after the loop cover these two calls as well.
	player.Npc().currentNpcDialog = Node("Start");
	Send(buy, 0, 1);
	Send(sell, 0, 1);
	player.Npc().currentNpcDialog = Node("Shop");
	// Indices outside the list, an offer without an item that is also an empty bag slot, and
	// amounts that are negative, zero or too large. The affordable-looking 4 stays last because
	// each Send clears the messages, and the check below sees the refusal of 16 gold against 12.
	for (const auto &[index, amount] : {std::pair{-1, 1}, {32767, 1}, {1, 1}, {0, -1}, {0, 0}, {0, 32767}, {0, 4}})
	{
		Forge(sell, index, amount);
		Send(buy, index, amount);
	}
	EXPECT_THAT(messages, ElementsAre(GameMessage::NotEnoughGold));
	EXPECT_THAT((std::array{player.Gold(), Count("Nail")}), ElementsAre(12, 3));

	Forge(buy, 0, 3); // twice in a frame, with gold for one
	Send(buy, 0, 3);
	EXPECT_THAT((std::array{player.Gold(), Count("Nail")}), ElementsAre(0, 6));
	// The first request sells 6 nails for 18 gold, and the second finds the slot empty and must
	// not pay again.
	Forge(sell, 0, 6);
	Send(sell, 0, 6);
	EXPECT_THAT((std::array{player.Gold(), Count("Nail")}), ElementsAre(18, 0));

	// All slots hold full stacks, so a single nail does not fit. Gold is sufficient, so the
	// refusal is about room and must not cost anything.
	Fill({}, true);
	Send(buy, 0, 1);
	EXPECT_THAT(messages, ElementsAre(GameMessage::CannotCarryAnymore));
	EXPECT_EQ(player.Gold(), 18);
}

TEST_F(NpcRequests, DismantlingYieldsForTheWholeStack)
{
	const auto dismantle = &PlayerItems::NetFuncDismantleItem;
	player.SetGold(0);
	Fill({{"Hinge", 5}}, true); // 15 nails need two slots, and one becomes free
	Send(dismantle, 0);
	EXPECT_THAT(messages, ElementsAre(GameMessage::CannotCarryAnymore));
	EXPECT_EQ(Count("Hinge"), 5);

	// Three hinges give 9 nails, which fit in the slot the hinges leave, and 3 times 12 gold.
	Fill({{"Hinge", 3}}, true);
	// The filler consists of nails as well, so the yield has to be measured as a difference.
	const int nails = Count("Nail");
	Send(dismantle, 0);
	EXPECT_THAT((std::array{player.Gold(), Count("Hinge"), Count("Nail") - nails}), ElementsAre(36, 0, 9));

	// One below the limit, so the 12 gold for the hinge would overflow and has to stop at the
	// maximum.
	player.SetGold(std::numeric_limits<int>::max() - 1);
	Fill({{"RedPotion", 1}, {"Hinge", 1}});
	// Covers indices outside the bag, the potion in slot 0, which must survive, the hinge in slot
	// 1 and the empty slot 2.
	for (const int index : {-1, 0, 1, 2, 32767})
		Send(dismantle, index);
	EXPECT_EQ(player.Gold(), std::numeric_limits<int>::max());
	EXPECT_EQ(Count("RedPotion"), 1);
}

TEST_F(NpcRequests, ItemServicesAnswerForTheFourPlacesAndNotTheDead)
{
	player.SetGold(1000);
	Fill({{"Sword", 1}, {"IronBar", 5}, {"Ruby", 2}});
	// Looks up the weapon on each call, so checks see what is in the hand after a service and not
	// a copy from before it.
	const auto held = [&] { return player.GetEquipWeapons()->rightHand; };
	// The hand holds one weapon, so the index is ignored here and even -1 works.
	Send(&PlayerItems::NetFuncRefineItem, InventoryType::EquipWeaponRight, -1);
	EXPECT_THAT(messages, ElementsAre(GameMessage::RefineSuccess));
	EXPECT_EQ(held()->level, 2);
	Send(&PlayerItems::NetFuncEnhanceSocketItem, InventoryType::NonEquipItems, 0, Id("Ruby"));
	EXPECT_THAT(player.NonEquipItems()[0]->sockets, ElementsAre(Id("Ruby")));
	// Wear is set by hand so that the repair has something to restore.
	held()->durability = 1.0f;
	Send(&PlayerItems::NetFuncRepairItem, InventoryType::EquipWeaponRight, 0);
	EXPECT_THAT(messages, ElementsAre(GameMessage::RepairSuccess));

	// Measured after the services that succeed, so the comparison at the end covers just the
	// requests that must be refused.
	const std::int64_t wealth = Wealth();
	for (const int index : {-1, 32767})
	{
		Send(&PlayerItems::NetFuncRefineItem, InventoryType::EquipItems, index);
		EXPECT_THAT(messages, ElementsAre(GameMessage::CannotRefine));
	}
	// Storage is not one of the places served, and the request is dropped without a message,
	// whereas a bad index in a served place is answered with CannotRefine.
	Send(&PlayerItems::NetFuncRefineItem, InventoryType::StorageItems, 0);
	EXPECT_THAT(messages, IsEmpty());

	player.SetCurrentHp(0);
	// With a shop open, gold in the purse and valid indices, death is what remains to stop these
	// five requests.
	player.Npc().currentNpcDialog = Node("Shop");
	Forge(&PlayerItems::NetFuncRefineItem, InventoryType::NonEquipItems, 0);
	Forge(&PlayerItems::NetFuncEnhanceSocketItem, InventoryType::NonEquipItems, 0, Id("Ruby"));
	Forge(&PlayerItems::NetFuncDismantleItem, 0);
	Forge(&PlayerItems::NetFuncSellItem, 1, 1);
	Send(&PlayerNpc::NetFuncBuyNpcItem, 0, 1);
	EXPECT_THAT(messages, IsEmpty());
	EXPECT_EQ(Wealth(), wealth);
	EXPECT_EQ(Count("IronBar"), 4);
}

// Only a quest's reward may make the walker richer, and every choice gets an answer.
TEST_F(NpcRequests, RandomWalksThroughTheGamesDialogsGainNothing)
{
	std::vector<NpcDialogGraph *> graphs = host->content.All<NpcDialogGraph>();
	// Keeps the graphs stored under "dialogs/", so the test's own Chat does not take part in the
	// walk.
	std::erase_if(graphs, [](const NpcDialogGraph *graph) { return !graph->Key().starts_with("dialogs/"); });
	for (NpcDialogGraph *graph : graphs)
		GameInstance::AddNpcDialogs(graph->GetDialogs());
	// The gold of a quest goes into cash, which Wealth leaves out, so just the reward items are
	// added to the limit. They are read from completed records, and a repeatable quest leaves
	// none.
	const auto rewards = [&]
	{
		std::int64_t total = 0;
		for (const auto &record : player.Quests())
			if (record->isComplete)
				for (const ItemAmount &reward : record->GetQuest()->rewardItems)
					total += reward.item->sellPrice * reward.amount;
		return total;
	};

	PlayerNpc &npc = player.Npc();
	Random &random = host->random;
	std::set<NpcDialogType> types;
	std::size_t choices = 0;
	for (int round = 0; round < 100; ++round)
	{
		// Every round starts from the same quests, gold and bag, so one round's rewards cannot
		// hide a loss or gain in another.
		player.Quests().Clear();
		player.SetGold(500);
		Fill({{"Wood", 10}, {"BoarHide", 6}, {"WolfFang", 3}, {"SpringWater", 3}});
		const std::int64_t limit = Wealth();
		for (int step = 0; step < 1000; ++step, ++choices)
		{
			// When a conversation has ended, the walk goes on from the start of a random graph.
			// The upper bound of Range is excluded, so the size gives a valid index.
			if (!npc.currentNpcDialog)
				npc.currentNpcDialog =
					graphs[static_cast<std::size_t>(random.Range(0, static_cast<int>(graphs.size())))]->StartDialog(
						nullptr);
			types.insert(static_cast<NpcDialog *>(npc.currentNpcDialog)->type);
			if (npc.currentNpcDialog->IsShop())
			{
				// The ranges reach past both ends on purpose: indices from -1 to 19 and amounts
				// from -1 to 3.
				npc.NetFuncBuyNpcItem(static_cast<std::int16_t>(random.Range(-1, 20)),
									  static_cast<std::int16_t>(random.Range(-1, 4)));
				player.Items().NetFuncSellItem(static_cast<std::int16_t>(random.Range(-1, 10)), 1);
			}
			// Called directly on the host, without the network. A -1 becomes 255 in the cast,
			// which stands for a menu that does not exist.
			npc.NetFuncSelectNpcDialogMenu(static_cast<std::uint8_t>(random.Range(-1, 8)));
		}
		ASSERT_LE(Wealth(), limit + rewards());
		// Delivers the answers of these 1000 choices to the guest, where `shown` counts them for
		// the check at the end.
		session.Run(0.2f, 0.1f);
	}
	EXPECT_GE(shown.size(), choices); // opening the refine or dismantle window closes the dialog once more
	EXPECT_EQ(types.size(), 9u);      // the walker has no guild
}

// A new character in the game's own valley, with nothing but what it starts with and earns. Only the walks are skipped.
TEST(NpcContent, TheFirstQuestsPayForARefinedSword)
{
	TestSession session({.map = "Bellbrook"});
	TestSession::Peer &host = session.Host();
	const PeerScope scope(host.App());
	// The hero belongs to the host, so requests take effect before they return. The helpers below
	// rely on this when they read the next dialog right after an answer.
	BasePlayerCharacterEntity &hero = *host.Player();
	PlayerNpc &npc = hero.Npc();
	const auto id = [](const char *name) { return BaseGameData::MakeDataId(name); };
	const auto indexOf = [&](const char *item)
	{ return static_cast<std::int16_t>(IndexOfNonEquipItem(hero, id(item))); };
	const auto dialog = [&] { return static_cast<NpcDialog *>(npc.currentNpcDialog); };
	// Each answer is named by a word of its title, or of its quest's.
	const auto talk = [&](const char *who, std::initializer_list<const char *> answers)
	{
		session.RunUntil([&] { return hero.CanDoActions(); });
		for (const NpcEntity *villager : host->scenes.All<NpcEntity>())
			if (villager->Self().Name() == who)
			{
				hero.Teleport(villager->Position());
				npc.RequestNpcActivate(villager->GetObjectId());
			}
		for (const char *answer : answers)
		{
			const auto &menus = dialog()->menus;
			// An entry without a title goes by its quest's title, so it must lead to a quest
			// dialog. The position is counted in the full list, hidden entries included, because
			// that is the index the request expects.
			const auto menu = std::ranges::find_if(
				menus,
				[&](const NpcDialogMenu &entry) {
					return (entry.title.empty() ? entry.dialog->quest->title : entry.title).find(answer) !=
						   std::string::npos;
				});
			npc.RequestSelectNpcDialogMenu(static_cast<std::uint8_t>(menu - menus.begin()));
		}
	};
	const auto buy = [&](const char *item)
	{
		const auto &offers = dialog()->sellItems;
		const auto offer = std::ranges::find(offers, GameInstance::Items().Find(id(item)), &NpcSellItem::item);
		npc.RequestBuyNpcItem(static_cast<std::int16_t>(offer - offers.begin()), 1);
	};
	const auto equip = [&](const char *item)
	{
		session.RunUntil([&] { return hero.CanDoActions(); });
		hero.Equipment().RequestEquipItem(indexOf(item));
	};
	// Strikes down and loots one after the other until the quest's tasks are done. Fights are no test of skill here.
	const auto work = [&](const char *quest, const std::string &title)
	{
		const std::vector<DamageableEntity *> all = host->scenes.All<DamageableEntity>(true);
		// The list is copied into Refs because entities can vanish while the session runs. A Ref
		// can be tested for that, whereas a raw pointer would dangle.
		for (const Ref<DamageableEntity> &prey : std::vector<Ref<DamageableEntity>>(all.begin(), all.end()))
		{
			if (!prey || prey->Title() != title || prey->IsDead() ||
				hero.Quests()[IndexOfQuest(hero, id(quest))]->IsAllTasksDone(hero))
				continue;
			session.RunUntil(
				[&]
				{
					// Health is refilled at every step so that the hero cannot die during a fight.
					hero.SetCurrentHp(hero.MaxHp());
					// Stands 1.2 units behind the prey along z, so the unrotated look direction
					// set next faces it.
					if (hero.CanDoActions())
						hero.Teleport(prey->Position() - Vector3(0.0f, 0.0f, 1.2f));
					hero.SetLookRotation(IdentityRotation);
					hero.SetTargetEntity(prey);
					hero.AttackComponent().RequestAttack(false);
					return prey->IsDead();
				},
				40.0f, 0.1f);
			session.RunUntil([&] { return hero.CanDoActions(); });
			hero.Loot().RequestPickupAllLootBagItems(prey->GetObjectId());
		}
	};

	// Both quests are taken before any fight, because work looks up the quest's record and needs
	// it to exist.
	for (const char *quest : {"Turnip", "Winter"})
	{
		talk("Elder", {quest});
		npc.RequestSelectNpcDialogMenu(NpcDialog::QUEST_ACCEPT_MENU_INDEX);
	}
	// The warrior already starts with an axe, so the purchase is checked as one more than before.
	const int axes = CountNonEquipItems(hero, id("Axe"));
	talk("Smith", {"wares"});
	buy("Axe");
	ASSERT_EQ(CountNonEquipItems(hero, id("Axe")), axes + 1);

	work("TurnipTrouble", "Boar");
	equip("Axe");
	work("WinterWood", "Oak");
	work("WinterWood", "Birch");
	for (const char *quest : {"Turnip", "Winter"})
	{
		talk("Elder", {quest});
		npc.RequestSelectNpcDialogMenu(NpcDialog::QUEST_COMPLETE_MENU_INDEX);
	}
	// Records are kept in the order in which the quests were accepted.
	ASSERT_TRUE(hero.Quests()[0]->isComplete && hero.Quests()[1]->isComplete);
	EXPECT_GE(hero.Level(), 2);
	EXPECT_EQ(FindQuestOffer(hero)->quest->Name(), "OwnRoof");
	for (const NpcEntity *villager : host->scenes.All<NpcEntity>())
		if (villager->Self().Name() == "Elder" || villager->Self().Name() == "Smith")
			EXPECT_TRUE(villager->HaveNewQuests(&hero)) << villager->Self().Name();

	talk("Npc01", {"trade"});
	hero.Items().RequestSellItem(indexOf("Wood"), 10);
	// Taking up the sword puts the axe back in the bag, so there are two: one to sell and one to
	// dismantle. Each index is looked up anew because slots can change between requests.
	equip("Sword");
	hero.Items().RequestSellItem(indexOf("Axe"), 1);   // a warrior starts with one
	hero.Items().RequestDismantleItem(indexOf("Axe")); // for its iron bar
	hero.Items().RequestRefineItem(InventoryType::EquipWeaponRight, 0);
	EXPECT_EQ(hero.GetEquipWeapons()->rightHand->level, 2);
}

// Follows the tracker through the game's own maps, from the first talk to the last reward. Walks are skipped, one blow
// fells each monster, and what a quest wants gathered is in the bag, if anything drops it.
TEST(NpcContent, EachClassFinishesEveryQuestAloneAndInAParty)
{
	// Listens for as long as the test runs, so an error logged during any quest or map change
	// fails it.
	const LogListener noErrors([](LogLevel level, const std::string &line)
							   { EXPECT_LT(level, LogLevel::Error) << line; });
	for (const auto &[player, isInParty] : {std::pair{"HumanMale", false}, {"MarshfolkMale", true}})
	{
		SCOPED_TRACE(player);
		TestSession session({.map = "Bellbrook", .player = player});
		TestSession::Peer &host = session.Host();
		if (isInParty)
			session.Join();
		const PeerScope scope(host.App());
		const auto hero = [&]() -> BasePlayerCharacterEntity & { return *host.Player(); }; // another one on each map
		PartyService &parties = host.Manager().Parties();
		if (isInParty)
		{
			parties.CreateParty(hero(), true, true);
			parties.AddPartyMember(hero(), *host.Copy(*session.Peers()[1]));
		}

		// A failed ASSERT in these helpers leaves just the helper, and its caller goes on.
		const auto travel = [&](const BaseMapInfo &map)
		{
			if (host->scenes.ActiveName() == map.Scene().SceneName())
				return;
			host.Manager().WarpCharacter(hero(), map.Id(), map.StartPosition());
			// The player can be missing during the change of maps, so its existence is tested
			// before the scene's name.
			ASSERT_TRUE(session.RunUntil(
				[&] { return host.Player() && host->scenes.ActiveName() == map.Scene().SceneName(); }));
			session.Run(0.5f, 0.1f);
		};
		const auto choose = [&](const QuestOffer &offer, std::uint8_t answer)
		{
			travel(*offer.map);
			hero().SetCurrentHp(hero().MaxHp());
			session.RunUntil([&] { return hero().CanDoActions(); });
			for (const NpcEntity *npc : host->scenes.All<NpcEntity>())
				if (npc->Title() == offer.npc->title)
				{
					hero().Teleport(npc->Position());
					hero().Npc().RequestNpcActivate(npc->GetObjectId());
				}
			const auto *greeting = static_cast<const NpcDialog *>(hero().Npc().currentNpcDialog);
			ASSERT_TRUE(greeting);
			// Needs an entry that leads to this quest and is visible to the hero now, so it also
			// proves that the giver's conditions let the quest through.
			const auto menu = std::ranges::find_if(
				greeting->menus, [&](const NpcDialogMenu &entry)
				{ return entry.dialog && entry.dialog->quest == offer.quest && entry.IsPassConditions(hero()); });
			ASSERT_TRUE(menu != greeting->menus.end());
			hero().Npc().RequestSelectNpcDialogMenu(static_cast<std::uint8_t>(menu - greeting->menus.begin()));
			hero().Npc().RequestSelectNpcDialogMenu(answer);
		};
		const auto findAlive = [&](const MonsterCharacter &kind) -> BaseMonsterCharacterEntity *
		{
			for (BaseMonsterCharacterEntity *monster : host->scenes.All<BaseMonsterCharacterEntity>())
				if (monster->DataId() == kind.DataId() && !monster->IsDead())
					return monster;
			return nullptr;
		};
		const auto hunt = [&](const MonsterCharacterAmount &task)
		{
			// Each pass looks on the current map before travelling on, so a monster close by costs
			// no journey. The last map is not searched here; the wait further down covers it. Wave
			// monsters are spawned on the spot and need no search.
			for (const char *map : {"Bellbrook", "LarkMeadows", "EmberCaverns"})
			{
				if (findAlive(*task.monster) || task.monster->iswaveMonster)
					break;
				travel(*GameInstance::MapInfos().Find(map));
			}
			for (int i = 0; i < task.amount; ++i)
			{
				const bool isWaveMonster = task.monster->iswaveMonster;
				if (isWaveMonster)
					hero().Teleport({10, 1.5f, -50}); // outside the village
				else
				{
					// When a task asks for more kills than there are monsters alive, this waits
					// for the next one to appear.
					ASSERT_TRUE(session.RunUntil([&] { return findAlive(*task.monster) != nullptr; }, 200.0f, 0.25f));
					hero().Teleport(findAlive(*task.monster)->Position());
				}
				session.Run(0.3f, 0.1f);
				// Spawned after the short run above, so no time passes between its arrival and the
				// blows.
				if (isWaveMonster) // daylight would kill it
					host.Manager().Spawn(
						Instantiate(*host->content.Template(task.monster->Name() + "Entity"), hero().Position()));
				BaseMonsterCharacterEntity &prey = *findAlive(*task.monster);
				// The limit keeps the test from hanging on a monster that cannot be killed.
				for (int blow = 0; blow < 100 && !prey.IsDead(); ++blow) // some miss
					CombatWorld::Hit(prey, &hero(), 1e5f);
			}
		};
		// Items for a quest are simply given to the hero, which would hide a quest nobody could
		// finish. This check demands that a monster or a harvestable has the item among its drops.
		const auto isObtainable = [&](const BaseItem *item)
		{
			const auto isDropped = [&](const auto &kinds)
			{
				return std::ranges::any_of(
					kinds,
					[&](const auto *kind) { return std::ranges::count(kind->randomItems, item, &ItemDrop::item) > 0; });
			};
			return isDropped(host->content.All<MonsterCharacter>()) || isDropped(host->content.All<Harvestable>());
		};

		const auto finish = [&](const QuestOffer &offer)
		{
			SCOPED_TRACE(offer.quest->Name());
			choose(offer, NpcDialog::QUEST_ACCEPT_MENU_INDEX);
			ASSERT_GE(IndexOfQuest(hero(), offer.quest->DataId()), 0);
			for (const QuestTask &task : offer.quest->tasks)
				if (task.taskType == QuestTaskType::KillMonster)
					hunt(task.monsterCharacterAmount);
				else
				{
					EXPECT_TRUE(isObtainable(task.itemAmount.item)) << task.itemAmount.item->Name();
					CombatWorld::Give(hero(), task.itemAmount.item->Name(), task.itemAmount.amount);
				}
			choose(offer, NpcDialog::QUEST_COMPLETE_MENU_INDEX);
			const int record = IndexOfQuest(hero(), offer.quest->DataId());
			// A finished repeatable quest must have lost its record, and a finished one-time quest
			// must have kept it.
			ASSERT_EQ(record < 0, offer.quest->canRepeat);
			ASSERT_TRUE(record < 0 || hero().Quests()[record]->isComplete);
		};
		std::size_t finished = 0;
		// A repeatable quest is offered when no one-time quest is left, so it marks the end of the
		// story.
		for (auto offer = FindQuestOffer(hero()); offer && !offer->quest->canRepeat; offer = FindQuestOffer(hero()))
		{
			finish(*offer);
			++finished;
		}
		hero().SetLevel(12); // some bounties are for the experienced
		for (const auto &[id, quest] : GameInstance::Quests())
			if (quest->canRepeat)
			{
				// Bounties are not followed through the tracker, so the giver is looked up and
				// Bellbrook is assumed as the map. A bounty given elsewhere would fail in choose.
				finish({quest, FindQuestGiver(*quest), GameInstance::MapInfos().Find("Bellbrook")});
				++finished;
			}
		// Each quest is finished once by one of the two loops, so a quest that the tracker never
		// offers leaves the sum short.
		EXPECT_EQ(finished, GameInstance::Quests().Count());
	}
}

TEST(NpcContent, TheTrackersHintLeadsThroughEveryQuestAndEndsInTheCavern)
{
	TestSession session({.map = "Bellbrook"});
	const PeerScope scope(session.Host().App());
	BasePlayerCharacterEntity &hero = *session.Host().Player();
	std::vector<std::string> followed;
	for (auto offer = FindQuestOffer(hero); offer && !offer->quest->canRepeat; offer = FindQuestOffer(hero))
	{
		followed.push_back(offer->quest->Name());
		// Writes the completed record directly, so the order of the hints is tested without
		// playing the quests.
		const Shared<CharacterQuest> record = CharacterQuest::Create(*offer->quest);
		record->isComplete = true;
		hero.Quests().Add(record);
	}
	// Appearing once means the tracker neither skips nor repeats a story quest, and bounties must
	// not appear among them.
	for (const auto &[id, quest] : GameInstance::Quests())
		EXPECT_EQ(std::ranges::count(followed, quest->Name()), quest->canRepeat ? 0 : 1) << quest->Name();
	ASSERT_FALSE(followed.empty());
	EXPECT_EQ(followed.back(), "OldGreysReign");
	// With the story done, the hint depends on the level: 5, 6 and 12 each bring up a different
	// bounty.
	for (const auto &[level, bounty] : {std::pair{5, "StandingBounty"}, {6, "HighlandBounty"}, {12, "ThroneBounty"}})
	{
		hero.SetLevel(static_cast<std::int16_t>(level));
		EXPECT_EQ(FindQuestOffer(hero)->quest->Name(), bounty);
	}
	// Reopening one record means a quest is under way, and then there is no hint at all.
	hero.Quests()[0]->isComplete = false;
	EXPECT_FALSE(FindQuestOffer(hero));
}

TEST(NpcContent, TheCheckNamesFileAndLine)
{
	RegisterAllClasses();
	TestPeer peer({{"Nail.json", R"({"class": "JunkItem", "sellPrice": 3})"},
				   {"Chore.json", R"({"class": "Quest", "canRepeat": true})"},
				   {"Talk.json", R"({"class": "NpcDialogGraph", "nodes": {
		"Start": {"menus": [{"title": "a"}, {"title": "b"}], "links": {"menus 0": "Shoop", "menus 1": "Work"}},
		"Shop": {"type": "Shop", "links": {"menus 0": "Start"},
			"sellItems": [{"item": "Nail", "sellPrice": 2}]},
		"Trip": {"type": "Warp", "links": {"warpCancelDialog": "Shop"}}, "Work": {"type": "Quest", "quest": "Chore"}}})"}});
	CheckNpcs(peer.App());
	std::string problems;
	for (const ContentProblem &problem : peer->content.Problems())
		problems += fmt::format("{}:{} {}\n", problem.file, problem.line, problem.message);
	// Each text is searched for on its own, so further problems or another order do not fail the
	// test.
	for (const char *expected :
		 {"Talk.json:2 no dialog \"Shoop\" in this graph; did you mean \"Shop\"?", "Talk.json:2 leads nowhere",
		  "Talk.json:2 never shown", "Talk.json:3 the dialog has no port", "Talk.json:4 Nail costs 2 and brings 3",
		  "Talk.json:5 Warp dialog's warp map is empty", "Talk.json:5 no link leads here",
		  "Chore.json:1 has no kill task"})
		EXPECT_THAT(problems, HasSubstr(expected));
}

}
