// Entry, exit, ownership and saving on a map server.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <future>
#include <mutex>
#include <thread>

#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "character/records/BuildingSaveData.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/DatabaseError.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "session/manager/BuildingRegistry.h"
#include "session/manager/WorldSpawner.h"
#include "session/social/PartyService.h"
#include "session/storage/StorageService.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/TestCluster.h"
#include "world/buildings/StorageEntity.h"
#include "world/dealing/DealingExchange.h"

namespace Talvaro::MMO
{

namespace
{

// Tests a map server that clients reach without a central server: who may enter, what is saved and
// when, and how the server ends if its database fails. The fixture opens one server for the map
// Field; tests reach its state through Do or a PeerScope, and move time on with the cluster's
// runs. Typically a test changes a character, a building or a storage, waits with AwaitSave or
// breaks saving on purpose, then ends the server with Kill or Quit, starts another and compares
// what that one loads. Log lines are collected throughout, so that messages can be counted. The
// two derived fixtures fix which database is used.
class MapServer : public testing::Test
{
protected:
	using Client = TestCluster::Client;
	using Server = TestCluster::Server;

	// Start already uses port and cluster, so field has to stay the last member: members are
	// initialized in the order of their declaration, whatever the order here.
	explicit MapServer(bool usesMariaDb = TestCluster::Settings().usesMariaDb)
		: cluster({.maps = {"Field"}, .startsServers = false, .usesMariaDb = usesMariaDb}), field(&Start("Field"))
	{
	}

	// Without a central server: clients connect straight to it.
	Server &Launch(const std::string &mapId, const std::string &instanceId = {})
	{
		// The port is raised before use, so the first server gets 8001 and a restarted one never
		// meets the port of the server before it.
		std::vector<std::string> arguments = {"-startMapServer", "-mapId", mapId, "-mapPort", std::to_string(++port)};
		if (!instanceId.empty())
			arguments.insert(arguments.end(), {"-instanceId", instanceId});
		return cluster.Start(arguments);
	}
	// Launches a server and waits until it lets players in. Tests that expect it to stay closed
	// for a while call Launch instead.
	Server &Start(const std::string &mapId, const std::string &instanceId = {})
	{
		Server &server = Launch(mapId, instanceId);
		// EXPECT, as ASSERT can't be used in a function that returns a value.
		EXPECT_TRUE(cluster.RunUntil([&] { return IsOpen(server); }));
		return server;
	}
	static bool IsOpen(const Server &server) { return server.Map().Spawner().IsReadyToInstantiatePlayers(); }

	// Looks the name up in the content of the current application, which is why the callers run
	// this inside a Do or a PeerScope.
	static Shared<CharacterItem> Item(const std::string &name, std::int16_t amount = 1)
	{
		return CharacterItem::Create(*Application::Current().content.Find<BaseItem>(name), 1, amount);
	}
	static int Total(const std::vector<Shared<CharacterItem>> &items)
	{
		int total = 0;
		for (const auto &item : items)
			total += item->amount;
		return total;
	}
	// Puts up a chest with 50 hit points and adds the wood to the storage that belongs to it. The
	// reference is to the server's own entity, so it must not be used once the building or the
	// server is gone.
	static StorageEntity &BuildChest(Server &server, const std::string &id, std::int16_t wood)
	{
		const PeerScope scope(server.App());
		BuildingSaveData chest;
		chest.id = id;
		chest.dataId = server->content.Template<StorageEntity>("ChestBuilding")->DataId();
		chest.currentHp = 50;
		auto &built = dynamic_cast<StorageEntity &>(*server.Map().Buildings().CreateBuildingEntity(chest, false));
		server.Map().Storages().IncreaseStorageItems(StorageService::IdOf(built), Item("Wood", wood));
		return built;
	}
	// -1 if the server has no such chest.
	static int WoodInChest(Server &server, const std::string &id)
	{
		const auto *chest = server.Map().Buildings().TryGetBuildingEntity<StorageEntity>(id);
		return chest ? Total(server.Map().Storages().GetStorageEntityItems(*chest).Items()) : -1;
	}

	void Sql(const std::string &command) { cluster.Database().AcquireConnection()->Command(command); }
	// Waits for a save that began after this call. A save under way may have taken its copy before
	// the test's last change, so it doesn't count: with 4 landed and one running, the wait is for
	// the 6th, otherwise for the 5th. A timeout ends only this function, not the test that called
	// it.
	void AwaitSave(const Server &server)
	{
		const MapSaver &saves = server.Map().Saves();
		const std::uint64_t wanted = saves.LandedSaves() + (saves.IsSaving() ? 2 : 1);
		ASSERT_TRUE(cluster.RunUntil([&] { return saves.LandedSaves() >= wanted; }));
	}
	// True if the client was disconnected without ever getting a player. False both when it got in
	// and when it is still waiting after the given seconds, so a false result can also show that
	// the server has not decided yet.
	bool IsTurnedAway(Client &client, float seconds = 5.0f)
	{
		return cluster.RunUntil([&] { return !client.Map().IsClient() || client.Player(); }, seconds, 0.1f) &&
			   !client.Player();
	}
	// Counts the lines that contain the text since the fixture was made, not since the last call.
	// Tests that need the lines of one step take the difference of two calls.
	int Logged(const std::string &text)
	{
		const std::lock_guard lock(logMutex);
		return static_cast<int>(
			std::ranges::count_if(lines, [&](const std::string &line) { return line.find(text) != line.npos; }));
	}

	// The mutex, the lines and the listener come before the cluster so that they are destroyed
	// after it: lines logged while the servers shut down still find them alive.
	std::mutex logMutex;
	std::vector<std::string> lines;
	LogListener listener{[this](LogLevel, const std::string &line)
						 {
							 const std::lock_guard lock(logMutex);
							 lines.push_back(line);
						 }};
	int port = 8000;
	TestCluster cluster;
	Server *field;
};

class MapServerOnSqlite : public MapServer
{
protected:
	MapServerOnSqlite() : MapServer(false) {}
};

// Uses MariaDB whatever the settings say, for tests that end and start the database server.
class MapServerOnMariaDb : public MapServer
{
protected:
	MapServerOnMariaDb() : MapServer(true) {}
};

// Takes 30 gold from the character for the bank, and pays out 5.
class GoldSwap final : public SaveOperation
{
public:
	GoldSwap(Player &player, std::function<bool()> verdict)
		: SaveOperation(&player), userId(player.userId), verdict(std::move(verdict))
	{
	}

	// The 30 leave the character here, before anything is written. They must equal what Write
	// banks and PayOut returns, 25 + 5, or gold would appear or vanish.
	bool Begin() override
	{
		GetPlayer()->SetGold(GetPlayer()->Gold() - 30);
		return true;
	}
	void PayOut(IPlayerCharacterData &character) override { character.SetGold(character.Gold() + 5); }
	// The verdict is asked only after the bank has been credited. A verdict that refuses or throws
	// therefore shows whether the 25 already written are taken back.
	bool Write(BaseDatabase &database) override { return database.IncreaseGold(userId, 25).isApplied && verdict(); }
	// Gives back exactly what Begin took. PayOut's 5 are not part of it.
	void Refund(Player &player) override { player.SetGold(player.Gold() + 30); }

private:
	const std::string userId;
	const std::function<bool()> verdict;
};

}

TEST_F(MapServer, ACharacterComesBackAsItLeft)
{
	Client &ada = cluster.Add("Ada");
	Sql("UPDATE userlogin SET gold=70, cash=80, userLevel=2");
	cluster.Enter(ada);
	field->Do(
		[&]
		{
			BasePlayerCharacterEntity &player = *cluster.OnServer(ada);
			const auto pet = CharacterSummon::Create(SummonType::Pet, Item("PetWhistle")->dataId);
			pet->Summon(player, 2, 0.0f);
			player.Summons().Add(pet);
			player.Mount(Item("HorseReins")->GetMountItem()->MountEntity());
			player.SetUserCash(player.UserCash() + 9); // as a kill does
			field->Map().Storages().IncreaseStorageItems({StorageType::Player, ada.userId}, Item("Wood", 4));
		});
	cluster.Run(0.2f);
	// The number of objects with the player, the pet and the mount present. The same number after
	// the return shows that none of them was lost or spawned twice.
	const std::size_t objectsWithAda = field->Do([&] { return field->Map().Spawned().size(); });
	ada.Do([&] { ada.Map().StopClient(); });
	// The character leaves some time after its client. Entering again before the map is empty
	// would not test a load from the database.
	ASSERT_TRUE(cluster.RunUntil([&] { return field->Do([&] { return field->Map().Spawned().empty(); }); }));
	EXPECT_TRUE(field->Map().usersById.empty());

	cluster.Enter(ada);
	const PeerScope scope(field->App());
	BasePlayerCharacterEntity &player = *cluster.OnServer(ada);
	EXPECT_EQ(field->Map().Spawned().size(), objectsWithAda);
	ASSERT_EQ(player.Summons().Count(), 1);
	EXPECT_NE(player.Summons()[0]->CacheEntity(), nullptr);
	EXPECT_EQ(player.Summons()[0]->Level(), 2);
	EXPECT_NE(player.MountDataId(), 0);
	EXPECT_EQ(player.userLevel, 2);
	EXPECT_EQ(ada.Player()->UserGold(), 70);
	// 80 from the table and 9 earned in the world.
	EXPECT_EQ(ada.Player()->UserCash(), 89);
	EXPECT_EQ(Total(field->Map().Storages().storageItems.at({StorageType::Player, ada.userId}).Items()), 4);
	// The cash was compared in memory above; after a save the table must hold the 89 as well.
	AwaitSave(*field);
	EXPECT_EQ(cluster.Database().GetCash(ada.userId), 89);
}

TEST_F(MapServer, PointsInARemovedAttributeAreRefundedOnce)
{
	Client &ada = cluster.Add("Ada");
	// Puts 4 points into an attribute that the content doesn't have.
	Sql("UPDATE characterattribute SET dataId=1, amount=4 WHERE idx=1");
	// The first visit turns the 4 points into stat points. If the row survived that, the second
	// visit would refund it again and show 8.
	for (const char *visit : {"first", "second"})
	{
		SCOPED_TRACE(visit);
		cluster.Enter(ada);
		EXPECT_EQ(ada.Player()->StatPoint(), 4);
		ada.Do([&] { ada.Map().StopClient(); });
		ASSERT_TRUE(cluster.RunUntil([&] { return field->Do([&] { return field->Map().Spawned().empty(); }); }));
	}
}

TEST_F(MapServer, TurnsAwayWhoeverDoesNotBelong)
{
	Client &owner = cluster.Join("Owner");
	// Each case spoils one thing about a client that could otherwise enter, and names the log line
	// that must be the only trace of it.
	const struct
	{
		const char *line;
		std::function<void(Client &)> spoil;
	} cases[] = {
		{"Invalid access token for user: UserOwner", [&](Client &client) { client.userId = owner.userId; }},
		{"Cannot find select character: IdOwner", [&](Client &client) { client.characterId = owner.characterId; }},
		{"Cannot find player character with entity Id: 7",
		 [&](Client &client) { Sql("UPDATE characters SET entityId=7 WHERE id='" + client.characterId + "'"); }},
		{"is on the map Island", [&](Client &client)
		 { Sql("UPDATE characters SET currentMapName='Island' WHERE id='" + client.characterId + "'"); }},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.line);
		Client &stranger = cluster.Add("Stranger" + std::to_string(&c - cases));
		// Taken before the client is spoiled, since the first case overwrites the user id from
		// which the lock's name is made.
		const std::string lock = AccountLock(stranger.userId);
		c.spoil(stranger);
		cluster.BeginEnter(stranger, field);
		EXPECT_TRUE(IsTurnedAway(stranger));
		EXPECT_EQ(Logged(c.line), 1);
		// A refused client must not keep its account locked, or its rightful user would be shut
		// out.
		EXPECT_TRUE(cluster.RunUntil([&] { return cluster.Database().TryLock(lock); }, 1.0f));
	}
	Client &outdated = cluster.Add("Outdated");
	outdated->scenes.MakePersistent(outdated.Make("ValeCart")); // as if its maps had a cart more
	cluster.BeginEnter(outdated, field);
	EXPECT_TRUE(IsTurnedAway(outdated));
	EXPECT_THAT(outdated.dialogs, testing::ElementsAre("Invalid protocol"));
	// The owner is still in the world, though one stranger used their user id and another their
	// character id.
	EXPECT_NE(owner.Player(), nullptr);
}

TEST_F(MapServer, AnAccountIsInOnePlaceAtATime)
{
	Client &first = cluster.Join("Ada");
	field->Do([&] { cluster.OnServer(first)->SetGold(123); });
	// The second login on the same server replaces the first and takes over its unsaved gold, as
	// no save was awaited in between.
	Client &second = cluster.Enter(cluster.AddAgain("Ada"));
	EXPECT_EQ(second.Player()->Gold(), 123);
	EXPECT_FALSE(first.Map().IsClient());

	Server &cave = Start("Cave", "abc");
	Client &third = cluster.AddAgain("Ada");
	// The stored character has to name the instance that the cave server was started with.
	third.Do([&] { cluster.Database().UpdateCharacterInstance(third.characterId, "abc"); });
	cluster.BeginEnter(third, &cave);
	// On another server the login is neither let in nor refused for 29 seconds, and refused within
	// the 5 after that. The account stays with the player who is in the world.
	EXPECT_FALSE(IsTurnedAway(third, 29.0f));
	EXPECT_TRUE(IsTurnedAway(third));
	EXPECT_THAT(third.dialogs, testing::ElementsAre("User already logged in"));

	// Until the last save has landed, however long that takes.
	cluster.BeginEnter(third, &cave);
	// Changed while the third client is already waiting, so the 456 can only reach it through the
	// other server's last save.
	field->Do([&] { cluster.OnServer(second)->SetGold(456); });
	cluster.BreakSaves();
	cluster.Quit(second);
	// The player has quit, but their state isn't stored. Entering now would load the old 123.
	EXPECT_FALSE(cluster.RunUntil([&] { return third.Player() != nullptr; }, 3.0f));
	cluster.MendSaves();
	ASSERT_TRUE(cluster.RunUntil([&] { return third.Player() != nullptr; }));
	EXPECT_EQ(third.Player()->Gold(), 456);

	// An instance has its own start, and stores where the player came from.
	EXPECT_NEAR(third.Player()->Position().z, 40.0f, 0.1f);
	AwaitSave(cave);
	EXPECT_EQ(cluster.StoredCharacter(third)->currentMapName, "Field");
	EXPECT_NEAR(cluster.StoredCharacter(third)->currentPosition.z, 0.0f, 0.1f);
	cluster.Quit(third);
	// The instance stays for a while after its last player has left: it is still there after 29
	// seconds and gone after 32.
	cluster.Run(29.0f, 0.25f);
	EXPECT_EQ(cluster.Instances().size(), 1u);
	cluster.Run(3.0f, 0.25f);
	EXPECT_TRUE(cluster.Instances().empty());
}

TEST_F(MapServer, AFailedReadIsRepeated)
{
	Client &ada = cluster.Add("Ada");
	ada.Do(
		[&]
		{
			cluster.Database().UpdateStorageItems(StorageType::Player, ada.userId, {Item("Wood", 3)});
			cluster.Database().UpdateCharacterInstance(ada.characterId, "abc");
		});
	BuildChest(*field, "chest", 5);
	cluster.Quit(*field);

	Server &cave = Start("Cave", "abc");
	// Launch, because the server must be running but not yet open when the table disappears.
	field = &Launch("Field");
	ASSERT_TRUE(cluster.RunUntil([&] { return field->Map().IsServer(); }));
	// Without the table, both reads of stored items fail: those of the entering player on one
	// server and those of the chest on the other. Neither may go on as if there were no items.
	Sql("ALTER TABLE storageitem RENAME TO away");
	cluster.BeginEnter(ada, &cave);
	EXPECT_FALSE(cluster.RunUntil([&] { return ada.Player() || IsOpen(*field); }, 3.0f));
	Sql("ALTER TABLE away RENAME TO storageitem");
	// Nobody asks again: the client's entry and the server's start go on by themselves once the
	// table is back.
	ASSERT_TRUE(cluster.RunUntil([&] { return ada.Player() && IsOpen(*field); }));
	EXPECT_EQ(Total(cave.Map().Storages().storageItems.at({StorageType::Player, ada.userId}).Items()), 3);
	EXPECT_EQ(WoodInChest(*field, "chest"), 5);
}

TEST_F(MapServer, ACropOutlivesTheServer)
{
	StorageEntity &plot = BuildChest(*field, "plot", 1);
	// Stores the plot in its first state, so that the next save has to notice the two setters and
	// not just a new building.
	AwaitSave(*field);
	plot.SetFarmData("WheatCrop");
	plot.SetProcessingTime(2.0f);
	AwaitSave(*field);
	// Killed, so that the crop can only come from the regular save and not from one at the end.
	cluster.Kill(*field);
	field = &Launch("Field");
	ASSERT_TRUE(cluster.RunUntil([&] { return IsOpen(*field); }));
	const auto *restored = field->Map().Buildings().TryGetBuildingEntity<StorageEntity>("plot");
	ASSERT_TRUE(restored);
	EXPECT_EQ(restored->FarmData(), "WheatCrop");
	EXPECT_EQ(restored->ProcessingTime(), 2.0f);
}

// Runs one swap per case and compares the three places where its gold can be. Starting from 100,
// an applied swap leaves 100 - 30 + 5 = 75 and banks 25; in the other cases the character has its
// 100 back and the bank stays at 0.
TEST_F(MapServer, AnOperationIsStoredOnBothSidesOrOnNeither)
{
	const struct
	{
		const char *what;
		std::function<bool()> verdict;
		bool failsSave;
		SaveResult result;
		// gold is what the player has in the world, storedGold the character's row and bank the
		// user's account. Only the failed save leaves the row at 1, the value stored before the
		// case; a refused operation doesn't keep the character itself from being saved.
		int gold, storedGold, bank;
	} cases[] = {
		{"applied", [] { return true; }, false, SaveResult::Applied, 75, 75, 25},
		{"refused", [] { return false; }, false, SaveResult::Refused, 100, 100, 0},
		{"its own error", []() -> bool { throw DatabaseError("no"); }, false, SaveResult::Failed, 100, 100, 0},
		{"a failed save", [] { return true; }, true, SaveResult::Failed, 100, 1, 0},
	};
	Client &ada = cluster.Join("Ada");
	// At this level the log has the "Saved" lines that are counted below.
	SetLogLevel(LogLevel::Development);
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		BasePlayerCharacterEntity &player = *cluster.OnServer(ada);
		// Stores a value that no successful save in this test leaves behind, so a row that was not
		// written can be told from one that was.
		field->Do([&] { player.SetGold(1); });
		AwaitSave(*field);
		Sql("UPDATE userlogin SET gold=0");
		if (c.failsSave)
			cluster.BreakSaves();
		const auto swap = std::make_shared<GoldSwap>(player, c.verdict);
		const int savedBefore = Logged("Character [IdAda] Saved");
		// Set after the awaited save and just before the operation is added, so the 100 and the
		// swap have to land together.
		field->Do([&] { player.SetGold(100); });
		field->Map().Saves().Add(swap);
		ASSERT_TRUE(cluster.RunUntil([&] { return swap->Result().has_value(); }));
		EXPECT_EQ(swap->Result(), c.result);
		EXPECT_EQ(player.Gold(), c.gold);
		EXPECT_EQ(cluster.StoredCharacter(ada)->gold, c.storedGold);
		EXPECT_EQ(cluster.Database().GetGold(ada.userId), c.bank);
		// One line for a save that landed, even if its operation was refused, and none for a save
		// that failed.
		EXPECT_EQ(Logged("Character [IdAda] Saved") - savedBefore, c.failsSave ? 0 : 1);
	}
	SetLogLevel(LogLevel::Info);
	cluster.MendSaves();

	// One for a player who leaves first takes nothing.
	const auto late = std::make_shared<GoldSwap>(*cluster.OnServer(ada), [] { return true; });
	field->Map().Saves().Add(late);
	bool isSaved = false;
	// The departure is stored with the new map at once, while the swap still waits. It is
	// cancelled, so the gold is still the 100 that the failed save had given back.
	field->Map().Saves().Depart(*cluster.OnServer(ada), {.location = MapLocation{"Island", {1, 2, 3}}},
								[&] { isSaved = true; });
	ASSERT_TRUE(cluster.RunUntil([&] { return isSaved; }));
	EXPECT_EQ(late->Result(), SaveResult::Cancelled);
	EXPECT_EQ(cluster.StoredCharacter(ada)->gold, 100);
	EXPECT_EQ(cluster.StoredCharacter(ada)->currentMapName, "Island");
}

TEST_F(MapServer, WhatAFailedSaveHeldGoesIntoTheNext)
{
	Client &ada = cluster.Join("Ada"), &bo = cluster.Join("Bo");
	const Shared<CharacterItem> whistle = field->Do([&] { return Item("PetWhistle"); });
	field->Do([&] { AddOrSetNonEquipItems(*cluster.OnServer(bo), whistle); });
	BuildChest(*field, "old", 2);
	AwaitSave(*field);

	cluster.BreakSaves();
	field->Do(
		[&]
		{
			DealingCharacterItems offer, counteroffer;
			offer.push_back({0, whistle->Clone()});
			// The whistle goes from Bo to Ada with nothing in return, while nothing can be stored.
			// The trade, the destroyed chest and the new one must all be remembered until a save
			// works.
			ExchangeOffers({*cluster.OnServer(bo), offer, 0}, {*cluster.OnServer(ada), counteroffer, 0});
			field->Map().Buildings().DestroyBuildingEntity("old");
		});
	BuildChest(*field, "new", 7);
	cluster.Run(1.0f);
	// Still the old chest: the save has left nothing half written.
	EXPECT_EQ(cluster.Database().ReadBuildings("FieldScene").at(0).id, "old");
	cluster.MendSaves();
	AwaitSave(*field);
	// Without a last save, what is checked below was written by the one awaited above.
	cluster.Kill(*field);

	// The receiver is written first, and the item keeps its id all the same.
	EXPECT_EQ(cluster.Database().AcquireConnection()->Scalar(
				  "SELECT COUNT(*) FROM characteritem WHERE id=@id AND characterId='IdAda'", {{"@id", whistle->id}}),
			  1);
	// A destroyed building takes its stored items with it, even if the save that was to remove
	// them failed.
	EXPECT_TRUE(cluster.Database().ReadStorageItems(StorageType::Building, "old").empty());
	field = &Start("Field");
	EXPECT_EQ(WoodInChest(*field, "old"), -1);
	EXPECT_EQ(WoodInChest(*field, "new"), 7);
}

TEST_F(MapServer, ACharacterWhoseRowsCantBeWrittenHoldsUpNobodyElse)
{
	Client &ada = cluster.Join("Ada"), &bo = cluster.Join("Bo");
	AwaitSave(*field);
	cluster.BreakSaves("IdAda");
	field->Do([&] { cluster.OnServer(ada)->SetGold(55), cluster.OnServer(bo)->SetGold(60); });
	// Bo's gold is stored although both changed together, and Ada is taken out of the world
	// because her rows can't follow.
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.StoredCharacter(bo)->gold == 60 && !cluster.OnServer(ada); }));
	EXPECT_EQ(Logged("Character [IdAda] can't be written"), 1);
	cluster.BeginEnter(ada, field);
	EXPECT_FALSE(cluster.RunUntil([&] { return cluster.OnServer(ada); }, 3.0f)) << "has traded away what is stored";

	cluster.MendSaves();
	// After 61 seconds with working saves she gets in again, with the 55 that could not be written
	// at first. Her state was kept and not replaced by the older row.
	cluster.Run(61.0f);
	cluster.BeginEnter(ada, field);
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.OnServer(ada); }));
	EXPECT_EQ(cluster.OnServer(ada)->Gold(), 55);

	AwaitSave(*field);
	cluster.BreakSaves("IdAda");
	field->Do([&] { cluster.OnServer(ada)->SetGold(66); });
	ASSERT_TRUE(cluster.RunUntil([&] { return !cluster.OnServer(ada); }));
	cluster.MendSaves();
	// This time there is no wait. The server ends while it still holds the 66, so the save on
	// quitting has to include characters who are no longer in the world.
	cluster.Quit(*field);
	EXPECT_EQ(cluster.StoredCharacter(ada)->gold, 66) << "by the last save";
}

TEST_F(MapServer, AWorldThatThrowsWhileItSpawnsEndsItsServer)
{
	field->Do([&] { field->Map().Abort("bad map"); }); // as the world's spawner does
	ASSERT_TRUE(field->App().IsQuitting());
	EXPECT_EQ(field->Instance().ExitStatus(), 1);
}

TEST_F(MapServer, TheLastSaveWaitsForTheDatabase)
{
	Client &ada = cluster.Join("Ada");
	// Ends the server while saving is broken, and returns its exit status. Another thread mends it
	// after 1.5 seconds, since Shutdown keeps this one busy: a timeout of 20 seconds outlasts the
	// outage, one of 0.5 doesn't.
	const auto quit = [&](int gold, bool isMended)
	{
		AwaitSave(*field);
		cluster.BreakSaves();
		field->Do([&] { cluster.OnServer(ada)->SetGold(gold); });
		field->Map().lastSaveTimeout = isMended ? 20.0 : 0.5;
		// The future of std::async waits in its destructor, so the lambda returns only when the
		// thread is done. Without the variable the wait would come before the shutdown.
		const auto mender = std::async(std::launch::async,
									   [&]
									   {
										   std::this_thread::sleep_for(std::chrono::milliseconds(1500));
										   cluster.MendSaves();
									   });
		field->App().Quit();
		field->Do([&] { field->Instance().Shutdown(); });
		return field->Instance().ExitStatus();
	};
	EXPECT_EQ(quit(5, true), 0);
	EXPECT_EQ(cluster.StoredCharacter(ada)->gold, 5);
	cluster.Quit(*field);
	field = &Start("Field");
	cluster.Enter(ada);
	EXPECT_EQ(quit(7, false), 1);
	// Still the 5 of the first round: the 7 were lost, which the exit status and the log line
	// report.
	EXPECT_EQ(cluster.StoredCharacter(ada)->gold, 5);
	EXPECT_EQ(Logged("The last save failed"), 1);
}

TEST_F(MapServer, AKillCostsTwoSecondsAtMostAndAnEndNothing)
{
	for (const bool isKilled : {true, false})
	{
		SCOPED_TRACE(isKilled);
		Client &player = cluster.Join(isKilled ? "Ada" : "Bo");
		StorageEntity &chest = BuildChest(*field, player.username, 1);
		AwaitSave(*field);
		cluster.OnServer(player)->EquipItems()[0]->exp = 6; // without Dirty, which takes a second to find
		// Before a kill, the direct write gets the second it takes to be found. An orderly end
		// gets no time at all and must find it by itself.
		cluster.Run(isKilled ? 1.1f : 0.0f);
		field->Do(
			[&]
			{
				cluster.OnServer(player)->SetExp(5);
				chest.SetCurrentHp(7);
				field->Map().Storages().IncreaseStorageItems(StorageService::IdOf(chest), Item("Wood", 7));
			});
		if (isKilled)
		{
			// A little more than the two seconds that may be lost; everything changed above must
			// be stored by then.
			cluster.Run(2.1f);
			cluster.Kill(*field);
		}
		else
			cluster.Quit(*field);
		field = &Start("Field");
		EXPECT_EQ(cluster.StoredCharacter(player)->exp, 5);
		EXPECT_EQ(cluster.StoredCharacter(player)->equipItems[0]->exp, 6);
		EXPECT_EQ(field->Map().Buildings().TryGetBuildingEntity(player.username)->CurrentHp(), 7);
		// The one piece the chest was built with and the 7 added later.
		EXPECT_EQ(WoodInChest(*field, player.username), 8);
	}
}

TEST_F(MapServer, ABuildingHasOneOwner)
{
	BuildChest(*field, "home", 1);
	// The twin is only launched, as it must not open while another server has the map. An instance
	// of the same map opens beside it, with its own buildings.
	Server &twin = Launch("Field"), &instance = Start("Field", "abc");
	BuildChest(instance, "camp", 2);
	cluster.Run(3.0f);
	EXPECT_FALSE(IsOpen(twin));
	EXPECT_EQ(WoodInChest(twin, "home"), -1);
	EXPECT_EQ(WoodInChest(instance, "home"), -1);

	// A killed server can't hand anything over, so the twin has to notice by itself that the map
	// is free.
	cluster.Kill(*field);
	ASSERT_TRUE(cluster.RunUntil([&] { return IsOpen(twin); }));
	EXPECT_EQ(WoodInChest(twin, "home"), 1);
	// The camp still belongs to the running instance. Only when that is gone does the next server
	// of the map take it over, as the last line checks.
	EXPECT_EQ(WoodInChest(twin, "camp"), -1);

	cluster.Kill(instance);
	cluster.Kill(twin);
	EXPECT_EQ(WoodInChest(Start("Field"), "camp"), 2);
}

TEST_F(MapServer, LogsASaveThatIsHeldUpAndItsEnd)
{
	Client &ada = cluster.Join("Ada");
	AwaitSave(*field);
	// Runs inside a transaction that has rewritten Ada's row, so the server's own save of her
	// waits until this returns.
	const auto holdUp = [&]
	{
		cluster.Database().UpdateCharacter(*cluster.StoredCharacter(ada));
		// Cleared while a save is stuck, and set again before the next one is awaited.
		cluster.WaitsForJobs() = false;
		field->Do([&] { cluster.OnServer(ada)->SetExp(5); });
		cluster.Run(19.0f);
		EXPECT_EQ(Logged("under way for 20 s"), 0);
		// No warning after 19 seconds, and exactly one after 39, not one for every further step.
		cluster.Run(20.0f);
		return true;
	};
	cluster.Database().Transact(holdUp);
	EXPECT_EQ(Logged("under way for 20 s"), 1);
	cluster.WaitsForJobs() = true;
	AwaitSave(*field);
	EXPECT_EQ(Logged("Saving works again"), 1);
}

// On a full disk, a save that has nothing to write still succeeds.
TEST_F(MapServerOnSqlite, AnOutageLastsUntilWhatFailedIsStored)
{
	Client &ada = cluster.Join("Ada");
	AwaitSave(*field);
	Sql("CREATE TABLE growth (bytes)");
	// Each update of a character now needs 100000 more bytes, so the file must grow. A save that
	// updates no character needs no room and still works.
	Sql("CREATE TRIGGER grow AFTER UPDATE ON characters BEGIN INSERT INTO growth VALUES (zeroblob(100000)); END");
	const auto limitPages = [&](int count)
	{
		// Set through the server's own database, since SQLite keeps this limit per connection and
		// not in the file.
		dynamic_cast<SqlDatabase &>(*field->Instance().Database())
			.AcquireConnection()
			->Command(fmt::format("PRAGMA max_page_count={}", count));
	};
	limitPages(1); // SQLite makes that the present size
	field->Do([&] { cluster.OnServer(ada)->SetExp(5); });
	cluster.Run(5.0f);
	EXPECT_EQ(Logged("The database is away"), 1);
	// Saves without anything to write may have succeeded by now, but Ada's change is still not
	// stored, so the outage isn't over.
	EXPECT_EQ(Logged("The database is back"), 0);
	limitPages(1000000);
	AwaitSave(*field);
	EXPECT_EQ(Logged("The database is back"), 1);
}

TEST_F(MapServerOnMariaDb, PartiesAreFormedAgainAfterTheDatabaseWasAway)
{
	Client &ada = cluster.Join("Ada");
	// Tries to found a party and gives it one second to get its id. The first try must fail and
	// must not keep the second from working.
	const auto isFounded = [&]
	{
		field->Do([&] { field->Map().Parties().CreateParty(*cluster.OnServer(ada), false, false); });
		return cluster.RunUntil([&] { return cluster.OnServer(ada)->PartyId() > 0; }, 1.0f);
	};
	MariaDbServer::Get().End(SIGTERM);
	EXPECT_FALSE(isFounded());
	MariaDbServer::Get().Start();
	EXPECT_TRUE(isFounded());
}

TEST_F(MapServerOnMariaDb, EndsWithoutWritingOnceAnotherHasHadItsLock)
{
	Client &ada = cluster.Join("Ada");
	const auto setExp = [&](int exp) { field->Do([&] { cluster.OnServer(ada)->SetExp(exp); }); };
	const auto restartDatabase = [&]
	{
		MariaDbServer::Get().End(SIGTERM);
		MariaDbServer::Get().Start();
	};
	// A restart ends the server's connection and with it the locks it held. Nobody else takes the
	// account in the meantime, so the server may go on saving.
	restartDatabase();
	setExp(5);
	AwaitSave(*field);

	restartDatabase();
	setExp(9);
	// Here somebody else has the lock for a moment. It is free again at once, so being able to
	// take it is not enough for the server: another may have changed the character, and writing
	// the 9 could undo that.
	ASSERT_TRUE(cluster.Database().TryLock(AccountLock(ada.userId)));
	cluster.Database().Unlock(AccountLock(ada.userId));
	ASSERT_TRUE(cluster.RunUntil([&] { return field->App().IsQuitting(); }));
	EXPECT_EQ(field->Instance().ExitStatus(), 1);
	cluster.Quit(*field);
	EXPECT_EQ(Logged("it ends unsaved"), 1);
	EXPECT_EQ(cluster.StoredCharacter(ada)->exp, 5);
}
}
