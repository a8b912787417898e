/*
 * Fills a character with odd values and checks that they come back from a save file, a network
 * message, both SQL databases and a map server's autosave. ForEachPlayerValue drives the filling
 * as well as the comparing, so a value added to its list is tested without a change here. The
 * comparison goes through getters of the common interface, which lets a plain record be held
 * against an entity in the world.
 */
#include "character/records/PlayerValues.h"

#include <gtest/gtest.h>

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "session/saves/SaveRecords.h"
#include "tests/support/TestCluster.h"

namespace Talvaro::MMO
{

namespace
{

void MakeOdd(std::string &value, int number)
{
	// Quotes, a semicolon and letters beyond ASCII trip a writer that does not escape or encode
	// its text for SQL or JSON.
	value = fmt::format("O'd;d \"값\" {}", number);
}
void MakeOdd(Vector3 &value, int number)
{
	value = {static_cast<float>(number) + 0.1f, 3e-7f, -static_cast<float>(number)};
}
template <std::integral T> void MakeOdd(T &value, int number)
{
	// The index is the size in bytes: 100 stays 100 in one byte, becomes 10100 in two and 10000300
	// in four, so a column too narrow for the type would lose part of it.
	constexpr int factors[] = {0, 1, 101, 0, 100003}; // fills the type's bytes
	value = static_cast<T>(number * factors[sizeof value]);
}

// Every value differs from all others, and from those for another `first`.
PlayerCharacterData OddCharacter(int first)
{
	PlayerCharacterData character;
	ForEachPlayerValue([&](auto value) { MakeOdd(character.*value.field, first++); });
	// Set last, over the generated id, so that two series share one id and the second can update
	// the first one's row.
	character.id = "Ab3dE9xY";
	return character;
}

template <class T> bool AreEqual(const T &a, const T &b)
{
	return a == b;
}
bool AreEqual(const Vector3 &a, const Vector3 &b)
{
	return glm::distance(a, b) < 0.001f; // a character in the world stands on the ground
}

// `isKept` selects the values that must be equal.
template <class Filter> void ExpectEqual(IPlayerCharacterData &found, IPlayerCharacterData &wanted, Filter isKept)
{
	ForEachPlayerValue(
		[&](auto value)
		{ EXPECT_TRUE(!isKept(value) || AreEqual((found.*value.get)(), (wanted.*value.get)())) << value.name; });
}

// A party or guild knows its members itself.
const auto isOwn = [](const auto &value) { return value.column != PlayerColumn::Loaded || value.name == "id"; };
const auto isSaved = [](const auto &value) { return value.column == PlayerColumn::Saved; };

}

TEST(PlayerValues, SurviveFilesMessagesDatabasesAndAutosaves)
{
	{
		SCOPED_TRACE("save file");
		PlayerCharacterData character = OddCharacter(100), read;
		SaveReader reader(SaveWriter::Write(character));
		reader.ReadRoot(read);
		EXPECT_EQ(reader.Failure(), "");
		ExpectEqual(read, character, isOwn);
	}
	{
		SCOPED_TRACE("wire");
		PlayerCharacterData character = OddCharacter(100), read;
		NetWriter writer;
		character.Serialize(writer);
		NetReader reader(writer.Bytes());
		read.Deserialize(reader);
		ExpectEqual(read, character, isOwn);
	}
	for (const bool usesMariaDb : {false, true})
	{
		SCOPED_TRACE(usesMariaDb ? "MariaDB" : "SQLite");
		TestCluster cluster({.maps = {"Field"}, .usesMariaDb = usesMariaDb});
		PlayerCharacterData character = OddCharacter(100);
		cluster.Database().CreateCharacter("user", character);
		ExpectEqual(*cluster.Database().ReadCharacter("user", character.id), character, isSaved);
		// Other values under the same id: a number or text that the update leaves out would still
		// hold the first series.
		character = OddCharacter(200);
		cluster.Database().UpdateCharacter(character);
		ExpectEqual(*cluster.Database().ReadCharacter("user", character.id), character, isSaved);

		SCOPED_TRACE("autosave");
		TestCluster::Client &ada = cluster.Join("Ada");
		TestCluster::Server &field = *cluster.MapServer("Field");
		MapSaver &saves = field.Map().Saves();
		ASSERT_TRUE(cluster.RunUntil([&] { return !saves.IsSaving(); }));
		PlayerCharacterData odd = OddCharacter(20);
		field.Do(
			[&]
			{
				BasePlayerCharacterEntity &player = *cluster.OnServer(ada);
				odd.id = player.Id();
				odd.dataId = player.DataId();
				odd.currentHp = 40; // alive
				// The three values above must be set before this loop, which would otherwise give
				// the live player another identity or hp.
				ForEachPlayerValue([&](auto value) { (player.*value.set)((odd.*value.get)()); });
				// Where it is and what it is follows from the world.
				odd.entityId = player.EntityId();
				odd.currentMapName = player.CurrentMapName();
				odd.mountDataId = player.MountDataId();
				field.Map().autoSaveDuration = 0.0f;
			});
		// Read after the change, so that the awaited save is one that lands later.
		const std::uint64_t savesBefore = saves.LandedSaves();
		ASSERT_TRUE(cluster.RunUntil([&] { return saves.LandedSaves() > savesBefore; }, 1.0f, 0.0001f));
		ExpectEqual(*cluster.StoredCharacter(ada), odd, isSaved);

		SCOPED_TRACE("player's copy"); // which a guest's game saves
		cluster.Run(0.5f);
		ExpectEqual(*ada.Player(), *cluster.OnServer(ada), isSaved);
	}
}

}
