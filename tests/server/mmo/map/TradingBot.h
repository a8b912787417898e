#pragma once

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "character/inventory/Inventory.h"
#include "character/records/PlayerCharacterData.h"
#include "core/items/BaseItem.h"
#include "core/items/CashShopItem.h"
#include "engine/core/math/Random.h"
#include "server/database/sql/SqlDatabase.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/shop/CashShop.h"
#include "tests/support/TestPeer.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/buildings/StorageEntity.h"
#include "world/dealing/PlayerDealing.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerStorage.h"
#include "world/social/PlayerSocial.h"

// A closed economy for cluster tests, players who keep it moving, and its audit.
//
// Gems are unique: each has its own level. 10 ore and 5 gold make a kit, which builds a crate. A guild costs 10 gold.
// One cash buys a token and 3 gold. Functions that name game data need a current peer that has the market's content.
namespace Talvaro::MMO::Market
{

constexpr int orePerKit = 10, goldPerKit = 5, goldPerGuild = 10, goldPerToken = 3;
constexpr int startOre = 100, startGold = 1000, startCash = 1000, gemsPerCharacter = 4;

inline const char *const gameOverrides =
	R"("GameInstance.cashShopDatabase": "MarketShop", "GameInstance.socialSystemSetting": "MarketGroups",
	"GameInstance.guildStorage": {"slotLimit": 12}, "GameInstance.playerStorage": {"slotLimit": 6},
	"GameInstance.conversationDistance": 9)"; // the bots stand still and build 6 m away

// The content, with the scenes of the maps Field, Island and Cave. All that a player needs stands at their start.
inline TestPeer::Files Files()
{
	TestPeer::Files files = {
		{"MarketGem.json", R"({"class": "JunkItem", "maxStack": 1, "weight": 0, "itemRefine": "MarketCut"})"},
		{"MarketCut.json", fmt::format(R"({{"class": "ItemRefine", "levels": [{}]}})",
									   fmt::join(std::vector<const char *>(1000, "{}"), ","))}, // as many gems can be told apart
		{"MarketOre.json", R"({"class": "JunkItem", "maxStack": 30, "weight": 0})"},
		{"MarketToken.json", R"({"class": "JunkItem", "maxStack": 1000, "weight": 0})"},
		{"MarketKit.json",
		 R"({"class": "BuildingItem", "maxStack": 10, "weight": 0, "buildingEntity": "MarketCrate"})"},
		{"MarketCrate.json",
		 R"({"StorageEntity": {"dataId": 901, "canUseByEveryone": true, "storage": {"slotLimit": 4},
			"buildingTypes": ["Ground"]}})"},
		{"MarketGroups.json", R"({"class": "SocialSystemSetting", "createGuildRequiredGold": 10})"},
		{"MarketShop.json", R"({"class": "CashShopDatabase", "cashStopItems": ["MarketBundle"]})"},
		{"MarketBundle.json", R"({"class": "CashShopItem", "sellPrice": 1, "receiveGold": 3,
			"receiveItems": [{"item": "MarketToken", "amount": 1}]})"},
		{"MarketLockerTalk.json", R"({"class": "NpcDialog", "type": "PlayerStorage"})"},
		{"MarketVaultTalk.json", R"({"class": "NpcDialog", "type": "GuildStorage"})"},
		{"MarketSmithTalk.json",
		 R"({"class": "NpcDialog", "type": "CraftItem", "itemCraft": {"craftingItem": "MarketKit",
			"requireGold": 5, "craftRequirements": [{"item": "MarketOre", "amount": 10}]}})"},
	};
	std::string npcs;
	const auto addNpc = [&](const std::string &name)
	{ npcs += fmt::format(R"(, "{0}": {{"NpcEntity": {{"startDialog": "Market{0}Talk"}}}})", name); };
	for (const char *name : {"Locker", "Vault", "Smith"})
		addNpc(name);
	const std::pair<std::string, int> maps[] = {{"Field", 0}, {"Island", 20}, {"Cave", 40}};
	for (const auto &[map, startZ] : maps)
	{
		addNpc("To" + map);
		files.emplace_back(fmt::format("MarketTo{}Talk.json", map),
						   fmt::format(R"({{"class": "NpcDialog", "type": "Warp", "warpPortalType": "{}",
							"warpMap": "{}", "warpPosition": [0, 0, {}]}})",
									   map == "Cave" ? "EnterInstance" : "Default", map, startZ));
	}
	for (const auto &[map, startZ] : maps)
	{
		// What is put into a chest of an instance's scene goes with the instance, so the cave has none.
		const std::string chest =
			map == "Cave" ? "" : fmt::format(R"(, "Chest": {{"from": "MarketCrate", "position": [1, 0, {}]}})", startZ);
		files.emplace_back("scenes/" + map + "Scene.json",
						   R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
							"Plot": {"layer": 10, "BuildingArea": "Ground",
								"BoxCollider": {"isTrigger": true, "size": [200, 0.1, 200]}}, "People": {"position": [0, 0, )" +
							   std::to_string(startZ) + R"(], "children": {)" + npcs.substr(2) + "}}" + chest + "}}");
	}
	return files;
}

inline std::int32_t IdOf(const std::string &item)
{
	return Application::Current().content.Find<BaseItem>("Market" + item)->DataId();
}

// Replaces a new character's bag and purse. `number` is theirs alone, from 0.
inline void Equip(PlayerCharacterData &character, int number)
{
	character.gold = startGold;
	character.nonEquipItems.Clear();
	for (int i = 1; i <= gemsPerCharacter; ++i)
		character.nonEquipItems.Add(
			CharacterItem::Create(IdOf("Gem"), static_cast<std::int16_t>(number * gemsPerCharacter + i)));
	IncreaseItems(character.nonEquipItems, CharacterItem::Create(IdOf("Ore"), 1, startOre));
}

// Call once all characters are stored and before they enter: gives every account its cash, and puts these characters
// into one guild, which the first leads. Returns its id.
inline std::int32_t Open(SqlDatabase &database, const std::vector<std::string> &memberIds)
{
	database.AcquireConnection()->Run("UPDATE userlogin SET cash=@cash", {{"@cash", startCash}});
	const std::int32_t guildId = database.CreateGuild("Traders", memberIds.front());
	for (const std::string &id : memberIds)
		database.UpdateCharacterGuild(id, guildId, id == memberIds.front() ? 0 : 1);
	return guildId;
}

// All that the database holds, with kits, crates, guilds and tokens counted as what was paid for them. Every save is
// balanced, so the totals are the same at any moment, whatever the servers are doing.
struct Ledger
{
	std::int64_t gold = 0, cash = 0, ore = 0;
	std::vector<int> gems; // their levels, sorted

	// Not compared: they show that the trade has moved.
	std::int64_t crates = 0, guilds = 0, tokens = 0, banked = 0, treasuries = 0;
	std::int64_t stored[4] = {}; // items, by StorageType

	bool operator==(const Ledger &other) const
	{
		return gold == other.gold && cash == other.cash && ore == other.ore && gems == other.gems;
	}
	friend std::ostream &operator<<(std::ostream &out, const Ledger &l)
	{
		return out << fmt::format("{} gold, {} cash, {} ore; {} crates, {} guilds, {} tokens, {} banked, {} in "
								  "treasuries, stored {}; gems {}",
								  l.gold, l.cash, l.ore, l.crates, l.guilds, l.tokens, l.banked, l.treasuries,
								  fmt::join(l.stored + 1, l.stored + 4, "/"), fmt::join(l.gems, " "));
	}
};

// Reads one snapshot. What no player could reach, such as the storage of a crate without a row, is not counted.
inline Ledger Count(SqlDatabase &database)
{
	const auto connection = database.AcquireConnection();
	const SqlConnection::Transaction snapshot(*connection, SqlConnection::Transaction::ReadOnly);
	const auto sum = [&](const char *sql, const char *column)
	{
		std::int64_t total = 0;
		for (RowsReader rows = connection->Read(sql); rows.Read();)
			total += rows.GetInt64(column);
		return total;
	};
	Ledger ledger;
	std::int64_t kits = 0;
	const std::int32_t gem = IdOf("Gem"), ore = IdOf("Ore"), kit = IdOf("Kit"), token = IdOf("Token");
	// A scene's chest has no row; its id is longer than those of the players' buildings.
	for (RowsReader rows =
			 connection->Read("SELECT dataId, level, amount, 0 AS storageType FROM characteritem UNION ALL "
							  "SELECT dataId, level, amount, storageType FROM storageitem WHERE storageType<>3 OR "
							  "LENGTH(storageOwnerId)=16 OR storageOwnerId IN (SELECT id FROM buildings)");
		 rows.Read();)
	{
		const std::int64_t dataId = rows.GetInt64("dataId"), amount = rows.GetInt64("amount");
		if (dataId == gem)
			ledger.gems.insert(ledger.gems.end(), amount, static_cast<int>(rows.GetInt64("level")));
		ledger.ore += dataId == ore ? amount : 0;
		ledger.tokens += dataId == token ? amount : 0;
		kits += dataId == kit ? amount : 0;
		ledger.stored[rows.GetInt64("storageType")] += amount;
	}
	std::ranges::sort(ledger.gems);
	ledger.crates = *connection->Scalar("SELECT COUNT(*) FROM buildings");
	ledger.guilds = *connection->Scalar("SELECT COUNT(*) FROM guild");
	ledger.banked = sum("SELECT gold FROM userlogin", "gold");
	ledger.treasuries = sum("SELECT gold FROM guild", "gold");
	kits += ledger.crates;
	ledger.ore += kits * orePerKit;
	ledger.cash = sum("SELECT cash FROM userlogin", "cash") + ledger.tokens;
	ledger.gold = sum("SELECT gold FROM characters", "gold") + ledger.banked + ledger.treasuries + kits * goldPerKit +
				  ledger.guilds * goldPerGuild - ledger.tokens * goldPerToken;
	return ledger;
}

// Confirms the dialog of an NPC: "Locker", "Vault", "Smith", "ToField", "ToIsland" or "ToCave", which is an instance.
inline void TalkTo(BasePlayerCharacterEntity &player, const std::string &name)
{
	for (const NpcEntity *npc : player.App().scenes.All<NpcEntity>())
		if (npc->Self().Name() == name)
		{
			player.Npc().RequestNpcActivate(npc->GetObjectId());
			player.Npc().RequestSelectNpcDialogMenu(0);
		}
}

// Plays a client's own character through requests alone. It never drops or destroys anything.
class TradingBot
{
public:
	explicit TradingBot(std::uint32_t seed) : random(seed) {}
	TradingBot(const TradingBot &) = delete; // its character's events point to it

	// One random request, often an invalid one. The client must be the current peer.
	void Step(BasePlayerCharacterEntity &player)
	{
		if (character != &player)
			AnswerTrades(player);
		PlayerStorage &storage = player.Storage();
		const std::int16_t bag = PickStack(player.NonEquipItems()), stack = PickStack(player.StorageItems());
		const std::int16_t slot = Pick(-1, player.StorageItems().Count()), amount = OneIn(2) ? 1 : Pick(0, 20);
		const std::pair<int, std::function<void()>> actions[] = {
			{6, [&] { storage.RequestMoveItemToStorage(bag, amount, OneIn(2) ? -1 : slot); }},
			{8, [&] { storage.RequestMoveItemFromStorage(stack, amount, OneIn(2) ? -1 : Pick(0, 12)); }},
			{2, [&] { storage.RequestSwapOrMergeStorageItem(stack, slot); }},
			{2, [&] { TalkTo(player, "Vault"); }},
			{1, [&] { TalkTo(player, "Locker"); }},
			{1, [&] { storage.RequestOpenStorage(PickEntity<StorageEntity>(player), ""); }},
			{3, [&] { OneIn(2) ? storage.RequestDepositGold(amount) : storage.RequestWithdrawGold(amount); }},
			{3, [&] { OneIn(2) ? storage.RequestDepositGuildGold(amount) : storage.RequestWithdrawGuildGold(amount); }},
			{2, [&] { player.Dealing().RequestSendDealingRequest(PickEntity<BasePlayerCharacterEntity>(player)); }},
			{1, [&] { player.Dealing().RequestCancelDealing(); }},
			{1, [&] { Buy(player); }},
			{1, [&] { CraftOrBuild(player); }},
			{1, [&] { FoundGuild(player); }},
		};
		int total = 0;
		for (const auto &[weight, action] : actions)
			total += weight;
		int roll = random.Range(0, total);
		for (const auto &[weight, action] : actions)
			if ((roll -= weight) < 0)
				return action();
	}

private:
	bool OneIn(int chances) { return random.Range(0, chances) == 0; }
	std::int16_t Pick(int low, int high) { return static_cast<std::int16_t>(random.Range(low, high)); }
	std::int16_t PickStack(const ItemList &items)
	{
		std::vector<std::int16_t> filled;
		for (std::int16_t i = 0; i < items.Count(); ++i)
			if (NotEmptySlot(items[i]))
				filled.push_back(i);
		return filled.empty() ? std::int16_t{0} : filled[random.Range(0, static_cast<int>(filled.size()))];
	}
	template <class T> ObjectId PickEntity(const BasePlayerCharacterEntity &player)
	{
		const std::vector<T *> all = player.App().scenes.All<T>();
		return all.empty() ? ObjectId{} : all[random.Range(0, static_cast<int>(all.size()))]->GetObjectId();
	}

	void AnswerTrades(BasePlayerCharacterEntity &player)
	{
		character = &player;
		PlayerDealing &dealing = player.Dealing();
		player.onShowDealingRequestDialog.Add(&player, [&dealing](BasePlayerCharacterEntity &)
											  { dealing.RequestAcceptDealingRequest(); });
		player.onShowDealingDialog.Add(&player,
									   [this, &player, &dealing](BasePlayerCharacterEntity &)
									   {
										   dealing.RequestSetDealingItem(PickStack(player.NonEquipItems()), 1);
										   dealing.RequestSetDealingGold(random.Range(0, 20));
										   dealing.RequestLockDealing();
									   });
		player.onUpdateAnotherDealingState.Add(&player,
											   [&dealing](DealingState state)
											   {
												   if (state == DealingState::LockDealing)
													   dealing.RequestConfirmDealing();
											   });
	}
	static void Buy(BasePlayerCharacterEntity &player)
	{
		BaseGameNetworkManager::Singleton()->Shop().RequestCashShopBuy(
			player.App().content.Find<CashShopItem>("MarketBundle")->DataId(),
			[](AckResponseCode, const ResponseCashShopBuyMessage &) {});
	}
	void CraftOrBuild(BasePlayerCharacterEntity &player)
	{
		if (const int kit = IndexOfNonEquipItem(player, IdOf("Kit")); kit >= 0)
			player.Building().RequestBuild(static_cast<std::int16_t>(kit), player.Position() + Vector3{6, 0, 0},
										   IdentityRotation, {});
		else if (OneIn(1 + 4 * craftCount)) // ever more rarely, so that the ore lasts a long run
		{
			++craftCount;
			TalkTo(player, "Smith");
		}
	}
	static void FoundGuild(BasePlayerCharacterEntity &player)
	{
		if (player.GuildId() == 0)
			player.Social().RequestCreateGuild("Of" + player.CharacterName());
	}

	Random random;
	Ref<BasePlayerCharacterEntity> character; // whose events are answered
	int craftCount = 0;
};

}
