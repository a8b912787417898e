// Friends, parties and guilds.

#include "character/inventory/StorageId.h"
#include "character/social/PartyData.h"
#include "core/game/SocialSystemSetting.h"
#include "server/database/sql/SqlDatabase.h"
#include "server/database/tables/ColumnEncoding.h"
#include "server/database/tables/StoredGuild.h"

namespace Talvaro::MMO
{

namespace
{

// The statements that differ between parties and guilds. Both sets take the same parameters and
// return the same column names, so the callers need no branch of their own.
struct GroupQueries
{
	std::string_view lock, groupOf, countMembers;
};

const GroupQueries &GroupQueriesOf(GroupKind kind)
{
	// The lock query assigns leaderId to itself: no data changes, but the write makes the database
	// lock the group before the leader is read. The groupOf query goes through the group's own
	// table, so a character whose partyId is 0 or names a party that has ended yields no row.
	static constexpr GroupQueries party{
		"UPDATE party SET leaderId=leaderId WHERE id=@id;SELECT leaderId FROM party WHERE id=@id LIMIT 1;",
		"SELECT id FROM party WHERE id IN (SELECT partyId FROM characters WHERE id==@characterId)",
		"SELECT COUNT(*) FROM characters WHERE partyId=@id"};
	static constexpr GroupQueries guild{
		"UPDATE guild SET leaderId=leaderId WHERE id=@id;SELECT leaderId FROM guild WHERE id=@id LIMIT 1;",
		"SELECT id FROM guild WHERE id IN (SELECT guildId FROM characters WHERE id==@characterId)",
		"SELECT COUNT(*) FROM characters WHERE guildId=@id"};
	return kind == GroupKind::Party ? party : guild;
}

// The query behind the reader must select id, characterName, dataId and level; further columns,
// such as guildRole, are left to the caller.
SocialCharacterData ReadMember(const RowsReader &reader)
{
	SocialCharacterData member;
	member.id = reader.GetString("id");
	member.characterName = reader.GetString("characterName");
	member.dataId = reader.GetInt32("dataId");
	member.level = reader.GetInt16("level");
	return member;
}

// Runs several deletes without opening a transaction, so the caller must be in one. Storage owners
// are compared as text, hence to_string, and the storage type keeps items of other kinds of owner
// with the same id out of the delete.
void DeleteGuildRecords(SqlConnection &connection, std::int32_t id)
{
	connection.Run("DELETE FROM guildrole WHERE guildId=@id;DELETE FROM guildskill WHERE guildId=@id;"
				   "DELETE FROM storageitem WHERE storageType=@storageType AND storageOwnerId==@storageOwnerId",
				   {{"@id", id}, {"@storageType", StorageType::Guild}, {"@storageOwnerId", std::to_string(id)}});
}

}

std::vector<SocialCharacterData> SqlDatabase::ReadMembers(SqlConnection &connection, std::string_view sql,
														  SqlConnection::Parameters parameters)
{
	RowsReader reader = connection.Read(sql, parameters);
	std::vector<SocialCharacterData> members;
	while (reader.Read())
		members.push_back(ReadMember(reader));
	return members;
}

bool SqlDatabase::CreateFriend(const std::string &id1, const std::string &id2)
{
	// Every request for a list reads it whole, so a client could keep the database busy with a huge one.
	constexpr int maxFriends = 1000;
	return Transact(
		[&]
		{
			// Removing the pair first means that adding a friend again makes no duplicate and that
			// the old entry doesn't count towards the limit.
			DeleteFriend(id1, id2);
			// The join leaves out friends whose character no longer exists, so they take up no
			// room. With 999 counted the insert goes ahead; with 1000 it is refused.
			if (Count("SELECT COUNT(*) FROM friend JOIN characters ON characters.id=characterId2 "
					  "WHERE characterId1==@characterId1",
					  {{"@characterId1", id1}}) >= maxFriends)
				return false;
			// Selecting from characters inserts nothing if the second character doesn't exist or
			// is the first one. Only the direction from id1 to id2 is stored.
			AcquireConnection()->Run("INSERT INTO friend (characterId1, characterId2) SELECT @characterId1, id "
									 "FROM characters WHERE id==@characterId2 AND id<>@characterId1",
									 {{"@characterId1", id1}, {"@characterId2", id2}});
			// True means that the limit wasn't reached, not that a row was added.
			return true;
		});
}

void SqlDatabase::DeleteFriend(const std::string &id1, const std::string &id2)
{
	AcquireConnection()->Run("DELETE FROM friend WHERE characterId1==@characterId1 AND characterId2==@characterId2",
							 {{"@characterId1", id1}, {"@characterId2", id2}});
}

std::vector<SocialCharacterData> SqlDatabase::ReadFriends(const std::string &id1)
{
	// Friends come back in the order they were added, as far as friend.id grows with each insert;
	// entries without a character drop out in the join.
	return ReadMembers(*AcquireConnection(),
					   "SELECT characters.id, dataId, characterName, level FROM friend "
					   "JOIN characters ON characters.id=characterId2 AND characters.id==characterId2 "
					   "WHERE characterId1==@id1 ORDER BY friend.id",
					   {{"@id1", id1}});
}

// Returns the current leader, or nullopt if the group doesn't exist. The lock lasts no longer than
// the surrounding transaction, so call this inside one and before reading anything that depends on
// the group staying unchanged.
std::optional<std::string> SqlDatabase::LockGroup(GroupKind kind, std::int32_t id)
{
	RowsReader reader = AcquireConnection()->Read(GroupQueriesOf(kind).lock, {{"@id", id}});
	if (!reader.Read())
		return std::nullopt;
	return reader.GetString("leaderId");
}

std::int32_t SqlDatabase::ReadGroupOf(GroupKind kind, const std::string &characterId)
{
	RowsReader reader = AcquireConnection()->Read(GroupQueriesOf(kind).groupOf, {{"@characterId", characterId}});
	// 0 stands for no group, the same value that DeleteParty and DeleteGuild write into the
	// characters.
	return reader.Read() ? reader.GetInt32("id") : 0;
}

std::int64_t SqlDatabase::CountGroupMembers(GroupKind kind, std::int32_t id)
{
	return Count(GroupQueriesOf(kind).countMembers, {{"@id", id}});
}

std::int32_t SqlDatabase::CreateParty(bool shareExp, bool shareItem, const std::string &leaderId)
{
	// The party and its leader's membership are written together, so no other connection sees a
	// committed party without its leader.
	return RunInTransaction(
		[&](SqlConnection &connection)
		{
			connection.Run(
				"INSERT INTO party (shareExp, shareItem, leaderId) VALUES (@shareExp, @shareItem, @leaderId)",
				{{"@shareExp", shareExp}, {"@shareItem", shareItem}, {"@leaderId", leaderId}});
			// Must be read before another insert on this connection replaces it.
			const auto id = static_cast<std::int32_t>(connection.LastInsertId());
			if (id > 0)
				connection.Run("UPDATE characters SET partyId=@id WHERE id==@leaderId",
							   {{"@id", id}, {"@leaderId", leaderId}});
			return id;
		});
}

Shared<PartyData> SqlDatabase::ReadParty(std::int32_t id)
{
	const auto connection = AcquireConnection();
	RowsReader reader = connection->Read("SELECT * FROM party WHERE id=@id LIMIT 1", {{"@id", id}});
	if (!reader.Read())
		return nullptr;
	auto party = std::make_shared<PartyData>(id, reader.GetBoolean("shareExp"), reader.GetBoolean("shareItem"),
											 reader.GetString("leaderId"));
	// The first reader is still open on `connection`, so the members are read through a second
	// AcquireConnection.
	for (const SocialCharacterData &member :
		 ReadMembers(*AcquireConnection(), "SELECT id, dataId, characterName, level FROM characters WHERE partyId=@id",
					 {{"@id", id}}))
		party->AddMember(member);
	return party;
}

void SqlDatabase::UpdatePartyLeader(std::int32_t id, const std::string &leaderId)
{
	// Changes the party's row only. Whether the new leader is a member is for the caller to
	// ensure.
	AcquireConnection()->Run("UPDATE party SET leaderId=@leaderId WHERE id=@id",
							 {{"@leaderId", leaderId}, {"@id", id}});
}

void SqlDatabase::UpdateParty(std::int32_t id, bool shareExp, bool shareItem)
{
	AcquireConnection()->Run("UPDATE party SET shareExp=@shareExp, shareItem=@shareItem WHERE id=@id",
							 {{"@shareExp", shareExp}, {"@shareItem", shareItem}, {"@id", id}});
}

void SqlDatabase::DeleteParty(std::int32_t id)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// Clearing partyId in the same transaction keeps former members from pointing at a
			// party that is gone.
			connection.Run("DELETE FROM party WHERE id=@id;UPDATE characters SET partyId=0 WHERE partyId=@id;",
						   {{"@id", id}});
		});
}

void SqlDatabase::UpdateCharacterParty(const std::string &characterId, std::int32_t partyId)
{
	AcquireConnection()->Run("UPDATE characters SET partyId=@partyId WHERE id==@characterId",
							 {{"@partyId", partyId}, {"@characterId", characterId}});
}

std::int32_t SqlDatabase::CreateGuild(const std::string &guildName, const std::string &leaderId)
{
	return RunInTransaction(
		[&](SqlConnection &connection)
		{
			connection.Run("INSERT INTO guild (guildName, leaderId) VALUES (@guildName, @leaderId)",
						   {{"@guildName", guildName}, {"@leaderId", leaderId}});
			const auto id = static_cast<std::int32_t>(connection.LastInsertId());
			if (id > 0)
				connection.Run("UPDATE characters SET guildId=@id WHERE id==@leaderId",
							   {{"@id", id}, {"@leaderId", leaderId}});
			// A copied database reuses the id of the last guild if that has ended, and older servers kept its records.
			DeleteGuildRecords(connection, id);
			return id;
		});
}

Shared<StoredGuild> SqlDatabase::ReadStoredGuild(std::int32_t id)
{
	const auto connection = AcquireConnection();
	RowsReader reader = connection->Read("SELECT * FROM guild WHERE id=@id LIMIT 1", {{"@id", id}});
	if (!reader.Read())
		return nullptr;
	// The guild's fields are copied before the next query because `reader` is reused: each
	// assignment below drops the previous result set.
	auto guild = std::make_shared<StoredGuild>();
	guild->id = id;
	guild->guildName = reader.GetString("guildName");
	guild->leaderId = reader.GetString("leaderId");
	guild->level = reader.GetInt16("level");
	guild->exp = reader.GetInt32("exp");
	guild->skillPoint = reader.GetInt16("skillPoint");
	guild->guildMessage = reader.GetString("guildMessage");
	guild->gold = reader.GetInt32("gold");

	reader = connection->Read("SELECT * FROM guildrole WHERE guildId=@id", {{"@id", id}});
	while (reader.Read())
		guild->roles.push_back({reader.GetByte("guildRole"),
								{reader.GetString("name"), reader.GetBoolean("canInvite"), reader.GetBoolean("canKick"),
								 reader.GetByte("shareExpPercentage")}});

	// One query supplies both halves of a member: the columns that ReadMember expects, and the
	// role stored on the character's row.
	reader = connection->Read("SELECT id, dataId, characterName, level, guildRole FROM characters WHERE guildId=@id",
							  {{"@id", id}});
	while (reader.Read())
		guild->members.emplace_back(ReadMember(reader), reader.GetByte("guildRole"));

	reader = connection->Read("SELECT dataId, level FROM guildskill WHERE guildId=@id", {{"@id", id}});
	while (reader.Read())
		guild->skillLevels.emplace_back(reader.GetInt32("dataId"), reader.GetInt16("level"));
	return guild;
}

GuildExpChange SqlDatabase::IncreaseGuildExp(std::int32_t id, std::int32_t increaseExp,
											 const std::vector<std::int32_t> &expTree)
{
	// The update comes before the select so that the row is already locked when it is read. Two
	// concurrent increases then add up instead of one overwriting the other. As an example of the
	// limit, 2147483000 plus 1000 is stored as 2147483647.
	return RunInTransaction(
		[&](SqlConnection &connection) -> GuildExpChange
		{
			// Experience keeps accumulating at the maximum level, so saturate it at the column's limit.
			RowsReader reader =
				connection.Read("UPDATE guild SET exp=CASE WHEN exp+@increaseExp>2147483647 THEN 2147483647 "
								"ELSE exp+@increaseExp END WHERE id=@id;"
								"SELECT level, exp, skillPoint FROM guild WHERE id=@id LIMIT 1;",
								{{"@increaseExp", increaseExp}, {"@id", id}});
			// No row means that the guild doesn't exist; the default result is returned and
			// nothing has changed.
			if (!reader.Read())
				return {};
			// Starts with the stored level, experience (already increased) and skill points. The
			// calculation below takes these fields as input and writes its results back into them.
			GuildExpChange change{true, reader.GetInt16("level"), reader.GetInt32("exp"),
								  reader.GetInt16("skillPoint")};
			if (SocialSystemSetting::CalculateIncreasedGuildExp(expTree, change.resultLevel, change.resultExp,
																change.resultSkillPoint, change.resultLevel,
																change.resultExp, change.resultSkillPoint))
				connection.Run("UPDATE guild SET level=@level, exp=@exp, skillPoint=@skillPoint WHERE id=@id",
							   {{"@level", change.resultLevel},
								{"@exp", change.resultExp},
								{"@skillPoint", change.resultSkillPoint},
								{"@id", id}});
			// If the calculation returned false, the first update has already stored all there is
			// to store.
			return change;
		});
}

void SqlDatabase::UpdateGuildLeader(std::int32_t id, const std::string &leaderId)
{
	AcquireConnection()->Run("UPDATE guild SET leaderId=@leaderId WHERE id=@id",
							 {{"@leaderId", leaderId}, {"@id", id}});
}

void SqlDatabase::UpdateGuildMessage(std::int32_t id, const std::string &guildMessage)
{
	AcquireConnection()->Run("UPDATE guild SET guildMessage=@guildMessage WHERE id=@id",
							 {{"@guildMessage", guildMessage}, {"@id", id}});
}

void SqlDatabase::UpdateGuildRole(std::int32_t id, std::uint8_t guildRole, const std::string &name, bool canInvite,
								  bool canKick, std::uint8_t shareExpPercentage)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// Delete and insert together work for a new role as well as an existing one. The
			// transaction keeps others from seeing the guild without the role in between.
			connection.Run("DELETE FROM guildrole WHERE guildId=@guildId AND guildRole=@guildRole;"
						   "INSERT INTO guildrole (guildId, guildRole, name, canInvite, canKick, shareExpPercentage) "
						   "VALUES (@guildId, @guildRole, @name, @canInvite, @canKick, @shareExpPercentage)",
						   {{"@guildId", id},
							{"@guildRole", guildRole},
							{"@name", name},
							{"@canInvite", canInvite},
							{"@canKick", canKick},
							{"@shareExpPercentage", shareExpPercentage}});
		});
}

void SqlDatabase::UpdateGuildMemberRole(const std::string &characterId, std::uint8_t guildRole)
{
	// Finds the character by id alone and doesn't check its guild.
	AcquireConnection()->Run("UPDATE characters SET guildRole=@guildRole WHERE id==@characterId",
							 {{"@guildRole", guildRole}, {"@characterId", characterId}});
}

void SqlDatabase::UpdateGuildSkillLevel(std::int32_t id, std::int32_t dataId, std::int16_t level,
										std::int16_t skillPoint)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// The level and the skill points are new totals, not differences: the caller has
			// already subtracted the cost. One transaction keeps the skill and the points left in
			// step.
			connection.Run("DELETE FROM guildskill WHERE guildId=@guildId AND dataId=@dataId;"
						   "INSERT INTO guildskill (guildId, dataId, level) VALUES (@guildId, @dataId, @level);"
						   "UPDATE guild SET skillPoint=@skillPoint WHERE id=@guildId",
						   {{"@guildId", id}, {"@dataId", dataId}, {"@level", level}, {"@skillPoint", skillPoint}});
		});
}

void SqlDatabase::DeleteGuild(std::int32_t id)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// Only guildId is reset. The old guildRole stays on the characters, so a role means
			// something only while guildId isn't 0.
			connection.Run("DELETE FROM guild WHERE id=@id;UPDATE characters SET guildId=0 WHERE guildId=@id;",
						   {{"@id", id}});
			// Also removes the guild's stored items, so a later guild that gets the same id
			// doesn't inherit them.
			DeleteGuildRecords(connection, id);
		});
}

std::int64_t SqlDatabase::FindGuildName(const std::string &guildName)
{
	// Escaped like the character name search, so wildcards in the name match only themselves; 0
	// means that no guild has this name.
	return Count("SELECT COUNT(*) FROM guild WHERE guildName LIKE @guildName ESCAPE '!'",
				 {{"@guildName", EscapeLike(guildName)}});
}

void SqlDatabase::UpdateCharacterGuild(const std::string &characterId, std::int32_t guildId, std::uint8_t guildRole)
{
	// Guild and role change in one statement, so a character never shows the new guild with the
	// role from the old one.
	AcquireConnection()->Run("UPDATE characters SET guildId=@guildId, guildRole=@guildRole WHERE id==@characterId",
							 {{"@guildId", guildId}, {"@guildRole", guildRole}, {"@characterId", characterId}});
}

}
