/*
 * Checks that moving items and gold between bags, chests, banks, guild storages, trades, drops and
 * the cash shop neither creates nor loses any, even when a player leaves or is killed midway. A
 * StorageYard starts a host, lets guests join it, and fills bags and chests from short texts such
 * as "5o - 3i". Tests then send requests from a peer, let the session run until the host has
 * answered, and compare the lists on both sides as texts. The random tests compare Count()
 * instead, which reduces what the host holds to raw materials. Lookups go through
 * Application::Current(), so code that touches a peer's objects first needs a PeerScope, or Do, of
 * that peer.
 */
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <limits>
#include <map>
#include <set>
#include <sstream>

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "character/records/ItemHotkeys.h"
#include "core/contracts/BaseGameSaveSystem.h"
#include "core/items/BaseItem.h"
#include "core/items/CashShopItem.h"
#include "core/language/LanguageManager.h"
#include "engine/platform/DataFolder.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "session/manager/BuildingRegistry.h"
#include "session/saves/StorageSaveData.h"
#include "session/saves/WorldSaveData.h"
#include "session/shop/CashShop.h"
#include "session/social/GuildService.h"
#include "session/storage/StorageService.h"
#include "tests/support/MortalTransport.h"
#include "tests/support/RecordingTransport.h"
#include "tests/support/RunLength.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSession.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/dealing/PlayerDealing.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerStorage.h"

using namespace Talvaro;
using testing::ElementsAre;

namespace
{

// Cases near this limit add one too many: a bank holding maxGold - 29 can't take 30, since the sum
// would be maxGold + 1 and no longer fit 32 bits.
constexpr std::int32_t maxGold = std::numeric_limits<std::int32_t>::max();

// A session whose items have one-letter names and stack to 10. The oven turns 2 o into 1 i, and burns l to a. The bench
// makes a wall kit w of 1 i and 5 gold.
class StorageYard
{
public:
	using Peer = TestSession::Peer;

	// What differs between tests. The defaults give bags in "Simple" mode, without a slot limit.
	struct Settings
	{
		bool isLimitSlot = false; // bags of 12 slots
		// Set by the test that kills a whole process, whose saves have to outlive the peers that
		// wrote them.
		std::string dataFolder = {};
		// Receives a peer's transport and returns the one to use in its place, so that a test can
		// watch the traffic or cut it off.
		std::function<std::unique_ptr<Transport>(std::unique_ptr<Transport>)> wrap = {};
	};

	// The session reads its settings in its constructor, so the content files have to be complete
	// before the member is built.
	explicit StorageYard(const Settings &settings) : session(SessionSettings(settings)) {}

	TestSession session;

	// Prepares a peer that isn't in a game yet. Each peer has its own content, so the building
	// prefabs are registered within its own scope, and its character starts with an empty bag and
	// 100 gold whatever its class would give.
	Peer &Add(const std::string &name)
	{
		Peer &peer = session.Add(name);
		const PeerScope scope(peer.App());
		for (const char *building : {"Crate", "Heap", "Safe", "Vault", "Oven", "Bench", "Screen"})
			GameInstance::AddBuildingEntities({peer->content.Template<BuildingEntity>(building)});
		peer.Character().nonEquipItems.Clear();
		peer.Character().gold = 100;
		return peer;
	}
	// Starts the host on the first call and returns the running one afterwards. It decides by
	// whether the session has any peers, so a guest must not be added before the host exists.
	Peer &Host() { return session.Peers().empty() ? session.Enter(Add("Host"), GameStartType::Host) : session.Host(); }
	Peer &Join(const std::string &name)
	{
		// Makes sure that the host is the first peer. Tests rely on this order when they take
		// Peers().back() as the guest.
		Host();
		return session.Enter(Add(name));
	}
	StorageService &Storages() { return Host().Manager().Storages(); }
	// The host's copy of the peer's character. Changes made here are authoritative, while
	// peer.Player() is what that player sees after the session has run.
	BasePlayerCharacterEntity &OnHost(const Peer &peer) { return *Host().Copy(peer); }

	static std::int32_t IdOf(char letter)
	{
		// The result of Find is dereferenced at once, so the letter must be one of o, i, l, a or
		// w, the items that SessionSettings defines.
		return Application::Current().content.Find<BaseItem>(std::string("yard_") + letter)->DataId();
	}
	// The inverse of IdOf: an item named "yard_o" gives o.
	static char LetterOf(const CharacterItem &item) { return item.GetItem()->Name().back(); }
	// "5o - 3i", where "-" is an empty slot.
	static void Parse(const std::string &text, ItemList &list)
	{
		// Replaces the whole list. For "10o", stoi reads 10 and stops at the letter, which back()
		// then returns.
		list.Clear();
		std::istringstream words(text);
		for (std::string word; words >> word;)
			list.Add(word == "-" ? CharacterItem::CreateEmptySlot()
								 : CharacterItem::Create(IdOf(word.back()), 1, static_cast<short>(std::stoi(word))));
	}
	static std::string Print(const ItemList &list)
	{
		// Writes what Parse reads, so "5o - 3i" survives a round trip. Empty slots at the end are
		// printed too, which lets a comparison also catch a list of the wrong length.
		std::string text;
		for (const auto &item : list)
			text +=
				(text.empty() ? "" : " ") + (IsEmptySlot(item) ? "-" : std::to_string(item->amount) + LetterOf(*item));
		return text;
	}

	// Called on the host. The building belongs to the host's character.
	template <class T = StorageEntity> T &Build(const std::string &name, Vector3 position = {1.0f, 0.0f, 1.0f})
	{
		// Places a building on the host without an item, a price or a request. The cast is to a
		// reference and throws if the entity isn't a T, so a Bench needs Build<BuildingEntity>.
		BuildingSaveData record;
		// The growing count keeps ids apart, as in Crate1 and Heap2, and storages are kept by ids
		// derived from the buildings.
		record.id = name + std::to_string(++buildingCount);
		record.dataId = Host()->content.Template<BuildingEntity>(name)->DataId();
		record.currentHp = 100;
		record.position = position;
		record.creatorId = Host().Player()->Id();
		return dynamic_cast<T &>(*Host().Manager().Buildings().CreateBuildingEntity(record, false));
	}
	// The host's own list, so a test can fill a chest without a request. The lookup creates an
	// empty list if the building has none yet; use contains to find out whether there is one.
	ItemList &ItemsOf(const StorageEntity &building) { return Storages().storageItems[StorageService::IdOf(building)]; }
	// Sends the requests from the peer, and waits for their results.
	template <class F> void Ask(Peer &peer, F &&requests)
	{
		// All requests of one call are made before the session runs again, so two requests in the
		// same lambda reach the host with nothing in between.
		peer.Do([&] { requests(peer.Player()->Storage()); });
		session.Run(0.15f, 0.05f);
	}
	void Open(Peer &peer, const StorageEntity &building)
	{
		// The building is the host's entity, and only its object id is handed to the peer. Whether
		// the chest did open shows in the peer's StorageItems.
		Ask(peer, [&](PlayerStorage &storage) { storage.RequestOpenStorage(building.GetObjectId(), ""); });
	}

	void StartTrade(const Peer &a, const Peer &b)
	{
		// Acts on the host's copies directly, so the trade is running when this returns. That the
		// second player can't do other actions any more proves that it has begun.
		OnHost(a).Dealing().NetFuncSendDealingRequest(OnHost(b).GetObjectId());
		OnHost(b).Dealing().NetFuncAcceptDealingRequest();
		EXPECT_FALSE(OnHost(b).CanDoActions());
	}

	struct Totals
	{
		// Raw materials rather than items, so that smelting, burning, crafting and building leave
		// them unchanged. The gold is 64 bits wide because it sums up many purses.
		std::int64_t ore = 0, wood = 0, gold = 0;
		bool operator==(const Totals &) const = default;
		friend std::ostream &operator<<(std::ostream &out, const Totals &t)
		{
			return out << t.ore << " ore, " << t.wood << " wood, " << t.gold << " gold";
		}
	};
	// What all bags, storages, banks and walls on the host were made of. Also checks that no id occurs twice.
	Totals Count()
	{
		// Reads the host's state only, so it can be called while answers to guests are still on
		// their way. Items lying on the ground are not included.
		const PeerScope scope(Host().App());
		Totals totals;
		std::set<std::string> ids;
		// Two ore make an ingot and one ingot with 5 gold makes a wall kit, so i and w are worth 2
		// ore each, and w also 5 gold. For example, "3i 2w" counts as 6 + 4 = 10 ore and 10 gold.
		// Burning turns one l into one a, so both are one wood.
		const auto add = [&](char letter, int amount)
		{
			(letter == 'l' || letter == 'a' ? totals.wood : totals.ore) +=
				letter == 'i' || letter == 'w' ? 2 * amount : amount;
			totals.gold += letter == 'w' ? 5 * amount : 0;
		};
		// An id that occurs a second time means that one stack exists in two places, even if the
		// sums happen to match. Empty ids are let through, as items may not have received one yet.
		const auto addList = [&](const ItemList &list)
		{
			for (const auto &item : list)
				if (NotEmptySlot(item))
				{
					add(LetterOf(*item), item->amount);
					EXPECT_TRUE(item->id.empty() || ids.insert(item->id).second) << item->id;
				}
		};
		for (BasePlayerCharacterEntity *player : Host().Manager().PlayerCharacters().GetPlayerCharacters())
		{
			addList(player->NonEquipItems());
			// Widened before adding, since a purse and a bank may together exceed 32 bits.
			totals.gold += std::int64_t{player->Gold()} + player->UserGold();
		}
		// Covers chests, ovens, personal banks and guild storages alike, as they share one map.
		for (const auto &[id, items] : Storages().storageItems)
			addList(items);
		for (const auto &[id, guild] : Host().Manager().Guilds().guilds)
			totals.gold += guild.gold;
		// 907 is the Screen built from a wall kit. Counting it as one w keeps the totals equal
		// when a kit leaves a bag and becomes a wall.
		for (const BuildingEntity *building : Host().Manager().Buildings().GetBuildingEntities())
			add('w', building->DataId() == 907 ? 1 : 0);
		return totals;
	}

	// One request of this player, with indices and amounts that are often invalid.
	void ActAtRandom(Peer &peer, Random &random, const std::vector<ObjectId> &buildings)
	{
		// The requests are made as this peer's player, and IdOf must look into its content.
		const PeerScope scope(peer.App());
		BasePlayerCharacterEntity &player = *peer.Player();
		PlayerStorage &storage = player.Storage();
		// Range leaves out its upper end, as the array lookups below show. pick(-1, Count() + 1)
		// therefore gives -1 up to Count(), which includes one index before the list and one
		// behind it.
		const auto pick = [&](int low, int high) { return static_cast<std::int16_t>(random.Range(low, high)); };
		// Amounts run from -1 to 10, so they cover negative, zero and a full stack of 10.
		const std::int16_t bag = pick(-1, player.NonEquipItems().Count() + 1), amount = pick(-1, 11);
		const std::int16_t slot = pick(-1, player.StorageItems().Count() + 1);
		const std::int16_t otherSlot = pick(-1, player.StorageItems().Count() + 1);
		// The list must not be empty. The building may be of the wrong kind for the request, such
		// as a bench that is asked to open as a chest, and the host has to cope with that.
		const ObjectId building = buildings[random.Range(0, static_cast<int>(buildings.size()))];
		// The lambdas share the numbers drawn above. -1 as the target leaves the choice of the
		// slot to the host, which takes another path than a named slot.
		const std::function<void()> actions[] = {
			[&] { storage.RequestOpenStorage(building, ""); },
			[&] { storage.RequestMoveItemToStorage(bag, amount, -1); },
			[&] { storage.RequestMoveItemToStorage(bag, amount, slot); },
			[&] { storage.RequestMoveItemFromStorage(slot, amount, -1); },
			[&] { storage.RequestMoveItemFromStorage(slot, amount, bag); },
			[&] { storage.RequestSwapOrMergeStorageItem(slot, otherSlot); },
			[&] { player.Items().RequestSwapOrMergeItem(bag, pick(0, 12)); },
			[&] { random.Value() < 0.5f ? storage.RequestDepositGold(amount) : storage.RequestWithdrawGold(amount); },
			[&] {
				random.Value() < 0.5f ? storage.RequestDepositGuildGold(amount)
									  : storage.RequestWithdrawGuildGold(amount);
			},
			[&] { player.Building().RequestTurnOnCampFire(building); },
			[&] { player.Building().RequestCraftItemByWorkbench(building, IdOf('w')); },
			[&] {
				player.Building().RequestBuild(bag, {20.0f, 0.0f, 20.0f}, IdentityRotation, {});
			},
		};
		// Runs exactly one action. With a fixed seed and the same state, the same sequence comes
		// up again.
		actions[random.Range(0, static_cast<int>(std::size(actions)))]();
	}

private:
	// Static because it runs while the session member is still being constructed, when no member
	// may be used yet.
	static TestSession::Settings SessionSettings(const Settings &settings)
	{
		// The limits behind the tests' numbers: a Crate has 4 slots and carries a weight of 12, a
		// Heap has no slot limit, and a Safe isn't open to everyone. The building plot at (20, 0,
		// 20) is about 28.3 from the origin, within the Screen's buildDistance of 30. The
		// OreBundle also lists an item with amount 0 and an amount without an item, which must
		// give nothing.
		TestPeer::Files files = {
			{"yard_w.json", R"({"class": "BuildingItem", "maxStack": 10, "weight": 0, "buildingEntity": "Screen"})"},
			{"Crate.json",
			 R"({"StorageEntity": {"dataId": 901, "canUseByEveryone": true, "storage": {"slotLimit": 4, "weightLimit": 12}}})"},
			{"Heap.json", R"({"StorageEntity": {"dataId": 902, "canUseByEveryone": true}})"},
			{"Safe.json", R"({"StorageEntity": {"dataId": 903, "lockable": true}})"},
			{"Vault.json",
			 R"({"StorageEntity": {"dataId": 904, "canUseByEveryone": true, "storage": {"slotLimit": 200}}})"},
			{"Oven.json",
			 R"({"CampFireEntity": {"dataId": 905, "canUseByEveryone": true, "storage": {"slotLimit": 5}, "convertItems": [
				{"item": {"item": "yard_l", "amount": 1}, "isFuel": true, "convertInterval": 1, "convertedItem": {"item": "yard_a", "amount": 1}},
				{"item": {"item": "yard_o", "amount": 2}, "convertInterval": 0.3, "convertedItem": {"item": "yard_i", "amount": 1}}]}})"},
			{"Bench.json", R"({"WorkbenchEntity": {"dataId": 906, "itemCrafts": [
				{"craftingItem": "yard_w", "requireGold": 5, "craftRequirements": [{"item": "yard_i", "amount": 1}]}]}})"},
			{"Screen.json", R"({"BuildingEntity": {"dataId": 907, "buildingTypes": ["Ground"], "buildDistance": 30}})"},
			{"scenes/FieldScene.json", R"({"children": {
				"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
				"Plot": {"layer": 10, "position": [20, 0, 20], "BuildingArea": "Ground", "BoxCollider": {"isTrigger": true}}}})"},
			{"YardGroups.json", R"({"class": "SocialSystemSetting", "createGuildRequiredGold": 0})"},
			{"YardShop.json", R"({"class": "CashShopDatabase", "cashStopItems": ["OreBundle", "GoldBundle"]})"},
			{"OreBundle.json", R"({"class": "CashShopItem", "sellPrice": 10, "receiveGold": 1,
				"receiveItems": [{"item": "yard_l", "amount": 0}, {"amount": 3}, {"item": "yard_o", "amount": 15}]})"},
			{"GoldBundle.json", R"({"class": "CashShopItem", "sellPrice": 5, "receiveGold": 50})"},
		};
		// Just l weighs anything, so the weight limit of a Crate can be tested separately from its
		// slots. The wall kit has its own entry above because it is of another class.
		for (const char letter : {'o', 'i', 'l', 'a'})
			files.emplace_back(std::string("yard_") + letter + ".json",
							   std::string(R"({"class": "JunkItem", "maxStack": 10, "weight": )") +
								   (letter == 'l' ? "1}" : "0}"));
		// The host isn't started here, so that Add can register the buildings and empty the bag
		// before Host() enters the game.
		return {.files = files,
				.gameOverrides =
					std::string(R"("GameInstance.cashShopDatabase": "YardShop", "GameInstance.baseSlotLimit": 12,
					"GameInstance.socialSystemSetting": "YardGroups",
					"GameInstance.inventorySystem": )") +
					(settings.isLimitSlot ? R"("LimitSlots")" : R"("Simple")"),
				.startsHost = false,
				.wrap = settings.wrap,
				.dataFolder = settings.dataFolder};
	}

	// Only goes up, so the id of a destroyed building isn't given to a later one.
	int buildingCount = 0;
};

TEST(Storage, MovesSwapsAndMerges)
{
	// Tells which request a row makes, and thereby what its a, amount and b mean.
	enum Request
	{
		To,   // bag index, amount, slot
		From, // slot, amount, bag index
		Swap, // from, unused, to
	};
	// A b of -1 lets the host find room: 5 of "9o" put into "8o - - -" first fill the stack to 10,
	// and the other 3 start a new one. A named slot that is empty or holds another item exchanges
	// whole stacks, whatever the amount, so asking for 1 moves all 9. Within a chest, 7o merged
	// onto 8o makes 15, which leaves 10 at the target and 5 at the source.
	const struct
	{
		const char *what, *bag, *chest;
		Request request;
		short a, amount, b;
		const char *bagAfter, *chestAfter;
		// The sum of the amounts that the guest is told to have received. Taking from the chest is
		// announced; an item that comes into the bag because another was put onto its slot is not.
		int noticed = 0;
	} cases[] = {
		{"part of a stack", "9o", "8o - - -", To, 0, 5, -1, "4o", "10o 3o - -"},
		{"more than the stack", "9o", "- - - -", To, 0, 10, -1, "9o", "- - - -"},
		{"none", "9o", "5o - - -", To, 0, 0, 0, "9o", "5o - - -"},
		{"a negative amount", "9o", "5o - - -", To, 0, -5, -1, "9o", "5o - - -"},
		{"the largest amount", "9o", "5o - - -", To, 0, 32767, -1, "9o", "5o - - -"},
		{"no bag index", "9o", "5i - - -", To, -1, 1, 0, "9o", "5i - - -"},
		{"no free slot", "9o", "1i 1i 1i 1i", To, 0, 1, -1, "9o", "1i 1i 1i 1i"},
		{"over the weight", "9o", "10l 3l - -", To, 0, 1, -1, "9o", "10l 3l - -"},
		{"onto an empty slot, over the weight", "9o 1a", "10l 3l - -", To, 0, 1, 3, "1a", "10l 3l - 9o"},
		{"onto another item", "9o 1a", "- 2i - -", To, 0, 1, 1, "2i 1a", "- 9o - -"},
		{"one of two stacks", "9o 8o", "- - - -", To, 0, 9, -1, "8o", "9o - - -"},
		{"one of two stacks onto another item", "9o 8o", "- 2i - -", To, 0, 9, 1, "2i 8o", "- 9o - -"},
		{"taking a part", "9o", "- 5o - -", From, 1, 3, -1, "10o 2o", "- 2o - -", 3},
		{"taking all", "", "- 5o 1i -", From, 1, 5, 7, "5o", "- - 1i -", 5},
		{"taking a negative amount", "9o", "5o - - -", From, 0, -5, 0, "9o", "5o - - -"},
		{"taking too much", "", "5o 5o - -", From, 0, 6, -1, "", "5o 5o - -"},
		{"taking from no slot", "1i", "5o - - -", From, -1, 1, 0, "1i", "5o - - -"},
		{"taking an empty slot", "", "5o - - -", From, 1, 1, -1, "", "5o - - -"},
		{"taking onto another item", "1i", "5o - - -", From, 0, -5, 0, "5o", "1i - - -", 5},
		{"a merge that fits", "", "3o 4o - -", Swap, 0, 0, 1, "", "- 7o - -"},
		{"a merge with a rest", "", "7o 8o - -", Swap, 0, 0, 1, "", "5o 10o - -"},
		{"a full stack swaps", "", "10o 4o - -", Swap, 0, 0, 1, "", "4o 10o - -"},
		{"a slot with itself", "", "3o 4o - -", Swap, 1, 0, 1, "", "3o 4o - -"},
		{"a swap with no slot", "", "3o 4o - -", Swap, 0, 0, -1, "", "3o 4o - -"},
	};
	StorageYard yard({});
	auto &guest = yard.Join("Ada");
	const PeerScope scope(yard.Host().App());
	int noticed = 0;
	guest.Manager().onNotifyRewardItem.Add(nullptr, [&](std::int32_t, std::int16_t amount) { noticed += amount; });
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		// Each row gets a new crate, so nothing left in an earlier one can affect it.
		StorageEntity &chest = yard.Build("Crate");
		StorageYard::Parse(c.bag, yard.OnHost(guest).NonEquipItems());
		// A reference to the live list, so the check after the request sees the new contents. The
		// id and data id below are copies from before the move.
		const ItemList &bag = yard.OnHost(guest).NonEquipItems();
		const std::string hotkeyItem = bag.IsEmpty() ? "" : bag[0]->id;
		const std::int32_t hotkeyDataId = bag.IsEmpty() ? 0 : bag[0]->dataId;
		auto &hotkeys = yard.OnHost(guest).Hotkeys();
		hotkeys.Clear();
		// Ties a hotkey to the first stack in the bag, to find out below whether it still works
		// once that stack has moved.
		hotkeys.Add(std::make_shared<CharacterHotkey>(
			CharacterHotkey{"1", HotkeyType::Item, MakeItemHotkey(yard.OnHost(guest), hotkeyItem)}));
		StorageYard::Parse(c.chest, yard.ItemsOf(chest));
		// The host has to give such items new ids, or the last check of this loop fails on the
		// guest's side.
		for (const auto &item : yard.ItemsOf(chest))
			item->id.clear(); // as loaded from a file
		noticed = 0;
		yard.Open(guest, chest);
		yard.Ask(guest,
				 [&](PlayerStorage &storage)
				 {
					 if (c.request == To)
						 storage.RequestMoveItemToStorage(c.a, c.amount, c.b);
					 else if (c.request == From)
						 storage.RequestMoveItemFromStorage(c.a, c.amount, c.b);
					 else
						 storage.RequestSwapOrMergeStorageItem(c.a, c.b);
				 });

		// Compares what the guest sees rather than the host's lists, so a change that was made but
		// not sent fails too. The bag closes its gaps, while the crate keeps its 4 slots.
		EXPECT_EQ(StorageYard::Print(guest.Player()->NonEquipItems()), c.bagAfter);
		EXPECT_EQ(StorageYard::Print(guest.Player()->StorageItems()), c.chestAfter);
		EXPECT_EQ(noticed, c.noticed);
		// Compares the kind of item and not its id. In "one of two stacks" the 9o that the hotkey
		// was made for go into the chest, and it must then find the 8o that are left.
		const auto isOfHotkey = [&](const auto &item) { return item->dataId == hotkeyDataId; };
		if (std::ranges::any_of(bag, isOfHotkey))
			EXPECT_TRUE(isOfHotkey(LocateHotkeyItem(yard.OnHost(guest), hotkeys[0]->relateId).item));
		for (const ItemList *list : {&guest.Player()->NonEquipItems(), &guest.Player()->StorageItems()})
			for (const auto &item : *list)
				EXPECT_TRUE(IsEmptySlot(item) || !item->id.empty());
	}
}

TEST(Storage, GivesNothingWithoutTheRight)
{
	// Each row breaks one condition for using a chest, either before it is opened or between
	// opening and taking. Ada then asks twice for the same 5 ore, and may end up with 5 at most.
	StorageYard yard({});
	auto &host = yard.Host(), &guest = yard.Join("Ada");
	const PeerScope scope(host.App());
	BasePlayerCharacterEntity &ada = yard.OnHost(guest);
	std::vector<GameMessage> messages;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage message) { messages.push_back(message); });

	// "locked" makes Ada the owner first, so that the lock alone is what keeps her out. "trading"
	// ends the trade before the taking, so that it is the opening which has to fail. "dead" has to
	// stay the last row, since the loop doesn't restore her health.
	const struct
	{
		const char *what, *building;
		std::function<void(StorageEntity &)> beforeOpening, afterOpening;
		int taken;
		bool isTold = false;
	} cases[] = {
		{"twice in one frame", "Heap", {}, {}, 5},
		{"another's chest", "Safe", {}, {}, 0, true},
		{"far away",
		 "Heap",
		 [](StorageEntity &chest) {
			 // Moved before the request to open, so the opening itself has to be refused.
			 chest.SetPosition({0.0f, 0.0f, 30.0f});
		 },
		 {},
		 0},
		{"open, from afar",
		 "Heap",
		 {},
		 [](StorageEntity &chest) {
			 // Moved after the chest was opened within reach, so the distance has to be checked
			 // again for every item taken.
			 chest.SetPosition({0.0f, 0.0f, 30.0f});
		 },
		 0},
		{"locked", "Safe", [&](StorageEntity &chest) { chest.SetCreatorId(ada.Id()), chest.SetIsLocked(true); }, {}, 0},
		{"just destroyed", "Heap", [](StorageEntity &chest) { chest.Destroy(); }, {}, 0},
		{"destroyed while open", "Heap", {}, [](StorageEntity &chest) { chest.Destroy(); }, 0},
		{"closed", "Heap", {}, [&](StorageEntity &) { ada.Storage().NetFuncCloseStorage(); }, 0},
		{"trading", "Heap", [&](StorageEntity &) { yard.StartTrade(host, guest); },
		 [&](StorageEntity &) { ada.Dealing().NetFuncCancelDealing(); }, 0},
		{"dead", "Heap", {}, [&](StorageEntity &) { ada.SetCurrentHp(0); }, 0},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		StorageEntity &chest = yard.Build(c.building);
		StorageYard::Parse("5o", yard.ItemsOf(chest));
		ada.NonEquipItems().Clear();
		// A chest from an earlier row may still be open and still hold its 5 ore, which the
		// requests below would then take.
		ada.Storage().CloseStorage();
		messages.clear();
		if (c.beforeOpening)
			c.beforeOpening(chest);
		yard.Open(guest, chest);
		if (c.afterOpening)
			c.afterOpening(chest);
		yard.Ask(guest,
				 [](PlayerStorage &storage)
				 {
					 storage.RequestMoveItemFromStorage(0, 5, -1);
					 storage.RequestMoveItemFromStorage(0, 5, -1);
				 });
		// Counted on the host. If both requests were served from the same stack, this would be 10.
		EXPECT_EQ(CountNonEquipItems(ada, StorageYard::IdOf('o')), c.taken);
		EXPECT_EQ(std::ranges::count(messages, GameMessage::CannotAccessStorage), c.isTold ? 1 : 0);
		// Asks with contains, because ItemsOf would create the very list that must be gone.
		if (chest.IsDead())
			EXPECT_FALSE(yard.Storages().storageItems.contains(StorageService::IdOf(chest)));
	}
}

TEST(Storage, WhatIsOfferedInATradeAndStoredExistsOnce)
{
	StorageYard yard({});
	auto &host = yard.Host(), &guest = yard.Join("Ada");
	const PeerScope scope(host.App());
	BasePlayerCharacterEntity &ada = yard.OnHost(guest);
	// Offers the same 5 ore and 100 gold to a trade and to the storage. The chest is opened first,
	// because opening one during a trade is refused. Either side may win; were both served, the
	// count would show 10 ore instead of 5.
	StorageYard::Parse("5o", ada.NonEquipItems());
	const StorageYard::Totals totals = yard.Count();
	// Opened before the trade begins, because opening a chest during one is refused.
	yard.Open(guest, yard.Build("Heap"));
	yard.StartTrade(host, guest);
	ada.Dealing().NetFuncSetDealingItem(0, 5);
	ada.Dealing().NetFuncSetDealingGold(100);
	for (BasePlayerCharacterEntity *trader : {&ada, host.Player()})
		trader->Dealing().NetFuncLockDealing();
	// Called after both have locked and before they confirm, when the offer is fixed but hasn't
	// changed hands yet.
	ada.Storage().NetFuncMoveItemToStorage(0, 5, -1);
	ada.Storage().NetFuncDepositGold(100);
	for (BasePlayerCharacterEntity *trader : {&ada, host.Player()})
		trader->Dealing().NetFuncConfirmDealing();
	EXPECT_EQ(yard.Count(), totals);
	EXPECT_GE(ada.Gold(), 0);
}

TEST(Storage, GuildMembersTakeFromTheirStorageUntilTheyLeave)
{
	StorageYard yard({});
	auto &host = yard.Host(), &guest = yard.Join("Ada");
	const PeerScope scope(host.App());
	BasePlayerCharacterEntity &leader = *host.Player(), &ada = yard.OnHost(guest);
	// Collects which storages the guest is shown, in order. Refused openings and repeated ones
	// must not appear in it.
	std::vector<StorageType> shown;
	guest.Player()->onShowStorage.Add(nullptr,
									  [&](StorageType type, ObjectId, short, short) { shown.push_back(type); });

	// The guild storage is refused here, so the list starts with the personal one.
	ada.Storage().OpenStorage(StorageType::Guild, nullptr); // not a member yet
	ada.Storage().OpenStorage(StorageType::Player, nullptr);
	host.Manager().Guilds().CreateGuild(leader, "Anglers", 7);
	host.Manager().Guilds().AddGuildMember(leader, ada);
	// From an earlier version, which still took things in.
	StorageYard::Parse("5o 1i", yard.Storages().storageItems[{StorageType::Guild, std::to_string(leader.GuildId())}]);
	// Ada opens the guild storage twice, yet the list checked at the end has it once.
	for (BasePlayerCharacterEntity *member : {&leader, &ada, &ada})
		member->Storage().OpenStorage(StorageType::Guild, nullptr);
	StorageYard::Parse("5l", leader.NonEquipItems());
	int refusals = 0;
	host.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage message)
												  { refusals += message == GameMessage::TreasuryNotSaved; });
	// Three ways to get wood into the guild storage: adding to it, putting a stack onto another
	// item, and taking an ingot onto the bag slot that holds the wood. The last is a request to
	// take, but its swap would store the 5l.
	yard.Ask(host, [](PlayerStorage &storage) { storage.RequestMoveItemToStorage(0, 2, -1); });
	yard.Ask(host, [](PlayerStorage &storage) { storage.RequestMoveItemToStorage(0, 5, 1); });
	yard.Ask(host, [](PlayerStorage &storage) { storage.RequestMoveItemFromStorage(1, 1, 0); });
	EXPECT_EQ(refusals, 3) << "also if it would swap";
	yard.Ask(host, [](PlayerStorage &storage) { storage.RequestMoveItemFromStorage(0, 3, -1); });
	EXPECT_EQ(StorageYard::Print(leader.NonEquipItems()), "5l 3o");
	// Ada has the same storage open and sees what the leader took: 5 - 3 = 2 ore are left. Just
	// the beginning is compared, so the number of empty slots behind it doesn't matter.
	EXPECT_THAT(StorageYard::Print(guest.Player()->StorageItems()), testing::StartsWith("2o 1i -"));

	// Leaving has to close the storage at once. The leader then takes one more ore, and this
	// change must not reach Ada any more, so her list stays empty.
	host.Manager().Guilds().LeaveGuild(ada);
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestMoveItemFromStorage(0, 2, -1); });
	yard.Ask(host, [](PlayerStorage &storage) { storage.RequestMoveItemFromStorage(0, 1, -1); });
	EXPECT_TRUE(ada.NonEquipItems().IsEmpty());
	EXPECT_TRUE(guest.Player()->StorageItems().IsEmpty());
	EXPECT_THAT(shown, ElementsAre(StorageType::Player, StorageType::Guild, StorageType::None));
}

TEST(Storage, BanksRefuseWhatIsMissingOrWouldOverflow)
{
	// A positive moved goes from the purse to the bank, a negative one back. Refusals over too
	// little gold have a message, while amounts that make no sense or would overflow are refused
	// silently. The lowest amount is a case of its own because a 32-bit number can't hold its
	// negative.
	const struct
	{
		const char *what;
		bool isDeposit;
		std::int32_t carried, banked, amount, moved;
		GameMessage message = GameMessage::None;
	} cases[] = {
		{"all that is carried", true, 30, 5, 30, 30},
		{"one more", true, 30, 5, 31, 0, GameMessage::NotEnoughGoldToDeposit},
		{"all that is banked", false, 30, 5, 5, -5},
		{"one more out", false, 30, 5, 6, 0, GameMessage::NotEnoughGoldToWithdraw},
		{"negative", true, 30, 5, -5, 0},
		{"the lowest amount", false, 30, 5, -maxGold - 1, 0},
		{"a full bank", true, 30, maxGold - 29, 30, 0},
		{"a full purse", false, maxGold - 4, 5, 5, 0},
	};
	StorageYard yard({});
	auto &guest = yard.Join("Ada");
	const PeerScope scope(yard.Host().App());
	BasePlayerCharacterEntity &ada = yard.OnHost(guest);
	GameMessage message = GameMessage::None;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage received) { message = received; });
	// Without a guild, the reason is the missing membership. Once she has founded one, the same
	// request is refused for another reason.
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestDepositGuildGold(1); });
	EXPECT_EQ(message, GameMessage::NotJoinedGuild);

	yard.Host().Manager().Guilds().CreateGuild(ada, "Anglers", 7);
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestDepositGuildGold(1); });
	EXPECT_EQ(message, GameMessage::TreasuryNotSaved);

	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		ada.SetGold(c.carried);
		ada.SetUserGold(c.banked);
		// Reset for each row, or the message of the row before would pass for an answer to this
		// one.
		message = GameMessage::None;
		// Both requests have the same signature, so a member pointer lets the two directions share
		// the checks.
		const auto request = c.isDeposit ? &PlayerStorage::RequestDepositGold : &PlayerStorage::RequestWithdrawGold;
		yard.Ask(guest, [&](PlayerStorage &storage) { (storage.*request)(c.amount); });
		EXPECT_EQ(guest.Player()->Gold(), c.carried - c.moved);
		EXPECT_EQ(guest.Player()->UserGold(), c.banked + c.moved);
		EXPECT_EQ(message, c.message);
	}
}

TEST(Storage, BothDevicesSaveWhatAGuestMovesOrBuildsAtOnce)
{
	StorageYard yard({});
	auto &guest = yard.Join("Ada");
	// Puts automatic saving out of reach, so that what is found on the disks was saved because of
	// the exchange itself.
	for (const auto &peer : yard.session.Peers())
		peer->Manager().autoSaveDuration = 1e9f;
	const PeerScope scope(yard.Host().App());
	StorageEntity &crate = yard.Build("Crate");
	StorageYard::Parse("9o", yard.OnHost(guest).NonEquipItems());
	yard.Open(guest, crate);
	// Reads the files and not the running game: first the number of stacks in the host's storage
	// save, then the number of items in the guest's character save. An item in both, or in
	// neither, would show in the pair.
	const auto countSaved = [&]
	{
		StorageSaveData stored;
		stored.LoadPersistentData(yard.Host().Player()->Id());
		const auto guests = guest.Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters(); });
		return std::pair(std::ranges::count_if(stored.storageItems, [](const StorageCharacterItem &item)
											   { return NotEmptySlot(item.characterItem); }),
						 guests.empty() ? 0 : guests.front().nonEquipItems.size());
	};
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestMoveItemToStorage(0, 9, -1); });
	EXPECT_THAT(countSaved(), testing::Pair(1, 0));
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestMoveItemFromStorage(0, 9, -1); });
	EXPECT_THAT(countSaved(), testing::Pair(0, 1));

	// Set on the host, so the session has to run once for the guest to have the kit at index 0
	// before asking to build with it.
	StorageYard::Parse("1w", yard.OnHost(guest).NonEquipItems());
	yard.session.Run(0.1f);
	guest.Do([&] { guest.Player()->Building().RequestBuild(0, {20.0f, 0.0f, 20.0f}, IdentityRotation, {}); });
	yard.session.Run(0.15f, 0.05f);
	WorldSaveData world;
	world.LoadPersistentData(yard.Host().Player()->Id(), "Field");
	// The crate and the new wall. The kit must also be gone from the guest's save, or a restart
	// would give it back.
	EXPECT_EQ(world.buildings.size(), 2u);
	EXPECT_THAT(countSaved(), testing::Pair(0, 0));

	StorageYard::Parse("9o", yard.Host().Player()->NonEquipItems());
	yard.Host().Player()->Equipment().NetFuncDropItem(0, 9);
	// Takes the first drop in the scene, so there must be exactly one lying around for the result
	// to be clear. The run afterwards gives both devices time to save.
	const auto pickUp = [&](BasePlayerCharacterEntity &player)
	{
		player.Equipment().NetFuncPickupItem(yard.Host()->scenes.First<ItemDropEntity>()->GetObjectId());
		yard.session.Run(0.15f, 0.05f);
	};
	yard.Host()->scenes.First<ItemDropEntity>()->looters.clear();
	pickUp(yard.OnHost(guest));
	EXPECT_THAT(countSaved(), testing::Pair(0, 1));
	guest.Do([&] { guest.Player()->Equipment().RequestDropItem(0, 9); });
	yard.session.Run(0.15f, 0.05f);
	EXPECT_THAT(countSaved(), testing::Pair(0, 0));
	yard.Host()->scenes.First<ItemDropEntity>()->looters.clear();
	pickUp(*yard.Host().Player());
	// The stack went from the host to the guest and back over two drops, and the host's own save
	// has to hold all 9 again.
	auto hosts = GameInstance::Singleton()->SaveSystem()->LoadCharacters();
	EXPECT_EQ(CountNonEquipItems(hosts.at(0), StorageYard::IdOf('o')), 9);

	// A destroyed crate drops what it held, so its 9 ore have to leave the storage save and reach
	// the save of whoever picks them up.
	StorageYard::Parse("9o", yard.ItemsOf(crate));
	crate.Destroy();
	EXPECT_FALSE(SaveFiles::IsValidId(yard.Host()->scenes.First<ItemDropEntity>()->droppedBy))
		<< "whoever brings that id could drop things until these are gone";
	pickUp(yard.OnHost(guest));
	EXPECT_THAT(countSaved(), testing::Pair(0, 1));

	auto &crop = yard.Host().Make<HarvestableEntity>("WheatCrop");
	crop.ownerBuildingID = "Field";
	yard.Host().Manager().Spawn(crop.Self());
	// One wood in addition to the 9 ore from the crate makes two stacks in the guest's save.
	crop.SetLootBag({CharacterItem::Create(StorageYard::IdOf('l'), 1, 1)});
	yard.OnHost(guest).Loot().NetFuncPickupAllLootBagItems(crop.GetObjectId().value);
	yard.session.Run(0.15f, 0.05f);
	EXPECT_THAT(countSaved(), testing::Pair(0, 2));
}

TEST(Storage, AWorldWithoutAHostsCharacterIsSavedToo)
{
	StorageYard yard({});
	auto &host = yard.Host();
	// Stops the current game and starts the same map as a dedicated server, which has no character
	// of its own whose id could name the saves.
	const auto restart = [&]
	{
		const PeerScope scope(host.App());
		host.Manager().StopHost();
		host.Manager().StartDedicatedServer(*GameInstance::MapInfos().Find("Field"));
	};
	restart();
	auto &guest = yard.Add("Ada");
	// The bag is filled before entering, so the guest brings these items along from home.
	guest.Do([&] { StorageYard::Parse("1w 5o", guest.Character().nonEquipItems); });
	yard.session.Enter(guest);
	guest.Do([&] { guest.Player()->Building().RequestBuild(0, {20.0f, 0.0f, 20.0f}, IdentityRotation, {}); });
	host.Do([&] { yard.OnHost(guest).Storage().OpenStorage(StorageType::Player, nullptr); });
	// Index 0 is the ore because the wall kit before it has been used up. Had the wall not been
	// built, this would ask for 5 of a single kit and store nothing.
	yard.Ask(guest, [](PlayerStorage &storage) { storage.RequestMoveItemToStorage(0, 5, -1); });
	// The second start has to load the wall and the guest's personal storage from what the first
	// server saved.
	restart();
	ASSERT_TRUE(yard.session.RunUntil([&] { return guest.IsAtHome(); }));
	yard.session.Run(2.0f, 0.1f);
	EXPECT_EQ(host.Manager().Buildings().GetBuildingEntities().size(), 1u);
	EXPECT_EQ(yard.Storages().storageItems.size(), 1u);
}

TEST(Storage, FriendsPlayTogetherOnlyWhileEachOfThemCanSave)
{
	std::map<std::string, bool> isFull; // by player; outlives them, since they try once more as they quit
	StorageYard yard({});
	auto &host = yard.Host();
	// A pointer, because the third row removes this peer and continues with a new one.
	TestSession::Peer *guest = &yard.Join("Ada");
	const PeerScope scope(host.App());
	// Kept as an id, and looked up again in each round, rather than as a reference to the entity.
	const std::string heap = yard.Build("Heap").Id();
	StorageYard::Parse("9o", yard.OnHost(*guest).NonEquipItems());
	const std::string hostCannotSave = LanguageManager::GetText("UI_ERROR_HOST_CANNOT_SAVE");
	// The text is what the guest must read in the dialog. It has to tell whose disk is full: the
	// host's or Ada's own.
	const struct
	{
		const char *whoseDisk;
		bool endsGame; // of the guest, before there is room
		std::string text;
	} cases[] = {
		{"Host", false, hostCannotSave},
		{"Ada", false, "Ada can"},
		{"Ada", true, "Ada can"},
	};
	int stored = 0;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(stored);
		yard.Open(*guest, dynamic_cast<StorageEntity &>(*host.Manager().Buildings().TryGetBuildingEntity(heap)));
		yard.session.Run(3.0f, 0.05f);
		// The assignment returns the map's element, so this reference stays tied to it. The writer
		// below reads it whenever it is called, which makes the disk fail until the flag is
		// cleared.
		bool &isDiskFull = isFull[c.whoseDisk] = true;
		(host.Character().characterName == c.whoseDisk ? host : *guest)
			.Do(
				[&]
				{
					SaveFiles::Current().Write("_storage_rest.sav",
											   [&isDiskFull](SaveWriter &) -> std::string_view
											   { return isDiskFull ? throw std::runtime_error("full") : "saved"; });
				});
		// Called on the host's copy, so the ore is moved at once and without waiting for a request
		// to arrive.
		yard.OnHost(*guest).Storage().NetFuncMoveItemToStorage(0, 1, -1); // before the first write has failed
		++stored;
		// First the guest is sent home from the running game. Then they try to join again while
		// the disk is still full, and must be sent home with the same reason.
		for (const bool comesBack : {false, true})
		{
			SCOPED_TRACE(comesBack);
			if (comesBack)
				guest->Start(GameStartType::Client);
			ASSERT_TRUE(yard.session.RunUntil([&] { return guest->IsAtHome() && !guest->dialogs.empty(); }));
			// Taking the dialogs out leaves the list empty, so the second pass waits for a new
			// one.
			EXPECT_THAT(std::exchange(guest->dialogs, {}), ElementsAre(testing::HasSubstr(c.text)));
			guest->Character() =
				guest->Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters().at(0); });
		}
		EXPECT_TRUE(host.Player());

		// Stands for closing the game and starting it again: the files move to a new peer, while
		// everything in memory is lost. They must be read before Remove, as the folder belongs to
		// the peer.
		if (c.endsGame)
		{
			std::vector<FileStore::File> files;
			for (const std::string &name : (*guest)->Get<DataFolder>().List())
				files.emplace_back(name, *(*guest)->Get<DataFolder>().Read(name));
			yard.session.Remove(*guest);
			guest = &yard.Add("Ada");
			ASSERT_TRUE((*guest)->Get<DataFolder>().WriteAtomically(files));
			guest->Character() =
				guest->Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters().at(0); });
		}
		// With room again, everyone gets time to write what was held back before the guest
		// returns.
		isDiskFull = false;
		yard.session.Run(3.0f, 0.05f);
		yard.session.Enter(*guest);
		yard.session.Run(0.3f, 0.05f);
		// Each round stores one ore, so the bag holds 8, 7 and then 6. The total of 9 shows that
		// the failed writes neither lost nor doubled one.
		EXPECT_EQ(CountNonEquipItems(yard.OnHost(*guest), StorageYard::IdOf('o')), 9 - stored);
		EXPECT_EQ(yard.Count().ore, 9);
	}
}

TEST(Storage, WhatAGuestAsksForAsTheyLeaveHappensOnBothDevices)
{
	// Set once the host runs. The wrapper captures the pointer by reference, since transports are
	// made before it has a value.
	TestSession::Peer *host = nullptr;
	StorageYard yard({.wrap = [&](std::unique_ptr<Transport> inner)
					  {
						  auto transport = std::make_unique<RecordingTransport>(std::move(inner), [](auto...) {});
						  // A guest who quits waits for the host within a single frame, during
						  // which the session can't run the others. So each flush lets the host
						  // have a frame, but just while the transport factory is taken away,
						  // which this test does around onQuit.
						  transport->onFlush = [&]
						  {
							  if (!LanRpgNetworkManager::Singleton()->transportFactory)
								  host->Frame();
						  };
						  return transport;
					  }});
	host = &yard.Host();
	auto &guest = yard.Join("Ada");
	const PeerScope scope(host->App());
	const std::string heap = yard.Build("Heap").Id();
	StorageYard::Parse("9o", yard.OnHost(guest).NonEquipItems());
	int stored = 0;
	for (const bool endsGame : {false, true})
	{
		SCOPED_TRACE(endsGame);
		yard.Open(guest, dynamic_cast<StorageEntity &>(*host->Manager().Buildings().TryGetBuildingEntity(heap)));
		yard.session.Run(3.0f, 0.05f);
		// With a delay, the request is still on its way when the guest leaves.
		yard.session.Link().delay = endsGame ? 0.0 : 0.07;
		// The guest leaves right after asking, without waiting for the result. The 4 ore must
		// still be in the chest and gone from the bag on both devices.
		guest.Do([&] { guest.Player()->Storage().RequestMoveItemToStorage(0, 4, -1); });
		stored += 4;
		if (endsGame) // which waits for the host within this frame
		{
			const auto makeTransport = std::exchange(guest.Manager().transportFactory, nullptr);
			guest.Do([&] { guest->onQuit(); });
			guest.Manager().transportFactory = makeTransport;
		}
		else
			guest.Do([&] { guest.Manager().Leave(); });
		ASSERT_TRUE(yard.session.RunUntil([&] { return guest.IsAtHome(); }));
		// The character is loaded from the files before each start, so anything that wasn't saved
		// as they left would be missing here. The bag then holds 9 - 4 = 5 ore, and 1 after the
		// second pass.
		for (const GameStartType next :
			 {GameStartType::SinglePlayer, GameStartType::Client}) // so that their save counts
		{
			guest.Character() =
				guest.Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters().at(0); });
			yard.session.Enter(guest, next);
		}
		EXPECT_EQ(CountNonEquipItems(yard.OnHost(guest), StorageYard::IdOf('o')), 9 - stored);
		EXPECT_EQ(yard.Count().ore, 9);
	}
}

TEST(Storage, NoCrashSeparatesTheHalvesOfAnExchange)
{
	using Files = std::vector<FileStore::File>;
	// The flag is shared with the player's transports, so setting it cuts them all off at the same
	// moment.
	std::map<std::string, std::shared_ptr<bool>> isKilled; // by player
	std::map<std::string, Files> disks;
	StorageYard yard({.wrap = [&](std::unique_ptr<Transport> inner)
					  {
						  auto &flag = isKilled[LanRpgNetworkManager::Singleton()->selectedCharacter->characterName];
						  // A player who was killed and comes back gets a fresh flag. Otherwise
						  // the flag is kept, so that both transports of a host depend on the same
						  // one.
						  if (!flag || *flag) // a host has two transports
							  flag = std::make_shared<bool>(false);
						  return MakeMortalTransport(std::move(inner), flag, 1.0,
													 [&clock = Application::Current().clock]
													 { return clock.UnscaledTime(); });
					  }});
	yard.session.Link().delay = 0.03;
	// Copies the files of the peers that are still in the session. Those of a removed peer stay as
	// last copied, which is the state its device is left with after the crash.
	const auto saveDisks = [&]
	{
		for (const auto &peer : yard.session.Peers())
		{
			Files &files = disks[peer->Character().characterName];
			files.clear();
			auto &folder = (*peer)->Get<DataFolder>();
			for (const std::string &name : folder.List())
				files.emplace_back(name, *folder.Read(name));
		}
	};
	const auto kill = [&](TestSession::Peer &peer)
	{
		*isKilled[peer.Character().characterName] = true;
		// Keeps the removal below from saving, which a crashed game couldn't do either.
		peer.Manager().DisableSaving();
		yard.session.Remove(peer);
	};
	// Returns nothing because ASSERT_TRUE needs a void function. The new peer knows only the
	// copied files, as a device does after a crash.
	const auto start = [&](const std::string &name, GameStartType type)
	{
		TestSession::Peer &peer = yard.Add(name);
		ASSERT_TRUE(peer->Get<DataFolder>().WriteAtomically(disks[name]));
		peer.Character() = peer.Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters().at(0); });
		yard.session.Enter(peer, type);
	};

	yard.Join("Ada");
	{
		const PeerScope scope(yard.Host().App());
		yard.Build("Heap");
		StorageYard::Parse("9o 5i 7l", yard.Host().Player()->NonEquipItems());
		StorageYard::Parse("8o 3i 6l", yard.OnHost(*yard.session.Peers().back()).NonEquipItems());
	}
	yard.session.Run(3.0f, 0.05f);
	// The bags make 9 + 10 + 8 + 6 = 33 ore and 7 + 6 = 13 wood, and these must come out after
	// every crash.
	const StorageYard::Totals totals = yard.Count();

	Random random(11);
	for (int round = 0; round < RunLength(25, 1000) && !HasFailure(); ++round)
	{
		auto &host = yard.Host(), &guest = *yard.session.Peers().back();
		// Looked up in each round, since a restarted host has created the heap anew.
		const auto heap = host.Manager().Buildings().GetBuildingEntities().at(0)->GetObjectId();
		yard.Ask(guest, [&](PlayerStorage &storage) { storage.RequestOpenStorage(heap, ""); });
		saveDisks();
		for (int left = random.Range(1, 12); left > 0; --left)
		{
			// Copied before each frame, so that the copy is one frame behind if the kill comes
			// without another one.
			saveDisks();
			const PeerScope scope(host.App());
			BasePlayerCharacterEntity &ada = yard.OnHost(guest), &bo = *host.Player();
			if (random.Value() < 0.2f)
			{
				// A gift goes from Ada to the host, otherwise the other way round. The other
				// player picks up every drop in the scene at once, since Count doesn't see items
				// on the ground.
				const bool isGift = random.Value() < 0.5f;
				(isGift ? ada : bo).Equipment().NetFuncDropItem(static_cast<short>(random.Range(0, 3)), 1);
				for (ItemDropEntity *drop : host->scenes.All<ItemDropEntity>())
				{
					drop->looters.clear();
					(isGift ? bo : ada).Equipment().NetFuncPickupItem(drop->GetObjectId());
				}
			}
			else if (random.Value() < (left == 1 ? 0.5f : 0.1f))
			{
				yard.StartTrade(host, guest);
				ada.Dealing().NetFuncSetDealingItem(static_cast<short>(random.Range(0, 3)), 2);
				bo.Dealing().NetFuncSetDealingItem(static_cast<short>(random.Range(0, 3)), 1);
				bo.Dealing().NetFuncSetDealingGold(random.Range(0, 9));
				for (BasePlayerCharacterEntity *trader : {&ada, &bo})
					trader->Dealing().NetFuncLockDealing();
				for (BasePlayerCharacterEntity *trader : {&ada, &bo})
					trader->Dealing().NetFuncConfirmDealing();
			}
			else if (random.Value() < 0.5f)
				yard.ActAtRandom(guest, random, {heap});
			yard.session.Run(1.0f / 60.0f);
		}
		// no
		if (random.Value() < 0.5f)
			saveDisks(); // else the last frame was still being written

		const bool diesHost = random.Value() < 0.5f;
		if (diesHost)
		{
			// The guest lives on for a while and may still save, so their files are copied again
			// once they are home. The host's copy stays as it was at the crash, and the two must
			// agree after the restart.
			kill(host);
			yard.session.Run(0.1f);
			if (random.Value() < 0.5f) // else the guest waits for the timeout
				guest.Do([&] { guest.Manager().Leave(); });
			ASSERT_TRUE(yard.session.RunUntil([&] { return guest.IsAtHome(); }));
			saveDisks();
		}
		// The guest is killed in either case. If the host survived, it goes on with its state in
		// memory and has to settle with a guest who returns from older files.
		kill(guest);
		if (diesHost)
			start("Host", GameStartType::Host);
		start("Ada", GameStartType::Client);
		yard.session.Run(0.3f, 0.05f);
		EXPECT_EQ(yard.Count(), totals) << (diesHost ? "host" : "guest") << " killed, round " << round;
	}
}

TEST(Storage, AMoveSendsOnlyTheSlotsThatChanged)
{
	StorageYard yard({});
	auto &guest = yard.Join("Ada");
	const PeerScope scope(yard.Host().App());
	BasePlayerCharacterEntity &ada = yard.OnHost(guest);
	std::string stacks;
	// 200 stacks, ore at the even slots and ingots at the odd ones, so the parity of two slots
	// decides between a merge and a swap.
	for (int i = 0; i < 100; ++i)
		stacks += "3o 3i ";
	StorageYard::Parse(stacks, ada.NonEquipItems());
	// Lets earlier traffic settle first, so the difference in received bytes comes from the change
	// and the short run after it.
	const auto bytesOf = [&](const auto &change)
	{
		yard.session.Run(0.2f, 0.05f);
		const std::uint64_t before = guest.Manager().Client()->ReceivedBytes();
		change();
		yard.session.Run(0.02f, 0.01f);
		return guest.Manager().Client()->ReceivedBytes() - before;
	};
	// The measure for the rest: swapping two slots of a bag. The lower bound makes sure that
	// something was sent, since a measure near zero would say nothing.
	const std::uint64_t inBag = bytesOf([&] { ada.Items().NetFuncSwapOrMergeItem(0, 199); });
	ASSERT_GT(inBag, 40u);

	for (const char *name : {"Vault", "Heap"}) // without a slot limit, a merge shifts all later slots
	{
		StorageEntity &chest = yard.Build(name);
		StorageYard::Parse(stacks, yard.ItemsOf(chest));
		yard.Open(guest, chest);
		// 0 and 199 hold different items and swap; the other two pairs are both ore and merge. In
		// the Heap, merging 4 into 100 removes slot 4 and shifts all behind it, yet may cost no
		// more than three times the swap in the bag.
		for (const auto &move : {std::pair<short, short>{0, 199}, {198, 2}, {4, 100}})
		{
			const std::uint64_t inChest =
				bytesOf([&] { ada.Storage().NetFuncSwapOrMergeStorageItem(move.first, move.second); });
			EXPECT_LE(inChest, 3 * inBag) << name;
			// Few bytes alone prove little, so the guest must also end up with the host's exact
			// list.
			EXPECT_EQ(StorageYard::Print(guest.Player()->StorageItems()), StorageYard::Print(yard.ItemsOf(chest)));
			RecordProperty(name + std::to_string(move.first), std::to_string(inChest) + "/" + std::to_string(inBag));
		}
	}
}

TEST(CashShop, SellsOnlyWhatCanBePaidAndCarried)
{
	using Error = CashShop::BuyError;
	// 15 ore need two stacks, so with 12 slots a bag with 10 used has room and one with 11 has
	// not. A purse of maxGold - 49 can't take 50 more. The pack in the last row exists as an item
	// but isn't in the shop's list, so money alone doesn't buy it.
	const struct
	{
		const char *what, *bundle;
		std::int32_t cash, gold;
		int usedSlots;
		Error error;
		std::int32_t cashAfter, goldAfter, ore;
	} cases[] = {
		{"just enough", "OreBundle", 10, 0, 10, Error::None, 0, 1, 15},
		{"too little", "OreBundle", 9, 0, 0, Error::NotEnoughCash, 9, 0, 0},
		{"one slot short", "OreBundle", 10, 0, 11, Error::CannotCarryAllRewards, 10, 0, 0},
		{"gold only", "GoldBundle", 7, 0, 12, Error::None, 2, 50, 0},
		{"a full purse", "GoldBundle", 7, maxGold - 49, 0, Error::CannotCarryAllRewards, 7, maxGold - 49, 0},
		{"not on offer", "TravellersPack", 99, 0, 0, Error::ItemNotFound, 99, 0, 0},
	};
	StorageYard yard({.isLimitSlot = true});
	auto &guest = yard.Join("Ada");
	const PeerScope scope(yard.Host().App());
	BasePlayerCharacterEntity &ada = yard.OnHost(guest);
	// The limit is 12 plus whatever the character's class adds. These extra slots are filled
	// below, so that the rows can count as if there were 12.
	const int spareSlots = ada.NonEquipItems().Count() - 12; // from the class
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		ada.SetUserCash(c.cash);
		ada.SetGold(c.gold);
		ada.NonEquipItems().Clear();
		// One large amount that is split into full stacks of 10 a, each taking up a slot.
		IncreaseItems(
			ada, CharacterItem::Create(StorageYard::IdOf('a'), 1, static_cast<short>(10 * (c.usedSlots + spareSlots))));
		// Stays empty until the callback has run, so a request without an answer stops the test
		// instead of reading nothing.
		std::optional<ResponseCashShopBuyMessage> response;
		guest.Manager().Shop().RequestCashShopBuy(guest->content.Find<CashShopItem>(c.bundle)->DataId(),
												  [&](AckResponseCode code, const ResponseCashShopBuyMessage &message)
												  {
													  EXPECT_EQ(code == AckResponseCode::Success,
																c.error == Error::None);
													  response = message;
												  });
		yard.session.Run(0.15f, 0.05f);
		ASSERT_TRUE(response);
		EXPECT_EQ(response->error, c.error);
		// A refused purchase doesn't report the balance: the field stays 0, although the player
		// still has their cash.
		EXPECT_EQ(response->cash, c.error == Error::None ? c.cashAfter : 0);
		EXPECT_EQ(guest.Player()->UserCash(), c.cashAfter);
		EXPECT_EQ(guest.Player()->Gold(), c.goldAfter);
		EXPECT_EQ(CountNonEquipItems(ada, StorageYard::IdOf('o')), c.ore);
	}
}

TEST(CashShop, WireFormat)
{
	// Pins down the exact bytes, since both ends of a connection have to agree on them.
	const auto bytesOf = [](const auto &message)
	{
		NetWriter writer;
		writer.Value(message);
		return std::vector<int>(writer.Bytes().begin(), writer.Bytes().end());
	};
	// The first byte is the error. If there is none, the numbers follow with four bytes each,
	// lowest first, and a list starts with its length: 7, then 1 entry, then 9.
	EXPECT_THAT(bytesOf(ResponseCashShopInfoMessage{{}, 7, {9}}), ElementsAre(0, 7, 0, 0, 0, 1, 0, 0, 0, 9, 0, 0, 0));
	// After an error nothing else is written, even though the message holds values.
	EXPECT_THAT(bytesOf(ResponseCashShopInfoMessage{CashShop::InfoError::UserNotFound, 7, {9}}), ElementsAre(2));
	EXPECT_THAT(bytesOf(ResponseCashShopBuyMessage{{}, 9, 7}), ElementsAre(0, 9, 0, 0, 0, 7, 0, 0, 0));
	EXPECT_THAT(bytesOf(ResponseCashShopBuyMessage{CashShop::BuyError::NotEnoughCash, 9, 7}), ElementsAre(4));
}

// The parameter chooses between bags with a slot limit and bags without one.
class StorageChaos : public testing::TestWithParam<bool>
{
};

// Three players act at random at the same chests, ovens and bench.
TEST_P(StorageChaos, ConservesItemsAndGold)
{
	// Requests from three players get mixed at the host. Whatever they ask for, the totals must
	// stay the same within a round.
	StorageYard yard({.isLimitSlot = GetParam()});
	const std::vector<StorageYard::Peer *> peers = {&yard.Host(), &yard.Join("Ada"), &yard.Join("Bo")};
	const PeerScope scope(yard.Host().App());
	std::vector<ObjectId> buildings;
	for (const char *name : {"Crate", "Heap", "Oven", "Oven", "Bench"})
		buildings.push_back(yard.Build<BuildingEntity>(name).GetObjectId());
	// Bo is left out of the guild, so the same random guild requests also come from someone
	// without the right.
	yard.Host().Manager().Guilds().CreateGuild(*yard.Host().Player(), "Smiths", 7);
	yard.Host().Manager().Guilds().AddGuildMember(*yard.Host().Player(), yard.OnHost(*peers[1]));

	Random random(4);
	int walls = 0;
	const int stepsPerRound = 500;
	for (int step = 0; step < RunLength(10'000, 100'000) && !HasFailure(); step += stepsPerRound)
	{
		// Fresh supplies in place of what has been used up.
		for (BuildingEntity *building : yard.Host().Manager().Buildings().GetBuildingEntities())
			if (building->DataId() == 907)
				building->Destroy(), ++walls;
		for (StorageYard::Peer *peer : peers)
		{
			BasePlayerCharacterEntity &player = yard.OnHost(*peer);
			StorageYard::Parse("9o 10o 4o 6l 10l 3i 2w", player.NonEquipItems());
			// Parse has dropped the empty slots, which a bag with a slot limit has to have.
			FillEmptySlots(player, true);
			player.SetGold(100);
			// Keeps hunger, thirst and wounds from ending a player's part in the long run.
			player.SetCurrentFood(100), player.SetCurrentWater(100), player.SetCurrentHp(player.MaxHp());
			if (random.Value() < 0.3f)
				player.Storage().OpenStorage(random.Value() < 0.5f ? StorageType::Guild : StorageType::Player, nullptr);
		}
		// Taken after the refill, since new supplies and removed walls change the totals between
		// rounds.
		const StorageYard::Totals totals = yard.Count();

		for (int i = 1; i <= stepsPerRound && !HasFailure(); ++i)
		{
			yard.ActAtRandom(*peers[random.Range(0, 3)], random, buildings);
			// Ten requests are sent before the session runs, so several of them compete for the
			// same slots.
			if (i % 10 == 0)
			{
				yard.session.Run(0.05f, 0.05f);
				EXPECT_EQ(yard.Count(), totals) << "step " << step + i;
			}
		}
		// Gives the guests time to receive the last changes before their lists are compared with
		// the host's.
		yard.session.Run(0.1f, 0.05f);
		for (StorageYard::Peer *peer : peers)
		{
			const auto &seen = peer->Player()->StorageItems();
			const StorageId &id = yard.OnHost(*peer).Storage().currentStorageId;
			// Someone without an open storage would have no list to look up, and at would throw.
			ASSERT_NE(id.storageType, StorageType::None);
			const ItemList &held = yard.Storages().storageItems.at(id);
			ASSERT_EQ(StorageYard::Print(seen), StorageYard::Print(held)) << "step " << step;
			for (int i = 0; i < held.Count(); ++i)
				EXPECT_TRUE(IsEmptySlot(held[i]) || seen[i]->id == held[i]->id);
		}
	}
	// Without a single wall, building would have been tested in name only.
	EXPECT_GT(walls, 0);
}

INSTANTIATE_TEST_SUITE_P(BothSlotModes, StorageChaos, testing::Bool());

TEST(Storage, SurvivesAKilledHost)
{
	// Real files, which both this process and the forked game use. They are the one thing that
	// remains after a kill.
	const TestFolder folder;
	StorageYard yard({.dataFolder = folder.Path()});
	// Begins a new peer from the saved character if there is one. On the very first start there is
	// none, and the character from Add is used.
	const auto start = [&]() -> StorageYard::Peer &
	{
		StorageYard::Peer &host = yard.Add("Host");
		const auto saved = host.Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters(); });
		if (!saved.empty())
			host.Character() = saved.front();
		return yard.session.Enter(host, GameStartType::SinglePlayer);
	};
	// Each start checks what the last one left, and hands out new supplies.
	StorageYard::Totals totals{0, 0, 100};
	int walls = 0;
	// Runs in the parent, between two kills. It stops the host properly, so that the next game
	// starts from known files.
	const auto checkAndRefill = [&]
	{
		StorageYard::Peer &host = start();
		host.Do(
			[&]
			{
				EXPECT_EQ(yard.Count(), totals);
				// Built once; later starts find the three buildings in the save.
				if (host.Manager().Buildings().GetBuildingEntities().empty())
					for (const char *name : {"Heap", "Oven", "Bench"})
						yard.Build<BuildingEntity>(name);
				for (BuildingEntity *building : host.Manager().Buildings().GetBuildingEntities())
					if (building->DataId() == 907)
						building->Destroy(), ++walls;
				BasePlayerCharacterEntity &player = *host.Player();
				StorageYard::Parse("9o 10o 6l 10l 9i 10w", player.NonEquipItems());
				player.SetCurrentFood(100), player.SetCurrentWater(100), player.SetCurrentHp(player.MaxHp());
				// Counted after the refill and before the host stops, so the next start has to
				// find exactly this.
				totals = yard.Count();
				host.Manager().StopHost();
			});
		yard.session.Remove(host);
	};

	// After fork each process has its own copy of ordinary memory. This page is shared, so the
	// parent can see how far the child has come.
	auto &frames = *static_cast<std::atomic<int> *>(
		mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
	Random random(5);
	for (int kill = 0; kill < RunLength(6, 200) && !HasFailure(); ++kill)
	{
		checkAndRefill();
		// Reset before the fork; afterwards the child alone counts it up.
		frames = 0;
		// At least 30, which is after the child has waited for its disk at frame 20, so some of
		// its actions are written when it dies.
		const int lastFrame = random.Range(30, 90);
		const pid_t game = fork();
		if (game == 0)
		{
			StorageYard::Peer &host = start();
			host.Manager().autoSaveDuration = 0.1f;
			std::vector<ObjectId> buildings;
			for (const BuildingEntity *building : host.Manager().Buildings().GetBuildingEntities())
				buildings.push_back(building->GetObjectId());
			// Has no way out: the child must not return into the test framework, and ends when the
			// parent kills it.
			for (;; ++frames)
			{
				for (int i = 0; i < 5; ++i)
					yard.ActAtRandom(host, random, buildings);
				yard.session.Run(0.05f, 0.05f);
				if (frames == 20)
					host.Do(
						[] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters(); }); // waits for the disk
			}
		}
		// Stops waiting if the child has ended by itself, which the check below then reports as a
		// crash.
		while (frames < lastFrame && waitpid(game, nullptr, WNOHANG) == 0)
			usleep(200);
		ASSERT_GE(frames, lastFrame) << "the host has crashed";
		::kill(game, SIGKILL);
		// Waits until the child is really gone, so that it can't write to the files that the next
		// start reads.
		waitpid(game, nullptr, 0);
	}
	// The loop checks a kill at the start of the next pass, so the last one needs its check here.
	checkAndRefill();
	EXPECT_GT(walls, 0);
	munmap(&frames, sizeof frames);
}

}
