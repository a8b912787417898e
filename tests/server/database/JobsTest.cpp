/*
 * Drives database jobs against a SQLite database while a frame loop plays the part of the game.
 * Jobs are started or awaited from a coroutine, and RunUntil runs frames until the results have
 * arrived. The cases cover resuming, telling a failure from an empty answer, and the order of
 * queued writes. Where nothing has to come back to the main loop, a test waits on the job queue
 * instead.
 */
#include "server/database/DatabaseJobs.h"

#include <gmock/gmock.h>

#include "character/StorageId.h"
#include "core/GameInstance.h"
#include "engine/core/TestBench.h"
#include "tests/server/database/Logged.h"
#include "tests/server/database/TestCharacter.h"
#include "tests/server/database/TestDatabase.h"

namespace Talvaro::MMO
{

using testing::ElementsAre;

class JobsTest : public testing::Test
{
protected:
	template <class Condition> void RunUntil(Condition condition)
	{
		// The cap turns a job that does not finish into a failed expectation instead of a hang:
		// 100000 sleeps of 100 microseconds are at least 10 seconds.
		for (int frames = 0; !condition() && frames < 100000; ++frames)
		{
			peer.Frame();
			std::this_thread::sleep_for(std::chrono::microseconds(100));
		}
		EXPECT_TRUE(condition());
	}

	TestPeer peer;
	const std::unique_ptr<SqlDatabase> database = MakeDatabase("SQLite");
};

TEST_F(JobsTest, ResumeWhoWaitsOnTheMainLoop)
{
	database->CreateUserLogin("Ann", "secret");
	std::string user;
	std::vector<int> balances;
	const auto play = [&]() -> Task<>
	{
		user = co_await ValidateUserLoginJob(*database, "Ann", "secret");
		balances.push_back((co_await IncreaseGoldJob(*database, user, 50)).balance);
		// 80 is more than the 50 in the account, so the change is refused without being an error.
		// The callback adds -50 before the coroutine goes on and adds 50.
		const DecreaseGoldJob job(*database, user, 80,
								  [&](const BalanceChange &change) { balances.push_back(-change.balance); });
		job.Start();
		const BalanceChange change = co_await job;
		EXPECT_FALSE(change.isMoved);
		EXPECT_FALSE(job.IsError());
		balances.push_back(change.balance);
	};
	peer.Use();
	const Task<> task = play();
	EXPECT_FALSE(task.IsDone());
	RunUntil([&] { return task.IsDone(); });
	EXPECT_THAT(balances, ElementsAre(50, -50, 50));
}

TEST_F(JobsTest, TellErrorsFromEmptyResults)
{
	database->TakeConnection()->Command("DROP TABLE friend");
	Logged log;
	const ReadFriendsJob job(*database, "ann");
	job.Start();
	RunUntil([&] { return job.Update(); });
	EXPECT_TRUE(job.IsError());
	EXPECT_TRUE(job.Result().empty());
	EXPECT_THAT(log.Problems(),
				ElementsAre("[ThreadedJob] Error occurs on ReadFriendsJob", testing::HasSubstr("friend")));
}

TEST_F(JobsTest, OwnWhatTheyWorkOnAndKeepTheirOrder)
{
	PlayerCharacterData character = MakeCharacter("hero", 0);
	CreateCharacterJob(*database, "user", character).Start();
	for (int number = 1; number <= 50; ++number)
	{
		PlayerCharacterData next = MakeCharacter("hero", number);
		// The changes to the record below come right after Start, when the job may still be
		// queued, so it must hold its own copy.
		UpdateCharacterJob(*database, next).Start();
		// The game goes on with the same records.
		next.equipItems[0]->exp = -1;
		next.nonEquipItems.Clear();
	}
	const ReadCharacterJob read(*database, "user", "hero", {.withSummons = false});
	read.Start();
	database->Jobs().Wait(); // nobody waits for a single one
	ASSERT_TRUE(read.IsDone());
	EXPECT_EQ(NumberOf(*read.Result()), 50);

	// A routine that ends while its job runs takes nothing down with it.
	peer.Use();
	{
		const auto wait = [&]() -> Task<> { co_await FindCharactersJob(*database, "hero"); };
		wait();
		peer = TestPeer();
	}
	database->Close();
	// A job started after Close still has to finish, with an error, or the wait below would not
	// return.
	const GetGoldJob late(*database, "user");
	late.Start();
	database->Jobs().Wait();
	EXPECT_TRUE(late.IsError());
}

}
