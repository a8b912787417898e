// Cluster benchmarks, with 500 players on a map server.

#include <sqlite3.h>

#include "apps/all_classes/AllClasses.h"
#include "benches/ClusterTravel.h"
#include "benches/CrowdedMapServer.h"
#include "engine/core/text/Log.h"
#include "server/mmo/map/SaveBatch.h"
#include "tests/support/TestFolder.h"

using namespace Talvaro;
using namespace Talvaro::MMO;

namespace
{

// Baseline: rewrites stored rows through the SQLite API alone, with the values at hand.
class BareSqliteSave
{
public:
	explicit BareSqliteSave(const std::string &path)
	{
		// Opens a second connection to the file that the server uses. The synchronous setting
		// belongs to a connection, so it has to be made here as well.
		Check(sqlite3_open(path.c_str(), &database));
		Run("PRAGMA synchronous=FULL");
	}
	~BareSqliteSave()
	{
		// The values are copies owned by the steps, while several steps can share a statement, so
		// statements are finalized once from the map. SQLite refuses to close a connection that
		// still has open statements.
		for (const Step &step : steps)
			std::ranges::for_each(step.values, sqlite3_value_free);
		for (const auto &[sql, statement] : statements)
			sqlite3_finalize(statement);
		sqlite3_close(database);
	}

	// Reads the rows as they are stored now, so the character must have been saved before. An
	// unknown id yields no rows and adds no steps.
	void AddCharacter(const std::string &id, bool withItems)
	{
		const std::string columns =
			"dataId, entityId, factionId, characterName, level, exp, currentHp, currentMp, currentPirodo, currentFood, "
			"currentWater, equipWeaponSet, statPoint, skillPoint, gold, currentMapName, currentPositionX, "
			"currentPositionY, currentPositionZ, respawnMapName, respawnPositionX, respawnPositionY, respawnPositionZ, "
			"mountDataId";
		const std::string character = fmt::format(" FROM characters WHERE id='{}'", id);
		// The selected columns are bound in the same order as the placeholders. The id selected
		// after the 24 columns fills the 25th placeholder, in the WHERE clause.
		Add("SELECT " + columns + ", id" + character,
			"UPDATE characters SET (" + columns + ")=(" + Placeholders(24) + ") WHERE id=?");
		if (!withItems)
			return;
		const std::string itemColumns = "id, idx, inventoryType, characterId, dataId, level, amount, equipSlotIndex, "
										"durability, exp, lockRemainsDuration, ammo, sockets";
		// Selecting the id gives exactly one delete step per character. It must be added before
		// the inserts, since Write runs the steps in order and would otherwise delete the rows
		// just written.
		Add("SELECT id" + character, "DELETE FROM characteritem WHERE characterId=?");
		Add(fmt::format("SELECT {} FROM characteritem WHERE characterId='{}'", itemColumns, id),
			"INSERT INTO characteritem (" + itemColumns + ") VALUES (" + Placeholders(13) + ")");
	}

	void Write()
	{
		// Takes the write lock at once instead of at the first update. One transaction holds all
		// steps, so there is a single commit.
		Run("BEGIN IMMEDIATE");
		for (const Step &step : steps)
		{
			// SQLite numbers parameters from 1. Binding copies the value, so the steps can be
			// written again any number of times.
			for (std::size_t i = 0; i < step.values.size(); ++i)
				sqlite3_bind_value(step.statement, static_cast<int>(i) + 1, step.values[i]);
			Check(sqlite3_step(step.statement));
			// A statement has to be reset before the next step can bind new values to it.
			sqlite3_reset(step.statement);
		}
		Run("COMMIT");
	}

private:
	struct Step
	{
		sqlite3_stmt *statement;
		std::vector<sqlite3_value *> values;
	};

	static std::string Placeholders(int count)
	{
		// Placeholders(3) gives "?,?,?".
		std::string text = "?";
		while (--count > 0)
			text += ",?";
		return text;
	}
	// One step for each row of the query.
	void Add(const std::string &query, const std::string &sql)
	{
		// A new map entry starts as null, which marks a statement that is not prepared yet. Equal
		// SQL texts share one statement, so it is prepared only once.
		sqlite3_stmt *&statement = statements[sql], *rows = nullptr;
		if (!statement)
			Check(sqlite3_prepare_v2(database, sql.c_str(), -1, &statement, nullptr));
		Check(sqlite3_prepare_v2(database, query.c_str(), -1, &rows, nullptr));
		while (sqlite3_step(rows) == SQLITE_ROW)
		{
			Step &step = steps.emplace_back(Step{statement, {}});
			// A column's value is valid only until the query moves to its next row, so it has to
			// be duplicated.
			for (int i = 0; i < sqlite3_column_count(rows); ++i)
				step.values.push_back(sqlite3_value_dup(sqlite3_column_value(rows, i)));
		}
		sqlite3_finalize(rows);
	}
	void Check(int result)
	{
		if (result != SQLITE_OK && result != SQLITE_DONE)
			throw std::runtime_error(sqlite3_errmsg(database));
	}
	void Run(const char *sql) { Check(sqlite3_exec(database, sql, nullptr, nullptr, nullptr)); }

	sqlite3 *database = nullptr;
	std::map<std::string, sqlite3_stmt *> statements;
	std::vector<Step> steps;
};

void MeasureSaveFrame(BenchReport &report, CrowdedMapServer &server)
{
	// Leaves the start-up frames out of the samples.
	for (int i = 0; i < 120; ++i)
		server.Frame();
	std::vector<double> all, copying;
	// Runs until 21 frames have started a save, however many frames that takes. A change of the
	// counter during a frame identifies them. They are part of the overall median too.
	while (copying.size() < 21)
	{
		const std::uint64_t saves = server.manager->Saves().StartedSaves();
		all.push_back(server.Frame());
		if (server.manager->Saves().StartedSaves() != saves)
			copying.push_back(all.back());
	}
	report.Add("frame that copies a save / median frame", Median(copying) / Median(all), 1.3);
}

// As in the saves above: everybody has moved, and a fifth have picked something up.
void MeasureSaveWrite(BenchReport &report, CrowdedMapServer &server)
{
	SaveBatch batch;
	// The size is read before the new entry is added, so entries 0, 5, 10 and so on include items:
	// 100 of 500 players.
	for (BasePlayerCharacterEntity *player : server.manager->PlayerCharacters().GetPlayerCharacters())
		batch.characters.push_back({std::make_shared<PlayerCharacterData>(*player),
									batch.characters.size() % 5 == 0
										? CharacterTables{CharacterTable::Row | CharacterTable::Items}
										: CharacterTable::Row});
	const auto write = [&]
	{
		server.database->CommitSave(
			[&](BaseDatabase &database)
			{
				batch.Write(database);
				return true;
			});
	};
	// Stores the rows once, untimed, so that the bare side can read back the very rows that it
	// will rewrite.
	write();
	BareSqliteSave bare(server.database->dbPath);
	for (const CharacterUpdate &update : batch.characters)
		bare.AddCharacter(update.character->id, (update.tables & CharacterTable::Items) != 0);
	report.Compare("writing a save / bare SQLite, the same rows", 1.5, write, [&] { bare.Write(); });
}

void MeasureTravel(BenchReport &report)
{
	const TestFolder folder;
	ClusterTravel cluster(folder / "cluster.sqlite3");
	const auto bareLine = [&] { return cluster.BareLine(); };
	report.CompareMedians(
		"a whisper from map to map / bare ENet", 3.0, [&] { return cluster.Line(ChatChannel::Whisper); }, bareLine,
		101);
	report.CompareMedians(
		"a line to all 500 on another map / bare ENet", 3.0, [&] { return cluster.Line(ChatChannel::Global); },
		bareLine, 101);
	std::vector<double> warps, loads, saves;
	// The three measurements take turns, so that a change in the machine's speed affects their
	// medians alike.
	for (int i = 0; i < 21; ++i)
	{
		warps.push_back(cluster.Warp());
		loads.push_back(cluster.LoadScene());
		saves.push_back(cluster.SaveAndRead());
	}
	std::printf("a warp takes %.1f ms; %.1f of them load the scene, %.2f save and read the character\n",
				Median(warps) * 1e3, Median(loads) * 1e3, Median(saves) * 1e3);
	// With 50 ms for a warp, 44 ms for the scene and 3 ms for saving and reading, the result would
	// be 2.
	report.Add("CPU time that a warp adds to its scene load / save and read",
			   (Median(warps) - Median(loads)) / Median(saves), 3.0);
}
}

int main()
{
	SetLogLevel(LogLevel::Error); // there is no central server, and no controller
	RegisterAllClasses();
	BenchReport report;
	{
		// The block destroys this server and its folder before MeasureTravel starts a cluster of
		// its own.
		const TestFolder folder;
		CrowdedMapServer server(folder / "cluster.sqlite3");
		MeasureSaveFrame(report, server);
		MeasureSaveWrite(report, server);
	}
	MeasureTravel(report);
	return report.Status();
}
