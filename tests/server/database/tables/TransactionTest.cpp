/*
 * Checks that transactions land whole or not at all, that named locks have one holder, and that a
 * lost connection leaves a truthful result. Further database objects on the same data, from
 * SecondServerOf, play other servers. Deposit runs a small transaction through the job queue and
 * hands back the finished job, whose result and error kind the tests compare with the gold another
 * object reads. For commits cut off in the middle, CommitCutter relays the socket between a
 * database and MariaDB, so a database connected through it must close before it does.
 */
#include <atomic>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "character/inventory/StorageId.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/mysql/MySQLConnection.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/server/database/support/LogCapture.h"
#include "tests/server/database/support/TestCharacter.h"
#include "tests/server/database/support/TestDatabase.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/RunLength.h"

namespace Talvaro::MMO
{

namespace
{

using ErrorKind = DatabaseError::Kind;

// Another server on the same database. `socket` replaces MariaDB's address.
std::unique_ptr<SqlDatabase> SecondServerOf(SqlDatabase &first, const std::string &socket = {})
{
	if (const auto *file = dynamic_cast<SQLiteDatabase *>(&first))
	{
		auto second = std::make_unique<SQLiteDatabase>();
		second->dbPath = file->dbPath;
		second->Initialize();
		return second;
	}
	auto second = std::make_unique<MySQLDatabase>();
	second->address = socket.empty() ? MariaDbServer::Get().socket : socket;
	second->dbName = static_cast<MySQLDatabase &>(first).dbName;
	second->Initialize();
	return second;
}

// MariaDB frees the locks of a closed connection a moment later.
bool LockSoon(BaseDatabase &database, const std::string &name)
{
	// Up to 2000 tries 5 ms apart, so it gives up after some ten seconds.
	for (int tries = 0; tries < 2000; ++tries, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
		if (database.TryLock(name))
			return true;
	return false;
}

TransactionJob Deposit(BaseDatabase &database, std::int32_t guild)
{
	TransactionJob job(database, [guild](BaseDatabase &in) { return in.IncreaseGuildGold(guild, 10).isApplied; });
	job.Start();
	database.Jobs().Wait();
	return job;
}

// Forwards connections to MariaDB and breaks one at its next COMMIT.
class CommitCutter
{
public:
	// Request drops the COMMIT before MariaDB sees it, so nothing is stored. Answer lets it
	// through and drops the reply, so the change is stored but the client cannot know. Each cut
	// happens once and resets to None.
	enum Cut
	{
		None,
		Request,
		Answer,
	};
	std::atomic<Cut> cut = None;
	std::atomic<bool> staysDownAfterCut = false;
	const std::string socket = WorkFolder() + "/cutter";

	CommitCutter()
	{
		unlink(socket.c_str());
		EXPECT_TRUE(Attach(bind, listener, socket) && listen(listener, 16) == 0);
		acceptor = std::thread(
			[this]
			{
				for (int client; (client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;)
					relays.emplace_back([this, client] { Relay(client); });
			});
	}
	~CommitCutter()
	{
		// Makes the blocked accept4 fail and so ends the acceptor. It is joined first because it
		// alone adds to relays. Each relay then ends when one of its sides closes; an open client
		// would keep the join waiting for ever.
		shutdown(listener, SHUT_RDWR);
		acceptor.join();
		for (std::thread &relay : relays)
			relay.join();
		close(listener);
	}

private:
	static bool Attach(decltype(connect) *function, int handle, const std::string &path)
	{
		sockaddr_un address{.sun_family = AF_UNIX};
		path.copy(address.sun_path, sizeof address.sun_path - 1);
		return function(handle, reinterpret_cast<sockaddr *>(&address), sizeof address) == 0;
	}

	void Relay(int client)
	{
		const int server = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
		pollfd ends[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
		bool isOpen = !isDown && Attach(connect, server, MariaDbServer::Get().socket);
		while (isOpen && poll(ends, 2, -1) > 0)
		{
			// A closed end is reported in revents too; read then gives 0, or -1 raised to 0, and
			// the relay ends.
			const int from = ends[0].revents ? 0 : 1;
			char bytes[4096];
			const auto size = static_cast<std::size_t>(std::max<ssize_t>(read(ends[from].fd, bytes, sizeof bytes), 0));
			// Takes the cut only when the command is COMMIT itself, with the command byte before
			// it, and exchange hands it to a single relay. It relies on the command standing whole
			// at the end of one read.
			const Cut now = std::string_view(bytes, size).ends_with("\3COMMIT") ? cut.exchange(None) : None;
			if (now != Request)
				send(ends[1 - from].fd, bytes, size, MSG_NOSIGNAL);
			// Waits until MariaDB has replied, which shows that the commit is done, and leaves the
			// reply unread.
			if (now == Answer)
				poll(&ends[1], 1, -1);
			if (now != None)
				isDown = staysDownAfterCut.load();
			isOpen = size > 0 && now == None;
		}
		close(client);
		close(server);
	}

	const int listener = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
	std::atomic<bool> isDown = false;
	std::thread acceptor;
	std::vector<std::thread> relays;
};

}

class TransactionTest : public DatabaseTest
{
};
TEST_ON_EACH_DATABASE(TransactionTest);

TEST_P(TransactionTest, StoresATradeOnBothSidesOrOnNeither)
{
	// deleted is never created in the database, so saving it between the other two must store
	// nothing and must not stop them.
	const auto ann = std::make_shared<PlayerCharacterData>(MakeCharacter("ann")),
			   ben = std::make_shared<PlayerCharacterData>(MakeCharacter("ben")),
			   deleted = std::make_shared<PlayerCharacterData>(MakeCharacter("deleted"));
	database.CreateCharacter("user", *ann);
	database.CreateCharacter("user", *ben);
	const std::int32_t guild = database.CreateGuild("Guild", "ann");
	const std::string traded = "characteritem WHERE characterId='ann' AND id='" + ben->nonEquipItems[0]->id + "'";
	ann->nonEquipItems.Add(ben->nonEquipItems[0]);
	ben->nonEquipItems.RemoveAt(0);

	const struct
	{
		// The case that lands has to be last: the others expect the untouched gold of 0 and no
		// traded item.
		const char *what;
		// In the last case the inner Transact returns false and undoes the guild's deletion; the !
		// turns that into true, so the outer transaction commits and the guild has its 5 gold.
		BaseDatabase::SaveWork lastStep;
		bool lands, isError;
	} cases[] = {
		{"refused", [](BaseDatabase &) { return false; }, false, false},
		{"failed", [&](BaseDatabase &in) { return in.CreateCharacter("user", *ann), true; }, false, true},
		{"a savepoint rolls back alone",
		 [&](BaseDatabase &in) { return !in.Transact([&] { return in.DeleteGuild(guild), false; }); }, true, false},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		const TransactionJob job(database,
								 [&](BaseDatabase &in)
								 {
									 in.UpdateCharacters({{ann}, {deleted}, {ben}});
									 in.IncreaseGuildGold(guild, 5);
									 return c.lastStep(in);
								 });
		job.Start();
		database.Jobs().Wait();
		EXPECT_EQ(job.Result(), c.lands);
		EXPECT_EQ(job.IsError() && job.ErrorKind() == ErrorKind::Duplicate, c.isError);
		EXPECT_EQ(Count(traded), c.lands);
		EXPECT_EQ(database.GetGuildGold(guild), c.lands ? 5 : 0);
	}
	EXPECT_EQ(Count("characteritem WHERE characterId='deleted'"), 0);
}

TEST_P(TransactionTest, ServersShareAGuildWithoutDeadlocksOrDoubles)
{
	constexpr int serverCount = 4, itemCount = 24;
	const std::int32_t guild = database.CreateGuild("Guild", "");
	const std::string storage = std::to_string(guild);
	database.UpdateStorageItems(StorageType::Guild, storage, {itemCount, MakeCharacter("any").nonEquipItems[0]});

	std::atomic<int> taken = 0, reruns = 0;
	const auto serve = [&](int number)
	{
		const auto server = SecondServerOf(database);
		std::vector<CharacterUpdate> characters;
		for (int i = 0; i < 4; ++i)
		{
			// Server 1 gets hero1, hero5, hero9 and hero13, so no two servers share a character.
			const std::string id = "hero" + std::to_string(i * serverCount + number);
			characters.push_back({std::make_shared<PlayerCharacterData>(MakeCharacter(id))});
			server->CreateCharacter("user", *characters.back().character);
		}
		for (auto items = server->ReadStorageItems(StorageType::Guild, storage); !items.empty();
			 items = server->ReadStorageItems(StorageType::Guild, storage))
		{
			// Four successful takes in a row share a name, Guild0 for 0 to 3, so the servers race
			// to create the same guild.
			const std::string name = "Guild" + std::to_string(taken / 4);
			// The second call stores the list without its first item only if the storage still
			// holds what was read. A server that lost the race gets false, counts nothing and
			// reads again.
			taken += server->CommitSave(
						 [&, runs = 0](BaseDatabase &in) mutable
						 {
							 reruns += runs++ > 0;
							 in.UpdateCharacters(characters);
							 // The lock comes before the search, or two servers could both find
							 // the name free and both create it.
							 in.LockGuildNames();
							 if (in.FindGuildName(name) == 0)
								 in.CreateGuild(name, "");
							 return true;
						 }) &&
					 server->ReplaceGuildStorageItems(guild, items, {items.begin() + 1, items.end()});
		}
	};
	std::vector<std::future<void>> servers;
	for (int number = 0; number < serverCount; ++number)
		servers.push_back(std::async(std::launch::async, serve, number));
	for (auto &server : servers)
		server.get();
	EXPECT_EQ(taken, itemCount);
	EXPECT_EQ(reruns, 0);
	EXPECT_EQ(Count("guild a, guild b WHERE a.id<b.id AND a.guildName=b.guildName"), 0);
	EXPECT_FALSE(database.ReplaceGuildStorageItems(999, {}, {}));
}

TEST_P(TransactionTest, ALockHasOneHolderAndEndsWithIt)
{
	auto instance = SecondServerOf(database);
	EXPECT_TRUE(instance->TryLock(AccountLock("ann")));
	EXPECT_FALSE(instance->TryLock(AccountLock("ann")));
	// Only the holder can release a lock: this call by the other server changes nothing, as the
	// next line shows.
	database.Unlock(AccountLock("ann"));
	EXPECT_FALSE(database.TryLock(AccountLock("ann")));
	EXPECT_TRUE(database.TryLock(AccountLock("Ann")));
	EXPECT_TRUE(MakeDatabase(GetParam())->TryLock(AccountLock("ann"))); // another game on the same machine
	instance->Unlock(AccountLock("ann"));
	EXPECT_TRUE(database.TryLock(AccountLock("ann")));

	BuildingSaveData building;
	building.currentHp = 1;
	for (const char *id : {"old", "new"})
	{
		building.id = id;
		instance->CreateBuilding("Cave", building);
	}
	EXPECT_TRUE(instance->TryLock(BuildingLock("new")));
	EXPECT_THAT(database.ReadUnownedBuildings("Cave"),
				testing::ElementsAre(testing::Field(&BuildingSaveData::id, "old")));

	// Started while the lock is held: a child that inherited its file or connection could keep it
	// alive after instance is gone.
	const pid_t child = StartProcess({"sleep", "60"}, "sleep.log"); // inherits nothing
	instance = nullptr;
	EXPECT_TRUE(LockSoon(database, BuildingLock("new")));
	database.Unlock(BuildingLock("new"));
	EXPECT_EQ(database.ReadUnownedBuildings("Cave").size(), 2u);
	kill(child, SIGKILL);
	WaitForProcess(child);
}

TEST(SQLiteDatabase, IsReadableByItsOwnerAlone)
{
	using std::filesystem::perms;
	SQLiteDatabase database;
	database.dbPath = WorkFolder() + "/private.sqlite3";
	std::ofstream(database.dbPath).close(); // as an older server left it
	std::filesystem::permissions(database.dbPath, perms{0644});
	database.Initialize();
	database.Close();
	EXPECT_EQ(std::filesystem::status(database.dbPath).permissions(), perms{0600});
	// Next comes a file that the database creates itself. It stays open during the check, since
	// the -wal and -shm files belong to an open database.
	std::filesystem::remove(database.dbPath);
	SQLiteDatabase fresh;
	fresh.dbPath = database.dbPath;
	fresh.Initialize();
	for (const char *end : {"", "-wal", "-shm"})
		EXPECT_EQ(std::filesystem::status(fresh.dbPath + end).permissions(), perms{0600}) << end;
}

TEST(MySQLDatabase, KeepsItsLocksOverARestartUnlessAnotherCameBetween)
{
	const auto lucky = MakeDatabase("MariaDB"), robbed = SecondServerOf(*lucky), other = SecondServerOf(*lucky);
	const std::int32_t guild = lucky->CreateGuild("Guild", "");
	ASSERT_TRUE(lucky->TryLock("a") && robbed->TryLock("b"));
	MariaDbServer::Get().End(SIGTERM);
	EXPECT_EQ(Deposit(*lucky, guild).ErrorKind(), ErrorKind::ConnectionLost);
	MariaDbServer::Get().Start();

	// b is free again afterwards, but another server may have changed its data meanwhile, so
	// robbed must not take it back in silence.
	EXPECT_TRUE(other->TryLock("b"));
	other->Unlock("b");
	EXPECT_TRUE(Deposit(*lucky, guild).Result());
	EXPECT_FALSE(other->TryLock("a"));
	EXPECT_EQ(Deposit(*robbed, guild).ErrorKind(), ErrorKind::LockLost);
	// Giving up the lock does not bring the server back: it goes on refusing to save.
	robbed->Unlock("b");
	EXPECT_EQ(Deposit(*robbed, guild).ErrorKind(), ErrorKind::LockLost);
	EXPECT_EQ(other->GetGuildGold(guild), 10);
}

// A dying server's locks may end before its last commit does.
TEST(MySQLDatabase, AnIdleServerKeepsItsLocks)
{
	if (!IsLongRun())
		GTEST_SKIP() << "takes longer than MariaDB waits for an idle connection";
	const auto idle = MakeDatabase("MariaDB"), other = SecondServerOf(*idle);
	ASSERT_TRUE(idle->TryLock("a"));
	std::this_thread::sleep_for(MySQLConnection::IdleTimeout * 1.5);
	EXPECT_FALSE(other->TryLock("a"));
	EXPECT_TRUE(Deposit(*idle, idle->CreateGuild("Guild", "")).Result());
}

TEST(MySQLDatabase, TakesOverOnlyAfterTheLastSaveOfTheOldOwner)
{
	const auto heir = MakeDatabase("MariaDB"), dying = SecondServerOf(*heir);
	const std::int32_t guild = heir->CreateGuild("Guild", "");
	ASSERT_TRUE(dying->TryLock("a"));
	std::future<std::int32_t> seen;
	dying->CommitSave(
		[&](BaseDatabase &in)
		{
			in.IncreaseGuildGold(guild, 10);
			const auto connection = heir->AcquireConnection();
			const auto holder =
				connection->Scalar("SELECT IS_USED_LOCK(CONCAT('talvaro ', MD5(CONCAT(DATABASE(), '/a'))))");
			connection->Command("KILL " + std::to_string(holder.value()));
			seen =
				std::async(std::launch::async, [&] { return LockSoon(*heir, "a") ? heir->GetGuildGold(guild) : -1; });
			// Gives the heir time to reach for the lock before the commit. 0 in the end would mean
			// that it had read the gold too early, -1 that it never got the lock.
			seen.wait_for(std::chrono::milliseconds(200));
			return true;
		});
	EXPECT_EQ(seen.get(), 10);
}

TEST(MySQLDatabase, FindsOutWhetherACommitLanded)
{
	const auto direct = MakeDatabase("MariaDB");
	const std::int32_t guild = direct->CreateGuild("Guild", "");
	CommitCutter cutter;
	const auto database = SecondServerOf(*direct, cutter.socket);
	for (const auto cut : {CommitCutter::Request, CommitCutter::Answer, CommitCutter::Request})
	{
		const std::int32_t before = direct->GetGuildGold(guild);
		cutter.cut = cut;
		const TransactionJob job = Deposit(*database, guild);
		EXPECT_EQ(cutter.cut, CommitCutter::None);
		// After a lost answer the result must still be true, so the database has to find out over
		// a new connection. Of the three deposits, only the one with its answer cut is stored,
		// which leaves 10.
		EXPECT_EQ(job.Result(), direct->GetGuildGold(guild) > before);
		EXPECT_TRUE(cut == CommitCutter::Answer || job.ErrorKind() == ErrorKind::ConnectionLost);
	}
	EXPECT_EQ(direct->GetGuildGold(guild), 10);

	database->BeginShutdown();
	// Once the cutter refuses new connections too, nobody can be asked, and the job must report
	// CommitUnknown instead of guessing.
	cutter.staysDownAfterCut = true;
	cutter.cut = CommitCutter::Answer;
	EXPECT_EQ(Deposit(*database, guild).ErrorKind(), ErrorKind::CommitUnknown);
}

}
