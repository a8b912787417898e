/*
 * Runs the database layer against real SQLite and MariaDB databases. The fixture gives each test
 * an empty database of its own; a test writes through the game's interface and reads back through
 * it, and turns to Count or plain SQL where the interface would hide what is stored or could not
 * produce the state it needs. Whole characters are compared through the text that Describe gives.
 * Where the backends differ, a test asks GetParam for the expected result.
 */
#include "tests/server/database/support/TestDatabase.h"

#include <future>
#include <limits>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "character/inventory/StorageId.h"
#include "character/records/BuildingSaveData.h"
#include "character/social/GuildData.h"
#include "character/social/PartyData.h"
#include "core/util/GenericUtils.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/tables/StoredGuild.h"
#include "tests/server/database/support/LogCapture.h"
#include "tests/server/database/support/TestCharacter.h"

namespace Talvaro::MMO
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// Creates every TEST_P of this suite once for each backend, under names such as
// Each/DatabaseTest.RoundTripsACharacter/SQLite.
TEST_ON_EACH_DATABASE(DatabaseTest);

namespace
{

// The top of the range for gold, cash, guild gold and guild exp. One more must be refused or
// capped, not wrap to a negative number.
constexpr std::int32_t maxGold = std::numeric_limits<std::int32_t>::max();

// Keeps the order of the members, so a comparison with ElementsAre also checks how a query sorts.
std::vector<std::string> Names(const std::vector<SocialCharacterData> &members)
{
	std::vector<std::string> names;
	for (const SocialCharacterData &member : members)
		names.push_back(member.characterName);
	return names;
}

}

// --- accounts

TEST_P(DatabaseTest, LogsInWithTheRightPasswordOnly)
{
	database.CreateUserLogin("Ann", "secret");
	// Login answers with the user's id, which the later calls take in place of the name. An empty
	// string means that it was refused.
	const std::string id = database.ValidateUserLogin("Ann", "secret");
	EXPECT_THAT(id, SizeIs(8));
	EXPECT_EQ(database.ValidateUserLogin("Ann", "Secret"), "");
	// The quotes must be compared as part of the name and not end the text in the query.
	EXPECT_EQ(database.ValidateUserLogin("Ann' OR '1'='1", "secret"), "");
	// Names are searched without regard to case, so "aNN" counts as taken once "Ann" exists, but %
	// is an ordinary character and no wildcard.
	EXPECT_EQ(database.FindUsername("aNN"), 1);
	EXPECT_EQ(database.FindUsername("A%"), 0);
	EXPECT_THROW(database.CreateUserLogin("Ann", "other"), DatabaseError);
	EXPECT_EQ(Count("userlogin WHERE password LIKE '%secret%'"), 0);

	// No token has been stored yet, and an empty one must not match that state.
	EXPECT_FALSE(database.ValidateAccessToken(id, ""));
	database.UpdateAccessToken(id, "aToken");
	EXPECT_TRUE(database.ValidateAccessToken(id, "aToken"));
	// The column holds a text of 22 characters that does not contain the token, so reading the
	// table does not reveal it.
	EXPECT_EQ(Count("userlogin WHERE accessToken NOT LIKE '%aToken%' AND LENGTH(accessToken)=22"), 1);
	EXPECT_FALSE(database.ValidateAccessToken(id, "atoken"));
	EXPECT_FALSE(database.ValidateAccessToken("", "aToken"));
	database.UpdateAccessToken(id, ""); // logged out
	// After logout the old token fails, and so do the empty one and a space. A comparison that
	// pads with spaces, as MariaDB's usual collations do, would take " " for the stored empty
	// text.
	for (const char *token : {"aToken", "", " "})
		EXPECT_FALSE(database.ValidateAccessToken(id, token)) << '"' << token << '"';
}

TEST_P(DatabaseTest, ReplacesAnOldPasswordDigestAtTheNextLogin)
{
	database.CreateUserLogin("Ann", "anything");
	const std::string digest = GenericUtils::GetMD5("secret");
	// Puts the old form of the password straight into the table, as the interface has no way to
	// write it. No WHERE is needed with a single user.
	database.AcquireConnection()->Run("UPDATE userlogin SET password=@password", {{"@password", digest}});

	EXPECT_EQ(database.ValidateUserLogin("Ann", digest), ""); // a leaked digest is not a valid password
	// A refused login must leave the digest as it is; the accepted one below replaces it.
	EXPECT_EQ(Count("userlogin WHERE password='" + digest + "'"), 1);
	EXPECT_NE(database.ValidateUserLogin("Ann", "secret"), "");
	EXPECT_EQ(Count("userlogin WHERE password='" + digest + "'"), 0);
	// The second login runs against the replaced value, which must still accept the same password.
	EXPECT_NE(database.ValidateUserLogin("Ann", "secret"), "");
}

TEST_P(DatabaseTest, KeepsBalancesInTheirRange)
{
	database.CreateUserLogin("Ann", "secret");
	const std::string id = database.ValidateUserLogin("Ann", "secret");
	const std::int32_t guild = database.CreateGuild("Guild", "leader");
	// The same steps run on three balances, so the functions are kept in a table. The lambdas
	// refer to id and guild, which outlive it.
	const struct
	{
		const char *what;
		std::function<BalanceChange(std::int32_t)> increase, decrease;
		std::function<std::int32_t()> get;
	} balances[] = {
		{"gold", [&](auto amount) { return database.IncreaseGold(id, amount); },
		 [&](auto amount) { return database.DecreaseGold(id, amount); }, [&] { return database.GetGold(id); }},
		{"cash", [&](auto amount) { return database.IncreaseCash(id, amount); },
		 [&](auto amount) { return database.DecreaseCash(id, amount); }, [&] { return database.GetCash(id); }},
		{"guild gold", [&](auto amount) { return database.IncreaseGuildGold(guild, amount); },
		 [&](auto amount) { return database.DecreaseGuildGold(guild, amount); },
		 [&] { return database.GetGuildGold(guild); }},
	};
	// The steps build on each other: each starts from the balance that the one before left. From
	// 0, taking 1 is refused, adding 100 gives 100, taking 101 is refused and taking 100 gives 0
	// again. Adding 0 counts as applied. At maxGold one more is refused, and a negative amount is
	// refused in both directions, so it can't turn a decrease into an increase.
	const struct
	{
		bool isIncrease;
		std::int32_t amount, balance;
		bool isApplied;
	} steps[] = {
		{false, 1, 0, false},      {true, 100, 100, true},      {false, 101, 100, false},
		{false, 100, 0, true},     {true, 0, 0, true},          {true, maxGold, maxGold, true},
		{true, 1, maxGold, false}, {false, -1, maxGold, false}, {false, maxGold, 0, true},
		{true, -1, 0, false},
	};
	for (const auto &balance : balances)
		for (const auto &step : steps)
		{
			SCOPED_TRACE(std::string(balance.what) + (step.isIncrease ? " +" : " -") + std::to_string(step.amount));
			const BalanceChange change = (step.isIncrease ? balance.increase : balance.decrease)(step.amount);
			// A refused change must still report the balance that is really there.
			EXPECT_EQ(change.balance, step.balance);
			EXPECT_EQ(change.isApplied, step.isApplied);
			EXPECT_EQ(balance.get(), step.balance);
		}
	EXPECT_EQ(database.GetGold("nobody"), 0);
	// For an unknown user the reported balance is the sum 0 + 5 although nothing was stored, so a
	// caller has to look at isApplied.
	EXPECT_EQ(database.IncreaseGold("nobody", 5).balance, 5);
	EXPECT_FALSE(database.IncreaseGold("nobody", 5).isApplied);
	const int invalid = GetParam() == std::string("SQLite") ? 200 : -1; // MariaDB's column holds no more than 127
	// Levels 0 and 127 come back as stored; a value outside that range is read as 0, the lowest
	// level, and not as a high one.
	for (const auto &[stored, level] : {std::pair(0, 0), {127, 127}, {invalid, 0}})
	{
		database.AcquireConnection()->Run("UPDATE userlogin SET userLevel=@level", {{"@level", stored}});
		EXPECT_EQ(database.GetUserLevel(id), level);
	}
}

// --- characters

TEST_P(DatabaseTest, ASearchAndASaveDontWaitForEachOther)
{
	PlayerCharacterData character = MakeCharacter("Ab3dE9xY", 1);
	database.CreateCharacter("user", character);
	// Declared outside the block because a future from std::async waits in its destructor. Inside,
	// a search blocked by the transaction would be waited for while the transaction is still open,
	// and the test would hang instead of failing.
	std::future<std::vector<SocialCharacterData>> search;
	{
		const auto connection = database.AcquireConnection();
		const SqlConnection::Transaction save(*connection);
		// Leaves an uncommitted change on the table that the search reads from another thread.
		connection->Run("UPDATE characters SET gold=5");
		search = std::async(std::launch::async, [&] { return database.FindCharacters(""); });
		// The 20 seconds are only an upper limit; the wait ends as soon as the search is done.
		EXPECT_EQ(search.wait_for(std::chrono::seconds(20)), std::future_status::ready);
	}
	EXPECT_THAT(search.get(), SizeIs(1));
}

TEST_P(DatabaseTest, RoundTripsACharacter)
{
	PlayerCharacterData character = MakeCharacter("Ab3dE9xY", 1);
	database.CreateCharacter("user", character);
	Shared<PlayerCharacterData> read = database.ReadCharacter("user", "Ab3dE9xY");
	ASSERT_TRUE(read);
	// The text leaves out lastUpdate, hence the separate check that follows.
	EXPECT_EQ(Describe(*read), Describe(character));
	EXPECT_NE(read->lastUpdate, 0);
	// The row ids are built from the character, the type's name and, for a buff, its dataId. The
	// summon's ends in 0 although its dataId is 50.
	EXPECT_EQ(Count("characterbuff WHERE id='Ab3dE9xY_SkillBuff_-1500'"), 1);
	EXPECT_EQ(Count("charactersummon WHERE id='Ab3dE9xY_Pet_0'"), 1);

	// The same id with another number changes values in nearly every table. Records left over from
	// the first save would appear as additional lines in the text.
	character = MakeCharacter("Ab3dE9xY", 2);
	database.UpdateCharacter(character);
	read = database.ReadCharacter("user", "Ab3dE9xY");
	EXPECT_EQ(Describe(*read), Describe(character));

	// A character is found only under its own user and with the exact case of its id.
	EXPECT_FALSE(database.ReadCharacter("other", "Ab3dE9xY"));
	EXPECT_FALSE(database.ReadCharacter("user", "ab3de9xy"));

	// The subset that the character list shows.
	PlayerCharacterData second = MakeCharacter("second", 3);
	database.CreateCharacter("user", second);
	// Makes the first character the older one by a wide margin, as both were saved within moments.
	// The list must then put "second" first.
	database.AcquireConnection()->Command("UPDATE characters SET updateAt='2020-01-01 00:00:00' WHERE id='Ab3dE9xY'");
	const auto list = database.ReadCharacters("user");
	ASSERT_THAT(list, SizeIs(2));
	EXPECT_EQ(list[0]->id, "second");
	// The date set above, in milliseconds since the start of year 1, exceeds 32 bits, so its low
	// 32 bits are compared.
	EXPECT_EQ(list[1]->lastUpdate, static_cast<std::int32_t>(63713433600000));
	// The list shows worn items, such as the helmet and the ring, but leaves the bag unread.
	EXPECT_EQ(list[1]->equipItems.Count(), 2);
	EXPECT_EQ(list[1]->nonEquipItems.Count(), 0);
	EXPECT_THAT(database.ReadCharacters("other"), IsEmpty());

	EXPECT_EQ(database.FindCharacterName(second.characterName), 1);
	// The search matches within a name: "seco" stands after the Korean word that MakeCharacter
	// puts in front.
	EXPECT_THAT(Names(database.FindCharacters("seco")), ElementsAre(second.characterName));

	database.DeleteCharacter("other", "Ab3dE9xY");
	// Deleting for the wrong user must touch nothing. The eight items are one sword, two worn
	// items and five in the bag.
	EXPECT_EQ(Count("characteritem WHERE characterId='Ab3dE9xY'"), 8);
	database.DeleteCharacter("user", "Ab3dE9xY");
	for (const char *table : {"characterattribute", "characterbuff", "characterhotkey", "characteritem",
							  "characterquest", "characterskill", "characterskillusage", "charactersummon"})
		EXPECT_EQ(Count(table + std::string(" WHERE characterId='Ab3dE9xY'")), 0) << table;
	EXPECT_FALSE(database.ReadCharacter("user", "Ab3dE9xY"));
	EXPECT_TRUE(database.ReadCharacter("user", "second"));
}

TEST_P(DatabaseTest, StoresNamesVerbatimOrRejectsThem)
{
	using namespace std::string_literals;
	// Quotes and a comment sign, the wildcards of LIKE with a backslash, a zero byte, Korean text,
	// and a name of 1,048,576 characters. The s suffix keeps the zero byte; without it the string
	// would end after the "a".
	const std::string names[] = {"O'Brien\"; DROP TABLE characters;--", "100 %_\\", "a\0b"s, "한글",
								 std::string(1 << 20, 'x')};
	int number = 0, refused = 0;
	for (const std::string &name : names)
	{
		const std::string id = std::to_string(++number);
		PlayerCharacterData character = MakeCharacter(id);
		character.characterName = character.respawnMapName = name;
		// A hotkey with an overlong relateId is dropped when saving, which would make the texts
		// differ. The cut to 100 bytes leaves the name and the map to be tested.
		character.hotkeys[0]->relateId = name.substr(0, 100);
		try
		{
			database.CreateCharacter("user", character);
			EXPECT_EQ(Describe(*database.ReadCharacter("user", id)), Describe(character));
		}
		catch (const DatabaseError &)
		{
			++refused;
			// A refused character must be absent as a whole, not stored in part.
			EXPECT_FALSE(database.ReadCharacter("user", id));
		}
	}
	EXPECT_EQ(refused, GetParam() == std::string("SQLite") ? 0 : 1); // the last one
	// Each of these would match a stored name if % or _ worked as a wildcard. The exact name below
	// is found.
	for (const char *free : {"O'Brien%", "1__ %_\\", "100 %_"})
		EXPECT_EQ(database.FindCharacterName(free), 0) << free;
	EXPECT_EQ(database.FindCharacterName("100 %_\\"), 1);
	EXPECT_THAT(Names(database.FindCharacters("_\\")), ElementsAre("100 %_\\"));
}

// A failing save would fail again every two seconds, and the player would lose all progress since the last good one.
TEST_P(DatabaseTest, SavesDespiteDuplicateRecords)
{
	PlayerCharacterData other = MakeCharacter("other"), character = MakeCharacter("mine");
	database.CreateCharacter("user", other);
	// One id belongs to another character's ring, the other occurs twice within this character.
	// Both items must survive, as dropping one would cost the player an item.
	character.equipItems[0]->id = "otherring";
	character.equipItems[1]->id = character.nonEquipItems[0]->id;
	// Usages 1 and 2 are both of type Skill, so an equal dataId gives them the same key. The same
	// is done below to two buffs and two hotkeys; of such a pair one record remains.
	character.skillUsages[1]->dataId = character.skillUsages[2]->dataId;
	character.buffs[0]->type = character.buffs[1]->type;
	character.hotkeys[0]->hotkeyId = character.hotkeys[1]->hotkeyId;
	LogCapture log;
	database.CreateCharacter("user", character);
	// Only the two items are reported; the merged usages, buffs and hotkeys leave no entry in the
	// log.
	EXPECT_THAT(log.Problems(), ElementsAre(HasSubstr("otherring"), HasSubstr("minebag0")));

	const Shared<PlayerCharacterData> read = database.ReadCharacter("user", "mine");
	EXPECT_EQ(read->equipItems.Count(), 2);
	EXPECT_EQ(read->nonEquipItems.Count(), 5);
	ASSERT_EQ(read->skillUsages.Count(), 2);
	EXPECT_EQ(*read->skillUsages[1], *character.skillUsages[2]); // the later one
	EXPECT_EQ(read->buffs.Count(), 2);
	EXPECT_EQ(read->hotkeys.Count(), 2);
	// The ring stays with the character that had it first.
	EXPECT_EQ(database.ReadCharacter("user", "other")->equipItems[1]->id, "otherring");
}

TEST_P(DatabaseTest, ComparesIdsBytewise)
{
	database.CreateUserLogin("Ann", "secret");
	const std::string user = database.ValidateUserLogin("Ann", "secret");
	database.UpdateAccessToken(user, "token");
	PlayerCharacterData character = MakeCharacter("one");
	database.CreateCharacter(user, character);
	BuildingSaveData hut;
	hut.id = "hut";
	// A building without hit points is not read back, so the hut needs one to appear below.
	hut.currentHp = 1;
	database.CreateBuilding("Vale", hut);
	// The trailing space makes this the id of nobody, so the friend list below must stay empty.
	database.CreateFriend("ben", "one ");

	// The exact id works, so the refusals that follow come from the added space alone. Collations
	// that ignore case or trailing spaces would accept them.
	ASSERT_TRUE(database.ValidateAccessToken(user, "token"));
	EXPECT_FALSE(database.ValidateAccessToken(user + " ", "token"));
	EXPECT_FALSE(database.IncreaseGold(user + " ", 5).isApplied);
	EXPECT_FALSE(database.ReadCharacter(user + " ", "one"));
	EXPECT_FALSE(database.ReadCharacter(user, "one "));
	EXPECT_THAT(database.ReadFriends("ben"), IsEmpty());
	EXPECT_THAT(database.ReadBuildings("vale"), IsEmpty());
	EXPECT_EQ(database.ReadBuildings("Vale").size(), 1u);
}

TEST_P(DatabaseTest, SavesWhateverAClientPutsIntoACharacter)
{
	PlayerCharacterData character = MakeCharacter("one", 7);
	// NaN and infinity are not values that every column can hold. They are read back as 0, and the
	// rest of the character is saved.
	character.currentPosition.x = std::numeric_limits<float>::quiet_NaN();
	character.equipItems[0]->durability = std::numeric_limits<float>::infinity();
	character.hotkeys.Clear();
	// Besides the first there are an id that differs only by a space, texts of 101 characters and
	// bytes that are not valid UTF-8: 0xFF does not occur in it, and ED A0 80 would encode a
	// surrogate. Those hotkeys are left out, and the save itself must succeed.
	const std::pair<std::string, std::string> hotkeys[] = {
		{"1", "kept"},        {"1 ", "a"}, {std::string(101, 'x'), "a"}, {"\xff", "a"}, {"2", std::string(101, 'x')},
		{"3", "\xed\xa0\x80"}};
	for (const auto &[hotkeyId, relateId] : hotkeys)
	{
		const auto hotkey = std::make_shared<CharacterHotkey>();
		hotkey->hotkeyId = hotkeyId;
		hotkey->relateId = relateId;
		character.hotkeys.Add(hotkey);
	}
	database.CreateCharacter("user", character);

	const auto read = database.ReadCharacter("user", "one");
	EXPECT_EQ(read->currentPosition.x, 0.0f);
	EXPECT_EQ(read->equipItems[0]->durability, 0.0f);
	ASSERT_EQ(read->hotkeys.Count(), 1);
	EXPECT_EQ(read->hotkeys[0]->relateId, "kept");
}

TEST_P(DatabaseTest, ReadsSeeEarlierWritesOfOtherKeys)
{
	PlayerCharacterData character = MakeCharacter("one");
	database.CreateCharacter("user", character);
	// A wrong order could come out right by chance, so it is tried 20 times, with a new party and
	// a new amount of gold that show a stale read.
	for (int round = 1; round <= 20; ++round)
	{
		const std::int32_t party = database.CreateParty(true, true, "leader");
		database.UpdateCharacterParty("one", party);
		character.gold = round;
		// Both writes concern the character "one", while the reads ask for a party and for a user.
		// Ordering only the jobs that share a key would let the reads overtake the writes.
		UpdateCharacterJob(database, character).Start();
		SetCharacterPartyJob(database, "one", 0).Start();
		const ReadPartyJob readParty(database, party);
		readParty.Start();
		const ReadCharactersJob readList(database, "user");
		readList.Start();
		// The results may be looked at only after the jobs have ended.
		database.Jobs().Wait();
		ASSERT_FALSE(readParty.Result()->IsMember("one"));
		ASSERT_EQ(readList.Result()->front()->gold, round);
	}
}

TEST_P(DatabaseTest, ReportsFailedSaves)
{
	PlayerCharacterData character = MakeCharacter("one", 1);
	database.CreateCharacter("user", character);
	// The trigger makes the quests fail while the other tables still accept their rows, so the
	// save breaks off partway.
	database.AcquireConnection()->Command(
		GetParam() == std::string("SQLite")
			? "CREATE TRIGGER refuse BEFORE INSERT ON characterquest BEGIN SELECT RAISE(ABORT, 'no'); END"
			: "CREATE TRIGGER refuse BEFORE INSERT ON characterquest FOR EACH ROW SIGNAL SQLSTATE '45000'");
	PlayerCharacterData next = MakeCharacter("one", 2);
	EXPECT_THROW(database.UpdateCharacter(next), DatabaseError);
	// Quests, gold and items come from different tables, and each must still show save 1: the
	// failed save is undone as a whole.
	const auto read = database.ReadCharacter("user", "one");
	EXPECT_EQ(read->quests[0]->killedMonsters, character.quests[0]->killedMonsters);
	EXPECT_EQ(read->gold, 1);
	EXPECT_EQ(read->equipItems[0]->exp, 1);

	PlayerCharacterData other = MakeCharacter("two");
	EXPECT_THROW(database.CreateCharacter("user", other), DatabaseError);
	EXPECT_FALSE(database.ReadCharacter("user", "two"));
}

// Hooks swallow an extension's exception, but this one has aborted the whole transaction.
TEST(MySQLDatabase, RetriesAfterASwallowedConflict)
{
	const auto database = MakeDatabase("MariaDB");
	// Fails the first insert with MariaDB's deadlock error. The user variable belongs to the
	// session and is not undone by a rollback, so the next insert on the same connection passes.
	database->AcquireConnection()->Command(
		"CREATE TRIGGER deadlock BEFORE INSERT ON friend FOR EACH ROW IF @isSecond IS NULL THEN "
		"SET @isSecond=1; SIGNAL SQLSTATE '40001' SET MYSQL_ERRNO=1213; END IF");
	int tries = 0;
	// The function hides the error, so the transaction can't learn of it from an exception. It
	// must notice the conflict in another way and run the function again instead of committing.
	database->RunInTransaction(
		[&](SqlConnection &connection)
		{
			++tries;
			try
			{
				connection.Run("INSERT INTO friend (characterId1, characterId2) VALUES ('ann', 'ben')");
			}
			catch (const DatabaseError &)
			{
			}
		});
	EXPECT_EQ(tries, 2);
}

// --- friends, parties, guilds

TEST_P(DatabaseTest, StoresFriendsPartiesAndGuilds)
{
	for (const char *id : {"ann", "ben", "cid"})
	{
		PlayerCharacterData character = MakeCharacter(id);
		character.characterName = id;
		database.CreateCharacter("user", character);
	}

	// Of these five calls two leave a row: the repeated "cid" adds none, "%" is no character, and
	// nobody befriends themselves.
	database.CreateFriend("ann", "cid");
	database.CreateFriend("ann", "ben");
	database.CreateFriend("ann", "cid");
	database.CreateFriend("ann", "%");
	database.CreateFriend("ann", "ann");
	EXPECT_EQ(Count("friend"), 2);
	// Sorted by name, since "cid" was added first. Friendship goes one way: "cid" has no friends
	// by this.
	EXPECT_THAT(Names(database.ReadFriends("ann")), ElementsAre("ben", "cid"));
	EXPECT_THAT(database.ReadFriends("cid"), IsEmpty());
	database.DeleteFriend("ann", "%");
	database.DeleteFriend("ann", "ben");
	EXPECT_THAT(Names(database.ReadFriends("ann")), ElementsAre("cid"));

	// Written as SQL because the interface refuses such rows. The statement adds one friend who
	// doesn't exist, "ben" himself and 999 times "ann": 1001 rows, of which 1000 are read as
	// friends, and that is the limit.
	std::string friends = "INSERT INTO friend (characterId1, characterId2) VALUES ('ben', 'deleted'), ('ben', 'ben')";
	for (int i = 1; i < 1000; ++i)
		friends += ", ('ben', 'ann')";
	database.AcquireConnection()->Command(friends);
	EXPECT_FALSE(database.CreateFriend("ben", "cid")) << "there is no room for another";
	EXPECT_EQ(database.ReadFriends("ben").size(), 1000u);
	// Leaves 999 readable friends and the row of the deleted one. If that row counted, there would
	// still be no room.
	database.DeleteFriend("ben", "ben");
	EXPECT_TRUE(database.CreateFriend("ben", "cid")) << "a deleted character takes no room";
	EXPECT_EQ(Names(database.ReadFriends("ben")).back(), "cid");

	const std::int32_t party = database.CreateParty(true, false, "ann"),
					   other = database.CreateParty(false, true, "cid");
	ASSERT_GT(party, 0);
	EXPECT_EQ(other, party + 1);
	database.UpdateCharacterParty("ben", party);
	database.UpdatePartyLeader(party, "ben");
	database.UpdateParty(party, true, true);
	const Shared<PartyData> readParty = database.ReadParty(party);
	ASSERT_TRUE(readParty);
	EXPECT_TRUE(readParty->shareItem);
	EXPECT_TRUE(readParty->IsLeader("ben"));
	// The new leader "ben" comes before "ann", so the members are not listed by name.
	EXPECT_THAT(Names(readParty->GetMembers()), ElementsAre("ben", "ann"));
	database.DeleteParty(party);
	EXPECT_FALSE(database.ReadParty(party));
	// Ending the party frees "ann" and "ben"; "cid" still leads the other one.
	EXPECT_EQ(Count("characters WHERE partyId=0"), 2);

	const std::int32_t guild = database.CreateGuild("The \"Guild\"", "ann");
	database.UpdateCharacterGuild("ben", guild, 2);
	database.UpdateGuildMemberRole("ben", 1);
	database.UpdateGuildMessage(guild, "안녕; DROP TABLE guild;");
	// Writing role 1 twice must replace the first version, and so must the two levels of skill 5
	// below. The last argument there is the number of skill points left, hence 8.
	database.UpdateGuildRole(guild, 1, "Old", false, false, 1);
	database.UpdateGuildRole(guild, 1, "Officer", true, false, 90);
	database.UpdateGuildSkillLevel(guild, 5, 1, 9);
	database.UpdateGuildSkillLevel(guild, 5, 2, 8);
	database.IncreaseGuildGold(guild, 70);
	const Shared<StoredGuild> stored = database.ReadStoredGuild(guild);
	ASSERT_TRUE(stored);
	EXPECT_EQ(stored->guildName, "The \"Guild\"");
	EXPECT_EQ(stored->guildMessage, "안녕; DROP TABLE guild;");
	EXPECT_EQ(stored->gold, 70);
	EXPECT_EQ(stored->skillPoint, 8);
	EXPECT_THAT(stored->roles, ElementsAre(std::pair(std::uint8_t{1}, GuildRoleData{"Officer", true, false, 90})));
	EXPECT_THAT(stored->skillLevels, ElementsAre(std::pair(5, std::int16_t{2})));
	EXPECT_THAT(stored->members, SizeIs(2));
	EXPECT_EQ(database.FindGuildName("the \"guild\""), 1);
	EXPECT_EQ(database.FindGuildName("The \"guild_"), 0);
	database.UpdateGuildLeader(guild, "ben");
	EXPECT_EQ(database.ReadStoredGuild(guild)->leaderId, "ben");
	database.DeleteGuild(guild);
	EXPECT_FALSE(database.ReadStoredGuild(guild));
	// The two members are free again, and "cid" was in no guild.
	EXPECT_EQ(Count("characters WHERE guildId=0"), 3);
}

TEST_P(DatabaseTest, ANewGuildHasNothingOfAnEndedOne)
{
	const auto items = MakeCharacter("a").nonEquipItems.Items();
	// Relies on guild ids that rise by one; the creation of the next guild below confirms it.
	const std::int32_t ended = database.CreateGuild("Ended", "ann"), next = ended + 1;
	for (const std::int32_t guild : {ended, next}) // the next id also has records, as in a copy of an older database
	{
		database.UpdateGuildRole(guild, 1, "Officer", true, false, 90);
		database.UpdateGuildSkillLevel(guild, 5, 1, 9);
		database.UpdateStorageItems(StorageType::Guild, std::to_string(guild), items);
		// A player's storage with the same owner id must outlive the guild, which it does only if
		// the type is part of the key.
		database.UpdateStorageItems(StorageType::Player, std::to_string(guild), {items[0]});
	}
	database.DeleteGuild(ended);
	const auto expectNone = [&](std::int32_t guild)
	{
		EXPECT_EQ(Count(fmt::format("guildrole WHERE guildId={}", guild)), 0);
		EXPECT_EQ(Count(fmt::format("guildskill WHERE guildId={}", guild)), 0);
		EXPECT_THAT(database.ReadStorageItems(StorageType::Guild, std::to_string(guild)), IsEmpty());
		EXPECT_THAT(database.ReadStorageItems(StorageType::Player, std::to_string(guild)), SizeIs(1));
	};
	// First checks that ending a guild removes its records, then that creating one clears what was
	// already stored under the new id.
	expectNone(ended);
	EXPECT_EQ(database.CreateGuild("Next", "ben"), next);
	expectNone(next);
}

TEST_P(DatabaseTest, ReportsTheLeaderAndMembersOfAGroup)
{
	PlayerCharacterData character = MakeCharacter("ann");
	database.CreateCharacter("user", character);
	const std::pair<GroupKind, std::int32_t> groups[] = {{GroupKind::Party, database.CreateParty(true, true, "ann")},
														 {GroupKind::Guild, database.CreateGuild("Wardens", "ann")}};
	for (const auto &[kind, id] : groups)
	{
		// LockGroup answers with the leader's id, or with nothing if there is no such group.
		EXPECT_EQ(database.LockGroup(kind, id), "ann");
		EXPECT_FALSE(database.LockGroup(kind, id + 1));
		EXPECT_EQ(database.CountGroupMembers(kind, id), 1);
		EXPECT_EQ(database.ReadGroupOf(kind, "ann"), id);
		EXPECT_EQ(database.ReadGroupOf(kind, "ANN"), 0);
	}
	// The party ids end at this one, so the character now points to a party that doesn't exist.
	// That has to count as having none.
	database.UpdateCharacterParty("ann", groups[0].second + 1);
	EXPECT_EQ(database.ReadGroupOf(GroupKind::Party, "ann"), 0) << "a party without a row";

	database.UpdateCharacterParty("ann", groups[0].second);
	EXPECT_TRUE(database.DeleteUnownedCharacter("user", "ann"));
	for (const auto &[kind, id] : groups)
		EXPECT_FALSE(database.LockGroup(kind, id)) << "its leader is gone";
}

TEST_P(DatabaseTest, LevelsUpGuilds)
{
	const std::int32_t guild = database.CreateGuild("Guild", "ann");
	// The steps build on each other, with 100, 200 and 300 exp needed for the next levels. From
	// 50, adding 300 gives 350; 100 and 200 are used up, which leaves level 3 with 50 exp and 2
	// skill points. Another 300 reaches level 4, the last, where exp collects and stops at maxGold
	// instead of overflowing.
	const struct
	{
		std::int32_t increase;
		std::int16_t level;
		std::int32_t exp;
		std::int16_t skillPoint;
	} steps[] = {
		{50, 1, 50, 0}, {300, 3, 50, 2}, {300, 4, 50, 3}, {maxGold, 4, maxGold, 3}, {1, 4, maxGold, 3},
	};
	for (const auto &step : steps)
	{
		SCOPED_TRACE(step.increase);
		const GuildExpChange change = database.IncreaseGuildExp(guild, step.increase, {100, 200, 300});
		EXPECT_TRUE(change.isFound);
		EXPECT_EQ(change.resultLevel, step.level);
		EXPECT_EQ(change.resultExp, step.exp);
		EXPECT_EQ(change.resultSkillPoint, step.skillPoint);
		const auto stored = database.ReadStoredGuild(guild);
		EXPECT_EQ(stored->level, step.level);
		EXPECT_EQ(stored->exp, step.exp);
	}
	// For an unknown guild the level is still 1, so isFound is what tells the two cases apart.
	const GuildExpChange none = database.IncreaseGuildExp(guild + 1, 50, {100});
	EXPECT_FALSE(none.isFound);
	EXPECT_EQ(none.resultLevel, 1);
}

// --- storages, buildings

TEST_P(DatabaseTest, ReplacesWholeStorages)
{
	const auto items = MakeCharacter("a").nonEquipItems.Items();
	database.UpdateStorageItems(StorageType::Player, "15", items);
	// The same owner id under another type is a separate storage, as the counts at the end
	// confirm.
	database.UpdateStorageItems(StorageType::Guild, "15", {items[0], items[1]});
	// The row id joins the type's number, the owner and the item's position.
	EXPECT_EQ(Count("storageitem WHERE id='2_15_1'"), 1);
	const auto read = database.ReadStorageItems(StorageType::Player, "15");
	ASSERT_THAT(read, SizeIs(items.size()));
	EXPECT_EQ(read[4]->sockets, items[4]->sockets);
	EXPECT_EQ(read[4]->durability, items[4]->durability);
	// Storages do not keep item ids, unlike the items of a character.
	EXPECT_EQ(read[4]->id, "");
	// An empty list clears the storage and does not mean that nothing changed.
	database.UpdateStorageItems(StorageType::Player, "15", {});
	EXPECT_THAT(database.ReadStorageItems(StorageType::Player, "15"), IsEmpty());
	EXPECT_THAT(database.ReadStorageItems(StorageType::Guild, "15"), SizeIs(2));
}

TEST_P(DatabaseTest, KeepsTheBuildingsOfEachMap)
{
	BuildingSaveData building;
	building.id = "house";
	building.parentId = "floor";
	building.dataId = -7;
	building.currentHp = 100;
	building.isLocked = true;
	building.lockPassword = "1234";
	building.position = {1.5f, 0.1f, -3.0f};
	building.rotation = FromEuler({0.0f, -90.0f, 0.0f});
	building.creatorId = "ann";
	building.creatorName = "Ann";
	building.processingTime = 2.5f;
	building.farmData = "WheatCrop";
	database.CreateBuilding("Town", building);
	building.id = "hut";
	database.CreateBuilding("Field", building);
	// The object served for both buildings; from here on it stands for the house in "Town" again.
	building.id = "house";

	auto read = database.ReadBuildings("Town");
	ASSERT_THAT(read, SizeIs(1));
	EXPECT_FALSE(read[0].isLocked); // until its first update
	// The turn of -90 degrees is stored as 270, with some tolerance for the conversion.
	EXPECT_EQ(Count("buildings WHERE id='house' AND rotationY BETWEEN 269.9 AND 270.1"), 1);

	database.UpdateBuilding("Town", building);
	read = database.ReadBuildings("Town");
	// The rotation passes through angles and back, so it is only nearly equal. It is compared by
	// angle first and then copied, which lets == check the remaining fields exactly.
	EXPECT_LT(Angle(read[0].rotation, building.rotation), 0.1f);
	read[0].rotation = building.rotation;
	EXPECT_TRUE(read[0] == building);

	// The house is in another map, so this must delete nothing.
	database.DeleteBuilding("Field", "house");
	EXPECT_THAT(database.ReadBuildings("Town"), SizeIs(1));
	building.currentHp = 0; // destroyed by damage
	database.UpdateBuilding("Town", building);
	// Items saved after the destruction must not be left behind without a building.
	database.UpdateStorageItems(StorageType::Building, "house", MakeCharacter("a").nonEquipItems.Items());
	EXPECT_THAT(database.ReadBuildings("Town"), IsEmpty());
	EXPECT_EQ(Count("storageitem"), 0);
	database.UpdateBuilding("Town", building); // by a save that began before
	// The late save must not bring the house back; the one row is the hut in "Field".
	EXPECT_EQ(Count("buildings"), 1);
	EXPECT_EQ(Count("buildingprocess"), 0);
}

}
