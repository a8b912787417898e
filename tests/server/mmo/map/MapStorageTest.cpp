/*
 * Runs a cluster with two guild members on different maps and checks that moving gold and items,
 * buying, building and warping neither create nor destroy anything. Tests queue requests on a
 * client, let the cluster run until the answers are in, then compare what the client shows, what
 * the server holds and what the database stores. A ledger counted before anyone enters is the
 * reference total, and the game messages of both clients land in one list. Many tests break saves,
 * rename a table or kill a server between requests, so the order of breaking, asking and mending
 * is part of what they check.
 */
#include <limits>

#include <gmock/gmock.h>

#include "session/manager/BuildingRegistry.h"
#include "session/social/FriendService.h"
#include "session/social/GuildService.h"
#include "tests/server/mmo/map/TradingBot.h"
#include "tests/support/TestCluster.h"

namespace Talvaro::MMO
{

namespace
{

// Two members of one guild: Ada on the field, Bo on the island.
class MapStorage : public testing::Test
{
protected:
	using Client = TestCluster::Client;

	// The member initializers have already added both characters, opened the guild and counted the
	// ledger when this body runs. Each listener is added after its client has entered, so what
	// that client is told during its own entry is not recorded.
	MapStorage()
	{
		for (Client *client : {&ada, &bo})
		{
			cluster.Enter(*client);
			client->Map().onClientReceiveGameMessage.Add(nullptr,
														 [this](GameMessage message) { messages.push_back(message); });
		}
	}

	// Sends the requests, and waits for their results.
	template <class F> void Ask(Client &client, F &&requests)
	{
		// The callback may queue several requests in one go, since the cluster only advances
		// afterwards. The run covers 0.7 seconds in 14 steps, and a test that needs longer has to
		// wait by itself.
		client.Do([&] { requests(*client.Player()); });
		cluster.Run(0.7f, 0.05f);
	}
	void Open(Client &client, const std::string &npc)
	{
		Ask(client, [&](auto &player) { Market::TalkTo(player, npc); });
	}
	// Writes past the servers, so whatever they or the clients hold in memory stays as it was.
	// Several tests use this to make the two disagree.
	void Sql(const std::string &command) { cluster.Database().AcquireConnection()->Command(command); }
	// Reads the totals from the database alone, so a change that exists only in a server's memory
	// does not show up here.
	Market::Ledger Count()
	{
		return cluster.Operator().Do([&] { return Market::Count(cluster.Database()); });
	}
	static int Carried(Client &client, const std::string &item)
	{
		return client.Do([&] { return CountNonEquipItems(*client.Player(), Market::IdOf(item)); });
	}
	// Adds up the amounts of all stacks the client sees in its open storage: one gem and 20 ore
	// give 21.
	static int Shown(Client &client)
	{
		int amount = 0;
		for (const auto &item : client.Player()->StorageItems())
			amount += item->amount;
		return amount;
	}

	// Declaration order matters from here on: the clients need the cluster, the guild needs both
	// character ids, and the ledger must be counted after the guild is opened.
	TestCluster cluster{{.files = Market::Files(), .gameOverrides = Market::gameOverrides}};
	Client &ada = cluster.Add("Ada", "Field", [](auto &character) { Market::Equip(character, 0); });
	Client &bo = cluster.Add("Bo", "Island", [](auto &character) { Market::Equip(character, 1); });
	const std::int32_t guildId = Market::Open(cluster.Database(), {ada.characterId, bo.characterId});
	// Comparing with this checks overall worth, not where it lies: the building test expects
	// equality with one crate and again with two.
	const Market::Ledger start = Count();
	std::vector<GameMessage> messages;
};

// Gems fill the slots from 0, one to a slot, so the ore lies right behind them.
constexpr std::int16_t firstOreSlot = Market::gemsPerCharacter;

// Runs every case twice, first against the bank of the account and then against the treasury of
// the guild. After each one the purse on the client, the stored character and the stored balance
// must agree.
TEST_F(MapStorage, GoldMovesOnBothSidesOrOnNeither)
{
	// Both limit cases overshoot by exactly one: maxGold - 29 + 30 and maxGold - 4 + 5 each give
	// maxGold + 1, which an int32 cannot hold. They are refused without a message.
	constexpr std::int32_t maxGold = std::numeric_limits<std::int32_t>::max();
	const struct
	{
		const char *what;
		// A negative deposit is a withdrawal, and moved is what should really change hands, with
		// the same sign. Carrying 30 with 5 banked, a deposit of -5 moves -5 and leaves 35 carried
		// and 0 banked.
		std::int32_t carried, banked, deposit, moved;
		std::vector<GameMessage> told = {};
		bool savesFail = false;
	} cases[] = {
		{"all that is carried", 30, 5, 30, 30},
		{"one more", 30, 5, 31, 0, {GameMessage::NotEnoughGoldToDeposit}},
		{"all that is banked", 30, 5, -5, -5},
		{"one more out", 30, 5, -6, 0, {GameMessage::NotEnoughGoldToWithdraw}},
		{"a full bank", 30, maxGold - 29, 30, 0},
		{"a full purse", maxGold - 4, 5, -5, 0},
		{"a failed deposit", 30, 5, 7, 0, {GameMessage::ServiceNotAvailable}, true},
		{"a failed withdrawal", 30, 5, -5, 0, {GameMessage::ServiceNotAvailable}, true},
	};
	for (const bool isGuild : {false, true})
		for (const auto &c : cases)
		{
			SCOPED_TRACE(std::string(c.what) + (isGuild ? ", treasury" : ", bank"));
			cluster.OnServer(ada)->SetGold(c.carried);
			// The new purse has to reach the database before saves are broken, because the failing
			// cases also expect the stored character to hold the carried amount.
			cluster.ServerOf(ada)->Map().Saves().SaveSoon();
			cluster.Run(0.4f, 0.1f);
			// There is no WHERE clause, so every account or guild gets this balance.
			Sql(fmt::format("UPDATE {} SET gold={}", isGuild ? "guild" : "userlogin", c.banked));
			if (c.savesFail)
				cluster.BreakSaves();
			messages.clear();
			// The sign picks the request and the amount is passed as an absolute value.
			const auto request =
				isGuild ? (c.deposit > 0 ? &PlayerStorage::RequestDepositGuildGold
										 : &PlayerStorage::RequestWithdrawGuildGold)
						: (c.deposit > 0 ? &PlayerStorage::RequestDepositGold : &PlayerStorage::RequestWithdrawGold);
			Ask(ada, [&](auto &player) { (player.Storage().*request)(std::abs(c.deposit)); });
			cluster.MendSaves();

			EXPECT_EQ(messages, c.told);
			EXPECT_EQ(ada.Player()->Gold(), c.carried - c.moved);
			EXPECT_EQ(cluster.StoredCharacter(ada)->gold, c.carried - c.moved);
			EXPECT_EQ(isGuild ? cluster.Database().GetGuildGold(guildId) : cluster.Database().GetGold(ada.userId),
					  c.banked + c.moved);
			// The balance was set behind the servers' backs, so after a refusal the client may
			// still show an older one. Its copy is compared only when gold has moved.
			if (c.moved != 0)
				EXPECT_EQ(isGuild ? ada.Map().Guilds().clientGuild->gold : ada.Player()->UserGold(),
						  c.banked + c.moved);
		}
}

// The stored guild goods are shared by two servers, so each take must be decided against the
// database and not against what one map last saw.
TEST_F(MapStorage, TwoMapsTakeFromOneGuildAtOnce)
{
	Open(ada, "Vault");
	Ask(ada,
		[](auto &player)
		{
			// The last argument is the target slot, and -1 names none. The gem goes to storage
			// slot 0 and the ore ends up in slot 1, which the takes below rely on.
			player.Storage().RequestMoveItemToStorage(0, 1, 0);
			player.Storage().RequestMoveItemToStorage(firstOreSlot, 20, -1);
			player.Storage().RequestDepositGuildGold(10);
		});
	Open(bo, "Vault");
	ASSERT_EQ(Shown(bo), 21);

	// Only one of them gets the gem and the gold. The ore is enough for both, so the slower one's move begins again.
	const auto take = [](std::int16_t slot, std::int16_t amount)
	{ return [=](auto &player) { player.Storage().RequestMoveItemFromStorage(slot, amount, -1); }; };
	// Bo's request is issued without running the cluster, so both are under way when Ask lets time
	// pass.
	const auto both = [&](const auto &requests)
	{
		bo.Do([&] { requests(*bo.Player()); });
		Ask(ada, requests);
	};
	both(take(0, 1));
	both(take(1, 8));
	both([](auto &player) { player.Storage().RequestWithdrawGuildGold(7); });

	EXPECT_EQ(Carried(ada, "Gem") + Carried(bo, "Gem"), 2 * Market::gemsPerCharacter);
	// Ada gave 20 ore and took 8 back, while Bo only took 8. That leaves 20 - 16 = 4 in the
	// storage.
	EXPECT_EQ(Carried(ada, "Ore"), Market::startOre - 12);
	EXPECT_EQ(Carried(bo, "Ore"), Market::startOre + 8);
	// The two maps may show different states, and the one whose take came last sees the 4 that
	// remain.
	EXPECT_EQ(std::min(Shown(ada), Shown(bo)), 4);
	EXPECT_THAT(messages, testing::ElementsAre(GameMessage::NotEnoughGoldToWithdraw));
	// The treasury held 10, so the first withdrawal of 7 leaves 3 and the second is refused.
	EXPECT_EQ(Count().treasuries, 3);
	EXPECT_EQ(Count(), start);
}

// As when the member is expelled on another map while the chat server is away.
TEST_F(MapStorage, AnExpelledMemberTakesNothingBeforeTheirServerHasHeard)
{
	Open(ada, "Vault");
	Ask(ada,
		[](auto &player)
		{
			player.Storage().RequestMoveItemToStorage(firstOreSlot, 20, -1);
			player.Storage().RequestDepositGuildGold(10);
		});
	Open(bo, "Vault");
	// Only the database learns of this. Bo's server still believes in the membership and has the
	// storage open.
	cluster.Database().UpdateCharacterGuild(bo.characterId, 0, 0);

	// The two requests go out in separate calls, which fixes the order of the messages checked
	// below.
	Ask(bo, [](auto &player) { player.Storage().RequestMoveItemFromStorage(0, 20, -1); });
	Ask(bo, [](auto &player) { player.Storage().RequestWithdrawGuildGold(10); });
	EXPECT_EQ(Carried(bo, "Ore"), Market::startOre);
	EXPECT_EQ(bo.Player()->Gold(), Market::startGold);
	EXPECT_THAT(messages, testing::ElementsAre(GameMessage::CannotAccessStorage, GameMessage::NotJoinedGuild));
	// The refused requests have made the server drop its outdated guild id.
	EXPECT_EQ(cluster.OnServer(bo)->GuildId(), 0);
	EXPECT_EQ(Count(), start);
}

// Each round queues five operations at once and starts the warp a little later than the round
// before, from 0 to 7 steps of 0.05 seconds, so that it falls between different stages of them.
TEST_F(MapStorage, AWarpAtAnyStepOfTheOperationsMakesAndLosesNothing)
{
	for (int frames = 0; frames < 8; ++frames)
	{
		SCOPED_TRACE(frames);
		Open(ada, "Vault");
		ada.Do(
			[&]
			{
				PlayerStorage &storage = ada.Player()->Storage();
				storage.RequestDepositGold(5);
				storage.RequestMoveItemToStorage(firstOreSlot, 2, -1);
				storage.RequestWithdrawGold(3);
				ada.Map().Shop().RequestCashShopBuy(ada->content.Find<CashShopItem>("MarketBundle")->DataId(),
													[](auto, const auto &) {});
				storage.RequestMoveItemFromStorage(0, 1, -1);
			});
		for (int i = 0; i < frames; ++i)
			cluster.Run(0.05f, 0.05f);
		TestCluster::Server &from = *cluster.ServerOf(ada);
		// Ada begins on the field, so even rounds lead to the island and odd rounds lead back.
		const bool isOutward = frames % 2 == 0;
		from.Do(
			[&] {
				from.Map().WarpCharacter(*cluster.OnServer(ada), isOutward ? "Island" : "Field",
										 {0, 0, isOutward ? 20 : 0});
			});
		// The old server is kept as a reference because ServerOf changes during the warp. The
		// round ends once another server holds Ada and her client has a player again.
		ASSERT_TRUE(cluster.RunUntil(
			[&] { return cluster.ServerOf(ada) && cluster.ServerOf(ada) != &from && ada.Player(); }, 10.0f, 0.05f));
		EXPECT_EQ(Count(), start);
	}
	// Shows that at least one purchase went through, so the equal ledgers are not merely the
	// result of nothing happening.
	EXPECT_GT(Count().tokens, 0);
}

TEST_F(MapStorage, AGuildStorageOutlastsAFailingDatabase)
{
	Open(ada, "Vault");
	Ask(ada, [](auto &player) { player.Storage().RequestMoveItemToStorage(firstOreSlot, 20, -1); });
	// Storage slot 0 holds the 20 ore, so putting the gem there exchanges the two stacks.
	const auto swapGemForOre = [](auto &player) { player.Storage().RequestMoveItemToStorage(0, 1, 0); };

	// Fails in two ways, first when saving and then because the table is gone. With Bo's attempt
	// to open the storage that makes three messages, and none of them may change what Ada carries.
	cluster.BreakSaves();
	Ask(ada, swapGemForOre);
	cluster.MendSaves();
	Sql("ALTER TABLE storageitem RENAME TO away");
	Ask(ada, swapGemForOre);
	Open(bo, "Vault");
	EXPECT_EQ(cluster.OnServer(bo)->Storage().currentStorageId, StorageId{});
	EXPECT_EQ(messages, std::vector(3, GameMessage::ServiceNotAvailable));
	EXPECT_EQ(Carried(ada, "Gem"), Market::gemsPerCharacter);
	EXPECT_EQ(Carried(ada, "Ore"), Market::startOre - 20);

	Sql("ALTER TABLE away RENAME TO storageitem");
	// The same exchange now succeeds, so the earlier failures have not left the storage unusable.
	Ask(ada, swapGemForOre);
	Open(bo, "Vault");
	EXPECT_EQ(Shown(bo), 1);
	EXPECT_EQ(ada.Player()->NonEquipItems()[0]->amount, 20);
	EXPECT_EQ(Count(), start);
}

// Ada asks 30 times and Bo twice on the same server. Ten of Ada's requests are carried out and the
// other 20 are refused, while Bo's are served between hers.
TEST_F(MapStorage, MembersOfAGuildTakeTurnsAtItsStorage)
{
	TestCluster::Server &server = *cluster.ServerOf(bo);
	// Both must be on one server, since the turns are taken there.
	server.Do([&] { server.Map().WarpCharacter(*cluster.OnServer(bo), "Field", {}); });
	ASSERT_TRUE(cluster.RunUntil([&] { return bo.Player() && cluster.ServerOf(bo) == cluster.ServerOf(ada); }, 10.0f));
	Open(ada, "Vault"), Open(bo, "Vault");
	const auto put = [](Client &member, int count)
	{
		while (count-- > 0)
			member.Do([&] { member.Player()->Storage().RequestMoveItemToStorage(firstOreSlot, 1, -1); });
		member.Frame();
	};
	put(ada, 30), put(bo, 2);
	const auto given = [](Client &member) { return Market::startOre - Carried(member, "Ore"); };
	EXPECT_TRUE(cluster.RunUntil([&] { return given(bo) == 2; }, 10.0f));
	// When Bo's two moves are done, Ada may have at most three behind her. If requests were served
	// purely in order of arrival, her ten would come first.
	EXPECT_LE(given(ada), 3);
	EXPECT_TRUE(cluster.RunUntil([&] { return given(ada) == 10; }, 10.0f));
	EXPECT_EQ(messages, std::vector(20, GameMessage::ServiceNotAvailable));
	EXPECT_EQ(Count(), start);
}

// The first case breaks two rules and expects NotEnoughCash, so payment is checked before room in
// the purse. The successful purchase comes last because the token counts assume that nothing was
// bought before it.
TEST_F(MapStorage, TheShopSellsOnlyWhatCanBePaidAndCarried)
{
	using Error = CashShop::BuyError;
	const struct
	{
		const char *what, *bundle;
		std::int32_t cash, gold;
		Error error;
	} cases[] = {
		{"too little, and a full purse", "MarketBundle", 0, INT32_MAX, Error::NotEnoughCash},
		{"a full purse", "MarketBundle", 1, INT32_MAX, Error::CannotCarryAllRewards},
		{"not on offer", "TravellersPack", 99, 0, Error::ItemNotFound},
		{"a failed save", "MarketBundle", 1, 0, Error::NotAvailable},
		{"just enough", "MarketBundle", 1, 0, Error::None},
	};
	CashShop &shop = ada.Map().Shop();
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		cluster.OnServer(ada)->SetGold(c.gold);
		Sql(fmt::format("UPDATE userlogin SET cash={}", c.cash));
		if (c.error == Error::NotAvailable)
			cluster.BreakSaves();
		const auto [code, response] = cluster.Await<ResponseCashShopBuyMessage>(
			ada,
			[&](auto done) { shop.RequestCashShopBuy(ada->content.Find<CashShopItem>(c.bundle)->DataId(), done); });
		cluster.MendSaves();
		// The answer can arrive before the changed gold and items do, so the client gets a little
		// more time.
		cluster.Run(0.2f, 0.1f);

		// Used as 0 or 1 in the sums below: a purchase costs one cash and brings one token and its
		// gold, a refusal changes nothing.
		const int bought = c.error == Error::None;
		EXPECT_EQ(code, bought ? AckResponseCode::Success : AckResponseCode::Error);
		EXPECT_EQ(response.error, c.error);
		EXPECT_EQ(cluster.Database().GetCash(ada.userId), c.cash - bought);
		EXPECT_EQ(ada.Player()->Gold(), c.gold + bought * Market::goldPerToken);
		EXPECT_EQ(Carried(ada, "Token"), bought);
		EXPECT_EQ(Count().tokens, bought);
	}
	EXPECT_EQ(ada.Player()->UserCash(), 0);

	const auto askForInfo = [&] {
		return cluster.Await<ResponseCashShopInfoMessage>(ada, [&](auto done) { shop.RequestCashShopInfo(done); })
			.second;
	};
	// The value is changed directly in the database, so an answer of 42 proves that the server
	// reads it afresh.
	Sql("UPDATE userlogin SET cash=42");
	EXPECT_EQ(askForInfo().cash, 42);
	Sql("ALTER TABLE userlogin RENAME TO away");
	EXPECT_EQ(askForInfo().error, CashShop::InfoError::NotAvailable);
}

TEST_F(MapStorage, BuildingsAndStoragesSurviveAKill)
{
	Open(ada, "Locker");
	Ask(ada, [](auto &player) { player.Storage().RequestMoveItemToStorage(0, 1, -1); });
	for (int i = 0; i < 2; ++i)
	{
		Open(ada, "Smith");
		Ask(ada,
			[](auto &player)
			{
				// The slot of the kit depends on the earlier moves, so it is looked up by item.
				const int kit = IndexOfNonEquipItem(player, Market::IdOf("Kit"));
				player.Building().RequestBuild(static_cast<std::int16_t>(kit), {6, 0, 0}, IdentityRotation, {});
			});
		EXPECT_EQ(Count().crates, i + 1);
		EXPECT_EQ(Count(), start);
	}
	const auto crates = cluster.ServerOf(ada)->Map().Buildings().GetBuildingEntities();
	// Copied as a string because the building goes away with its server, while its id must be
	// compared afterwards.
	const std::string keptId = crates.at(0)->Id();
	Ask(ada,
		[&](auto &player)
		{
			player.Storage().RequestOpenStorage(crates[0]->GetObjectId(), "");
			player.Storage().RequestMoveItemToStorage(firstOreSlot, 7, -1);
			player.Building().RequestDestroyBuilding(crates.at(1)->GetObjectId());
		});
	// The preceding Ask has given the writes 0.7 seconds, so everything it requested must already
	// be stored by now.
	cluster.Kill(*cluster.ServerOf(ada));
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady() && !ada.Map().IsClient(); }, 30.0f, 0.1f));

	EXPECT_EQ(cluster.MapServer("Field")->Map().PlayerCharacters().AllowanceOf(ada.characterId), ada.userId)
		<< "all characters of an account share its limits";
	cluster.Enter(ada);
	const auto restored = cluster.ServerOf(ada)->Map().Buildings().GetBuildingEntities();
	// The destroyed crate must stay gone. The kept one is recognised by its lasting id but opened
	// through the object id it has on the restarted server.
	ASSERT_EQ(restored.size(), 1u);
	EXPECT_EQ(restored[0]->Id(), keptId);
	Ask(ada, [&](auto &player) { player.Storage().RequestOpenStorage(restored[0]->GetObjectId(), ""); });
	// The 7 ore in the crate and the single gem in the locker must come back separately.
	EXPECT_EQ(Shown(ada), 7);
	Open(ada, "Locker");
	EXPECT_EQ(Shown(ada), 1);
}

TEST_F(MapStorage, FriendsAndSearchReachOtherMaps)
{
	FriendService &friends = ada.Map().Friends();
	Ask(ada, [](auto &player) { player.Social().RequestFindCharacters(""); });
	EXPECT_TRUE(friends.clientFoundCharacters.IsMember(bo.characterId));
	EXPECT_TRUE(friends.clientFoundCharacters.IsMember(ada.characterId)) << "the searcher counts towards the limit";

	Ask(ada, [&](auto &player) { player.Social().RequestAddFriend(bo.characterId); });
	Ask(bo, [](auto &player) { player.Social().RequestGetFriends(); });
	EXPECT_TRUE(friends.clientFriends.IsMember(bo.characterId));
	// Friendship is one-sided: Ada's list gains Bo, Bo's list stays empty.
	EXPECT_FALSE(bo.Map().Friends().clientFriends.IsMember(ada.characterId));

	// While the table is missing, a failed read must leave the list the client already has and not
	// replace it with an empty one.
	Sql("ALTER TABLE friend RENAME TO away");
	Ask(ada, [](auto &player) { player.Social().RequestGetFriends(); });
	EXPECT_TRUE(friends.clientFriends.IsMember(bo.characterId));
	EXPECT_THAT(messages, testing::ElementsAre(GameMessage::ServiceNotAvailable));
	Sql("ALTER TABLE away RENAME TO friend");

	Ask(ada, [&](auto &player) { player.Social().RequestRemoveFriend(bo.characterId); });
	EXPECT_FALSE(friends.clientFriends.IsMember(bo.characterId));
}

TEST_F(MapStorage, ALongListOfFriendsCountsAgainstTheRateLimit)
{
	// The row of empty ids only opens the list, so that each row added in the loop can start with
	// a comma.
	std::string rows = "INSERT INTO friend (characterId1, characterId2) VALUES ('', '')";
	for (int i = 0; i < 1000; ++i)
		rows += fmt::format(", ('{}', '{}')", ada.characterId, bo.characterId);
	Sql(rows);
	const auto openWindow = [&](int times)
	{
		Ask(ada,
			[&](auto &player)
			{
				while (times-- > 0)
					player.Social().RequestGetFriends();
			});
		return ada.Map().IsClientConnected();
	};
	// Ten requests for a list of 1000 entries are tolerated, and 30 more at once cost the client
	// its connection.
	EXPECT_TRUE(openWindow(10));
	EXPECT_FALSE(openWindow(30));
}

// Every warp and entry on the server waits for the writes that were queued before it.
TEST_F(MapStorage, OnePlayerCannotFillTheQueueOfTheDatabase)
{
	TestCluster::Server &server = *cluster.ServerOf(ada);
	const auto addFriend = [&](const std::string &id)
	{ server.Do([&] { server.Map().Friends().AddFriend(*cluster.OnServer(ada), id); }); };
	{
		// The open transaction holds up writes until the block ends. It is declared after the
		// connection and therefore ends before the connection is released.
		const auto busy = cluster.Database().AcquireConnection();
		const SqlConnection::Transaction slowDisk(*busy);
		for (int i = 0; i < 200; ++i)
			addFriend(std::to_string(i));
	}
	cluster.Run(0.7f, 0.05f);
	// More than half of the 200 additions must be turned away, each with a message, instead of
	// piling up.
	EXPECT_GT(messages.size(), 100u);
	EXPECT_EQ(std::ranges::count(messages, GameMessage::ServiceNotAvailable), std::ssize(messages));

	// Once the backlog is gone, the same player can add a friend again.
	addFriend(bo.characterId);
	cluster.Run(0.7f, 0.05f);
	EXPECT_TRUE(ada.Map().Friends().clientFriends.IsMember(bo.characterId));
}
}

}
