// MMO database benchmarks: the overhead of a character save over raw SQLite writes, and the main thread cost of a job.

#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <functional>
#include <mutex>
#include <stdexcept>
#include <thread>

#include <ctime>

#include <fmt/core.h>
#include <sqlite3.h>
#include <unistd.h>

#include "benches/BenchReport.h"
#include "engine/core/text/Log.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;
using namespace Talvaro::MMO;

namespace
{

PlayerCharacterData MakeCharacter()
{
	PlayerCharacterData character;
	// The baseline's DELETE statements repeat this id as a literal, so the two must change
	// together; otherwise they would match no rows.
	character.id = "Ab3dE9xY";
	character.characterName = "Hero";
	character.currentMapName = character.respawnMapName = "Town";
	const auto addItems = [&](Records<CharacterItem> &items, int count)
	{
		for (int i = 0; i < count; ++i)
		{
			auto item = std::make_shared<CharacterItem>();
			// The count is part of the id to keep the two lists apart: the first equipped item is
			// item12_0, the first in the bag item40_0.
			item->id = fmt::format("item{}_{}", count, i);
			item->dataId = 1000 + i;
			item->amount = 1;
			item->sockets = {1, 2};
			items.Add(item);
		}
	};
	addItems(character.equipItems, 12);
	addItems(character.nonEquipItems, 40);
	for (int i = 0; i < 20; ++i)
	{
		auto skill = std::make_shared<CharacterSkill>();
		skill->dataId = i;
		character.skills.Add(skill);
	}
	for (int i = 0; i < 10; ++i)
	{
		auto attribute = std::make_shared<CharacterAttribute>();
		attribute->dataId = i;
		character.attributes.Add(attribute);
		auto buff = std::make_shared<CharacterBuff>();
		buff->dataId = i;
		character.buffs.Add(buff);
		auto hotkey = std::make_shared<CharacterHotkey>();
		hotkey->hotkeyId = fmt::format("{}", i);
		character.hotkeys.Add(hotkey);
		auto quest = std::make_shared<CharacterQuest>();
		quest->dataId = i;
		quest->killedMonsters = {{1, i}, {2, i}};
		character.quests.Add(quest);
	}
	return character;
}

// Baseline: deletes and reinserts the rows of a saved character through the SQLite API alone.
class RawSqliteBaseline
{
public:
	// Copies the rows that are in the database at this moment, so the character must have been
	// created before.
	explicit RawSqliteBaseline(const std::string &path)
	{
		Check(sqlite3_open(path.c_str(), &database));
		// SQLite keeps this setting per connection, so it has to be made on this one as well.
		Run("PRAGMA synchronous=FULL");
		for (const char *table :
			 {"characters", "characterattribute", "characterbuff", "characterhotkey", "characteritem", "characterquest",
			  "characterskill", "characterskillusage", "charactersummon"})
		{
			const bool isOwn = std::string(table) == "characters";
			deletions.push_back(
				Prepare(fmt::format("DELETE FROM {} WHERE {}='Ab3dE9xY'", table, isOwn ? "id" : "characterId")));
			sqlite3_stmt *select = Prepare(fmt::format("SELECT * FROM {}", table)), *insert = nullptr;
			while (sqlite3_step(select) == SQLITE_ROW)
			{
				const int count = sqlite3_column_count(select);
				// The INSERT is prepared at a table's first row, when the number of columns is
				// known; three columns give "VALUES (?,?,?)". A table without rows gets only its
				// deletion.
				if (!insert)
				{
					std::string placeholders = "?";
					for (int i = 1; i < count; ++i)
						placeholders += ",?";
					insert = Prepare(fmt::format("INSERT INTO {} VALUES ({})", table, placeholders));
				}
				auto &row = rows.emplace_back(insert, std::vector<sqlite3_value *>()).second;
				for (int i = 0; i < count; ++i)
					row.push_back(sqlite3_value_dup(sqlite3_column_value(select, i)));
			}
			sqlite3_finalize(select);
		}
	}

	// Puts back exactly the rows that it deletes, in one transaction, so it can run any number of
	// times on the same data.
	void Write()
	{
		Run("BEGIN IMMEDIATE");
		for (sqlite3_stmt *deletion : deletions)
			Step(deletion);
		for (const auto &[insert, values] : rows)
		{
			for (std::size_t i = 0; i < values.size(); ++i)
				sqlite3_bind_value(insert, static_cast<int>(i) + 1, values[i]);
			Step(insert);
		}
		Run("COMMIT");
	}

private:
	void Check(int result)
	{
		// SQLITE_DONE counts as success because that is what a finished DELETE or INSERT returns
		// from sqlite3_step.
		if (result != SQLITE_OK && result != SQLITE_DONE)
			throw std::runtime_error(sqlite3_errmsg(database));
	}
	void Run(const char *sql) { Check(sqlite3_exec(database, sql, nullptr, nullptr, nullptr)); }
	sqlite3_stmt *Prepare(const std::string &sql)
	{
		sqlite3_stmt *statement = nullptr;
		Check(sqlite3_prepare_v2(database, sql.c_str(), -1, &statement, nullptr));
		return statement;
	}
	void Step(sqlite3_stmt *statement)
	{
		Check(sqlite3_step(statement));
		// A statement must be reset before it can be bound and run again.
		sqlite3_reset(statement);
	}

	sqlite3 *database = nullptr; // stays open until the program exits
	std::vector<sqlite3_stmt *> deletions;
	std::vector<std::pair<sqlite3_stmt *, std::vector<sqlite3_value *>>> rows;
};

// Baseline: a minimal thread pool.
class PlainPool
{
public:
	PlainPool()
	{
		for (std::thread &thread : threads)
			thread = std::thread([this] { Work(); });
	}
	// Queues one empty task per worker. Each worker quits after taking one, and since the queue is
	// first in, first out, tasks added earlier are taken before the workers stop.
	~PlainPool()
	{
		for (std::size_t i = 0; i < std::size(threads); ++i)
			Add(nullptr);
		for (std::thread &thread : threads)
			thread.join();
	}
	void Add(std::function<void()> task)
	{
		{
			// The lock ends with this block, before the notification, so that the woken worker
			// doesn't run straight into a held mutex.
			const std::lock_guard lock(mutex);
			tasks.push_back(std::move(task));
		}
		wake.notify_one();
	}

private:
	void Work()
	{
		while (true)
		{
			std::unique_lock lock(mutex);
			// The condition covers spurious wakeups, and also tasks that were added while no
			// worker was waiting.
			wake.wait(lock, [this] { return !tasks.empty(); });
			const auto task = std::move(tasks.front());
			tasks.pop_front();
			// Unlocked before the task runs; otherwise the workers could only take turns.
			lock.unlock();
			if (!task)
				return;
			task();
		}
	}
	std::mutex mutex;
	std::condition_variable wake;
	std::deque<std::function<void()>> tasks;
	std::thread threads[3];
};

// Waits for the worker threads to go back to sleep, as they do between server frames.
void LetWorkersIdle()
{
	std::this_thread::sleep_for(std::chrono::microseconds(200));
}

// The count rises only once the job's result has come back, which lets main check that each job
// was completed.
Task<> WaitForGold(BaseDatabase &database, int &done)
{
	co_await GetGoldJob(database, "account");
	++done;
}

}

int main()
{
	SetLogLevel(LogLevel::Warning);
	// Prefer tmpfs: disk latency, which both sides pay, would hide the difference.
	std::string folder = std::filesystem::exists("/dev/shm") ? "/dev/shm/bench-XXXXXX" : "/tmp/bench-XXXXXX";
	// mkdtemp replaces the X's in place, so from here on folder holds the real name.
	if (!mkdtemp(folder.data()))
		return 1;
	// The database path is relative and thus ends up in the temporary folder.
	std::filesystem::current_path(folder);

	BenchReport report;
	{
		SQLiteDatabase database;
		database.dbPath = "./bench.sqlite3";
		database.Initialize();

		PlayerCharacterData character = MakeCharacter();
		database.CreateCharacter("user", character);
		RawSqliteBaseline bare("./bench.sqlite3");
		// Interleave the two and compare the medians.
		std::vector<double> ours, plain;
		for (int i = 0; i < 300; ++i)
		{
			ours.push_back(Measure([&] { database.UpdateCharacter(character); }));
			plain.push_back(Measure([&] { bare.Write(); }));
		}
		// At a ratio of 1 / 0.7, about 1.43, the raw writes make up 70 percent of the time of a
		// save.
		report.Add("character save / raw SQLite writes", Median(ours) / Median(plain), 1 / 0.7);

		TestPeer peer;
		peer.Frame();
		constexpr int frames = 3000; // one job per frame
		const std::string account = "account";
		int done = 0;
		std::vector<double> jobs, tasks;
		PlainPool pool;
		for (int i = 0; i < frames; ++i)
		{
			// Counts the main thread's CPU time alone: here for starting the job, and below for
			// the frame that delivers its result. The worker's query and the waiting in between
			// are left out.
			const double start = MeasureThreadCpu([&] { WaitForGold(database, done); });
			database.Jobs().Wait();
			LetWorkersIdle();
			jobs.push_back(start + MeasureThreadCpu([&] { peer.Frame(); }));

			// The task captures a copy of the account name, so the plain side also pays for
			// handing over an argument.
			tasks.push_back(MeasureThreadCpu([&] { pool.Add([account] { DoNotOptimize(account); }); }));
			LetWorkersIdle();
		}
		// If some results had not arrived, the samples would lack the cost of delivering them.
		if (done != frames)
			return 1;
		report.Add("awaited job / plain thread pool task", Median(jobs) / Median(tasks), 3.0);
	}
	// Leaves the folder before it is removed. The block above has already destroyed the pool and
	// the database.
	std::filesystem::current_path("/");
	std::filesystem::remove_all(folder);
	return report.Status();
}
