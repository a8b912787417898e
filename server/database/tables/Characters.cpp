// The `characters` table. Its child tables are in CharacterRecords.

#include "character/records/PlayerCharacterData.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/SqlDatabase.h"
#include "server/database/tables/CharacterRecords.h"

namespace Talvaro::MMO
{

namespace
{

constexpr std::string_view insertCharacter =
	"INSERT INTO characters (id, userId, dataId, entityId, factionId, characterName, level, exp, currentHp, currentMp, "
	"currentPirodo, currentFood, currentWater, equipWeaponSet, statPoint, skillPoint, gold, currentMapName, "
	"currentPositionX, currentPositionY, currentPositionZ, respawnMapName, respawnPositionX, respawnPositionY, "
	"respawnPositionZ, mountDataId) "
	"VALUES (@id, @userId, @dataId, @entityId, @factionId, @characterName, @level, @exp, @currentHp, @currentMp, "
	"@currentPirodo, @currentFood, @currentWater, @equipWeaponSet, @statPoint, @skillPoint, @gold, @currentMapName, "
	"@currentPositionX, @currentPositionY, @currentPositionZ, @respawnMapName, @respawnPositionX, @respawnPositionY, "
	"@respawnPositionZ, @mountDataId)";

constexpr std::string_view updateCharacter =
	"UPDATE characters SET dataId=@dataId, entityId=@entityId, factionId=@factionId, characterName=@characterName, "
	"level=@level, exp=@exp, currentHp=@currentHp, currentMp=@currentMp, currentPirodo=@currentPirodo, "
	"currentFood=@currentFood, currentWater=@currentWater, equipWeaponSet=@equipWeaponSet, statPoint=@statPoint, "
	"skillPoint=@skillPoint, gold=@gold, currentMapName=@currentMapName, currentPositionX=@currentPositionX, "
	"currentPositionY=@currentPositionY, currentPositionZ=@currentPositionZ, respawnMapName=@respawnMapName, "
	"respawnPositionX=@respawnPositionX, respawnPositionY=@respawnPositionY, respawnPositionZ=@respawnPositionZ, "
	"mountDataId=@mountDataId WHERE id==@id";

// Returns false if an update finds no row.
bool WriteRow(SqlConnection &connection, std::string_view statement, const std::string &userId,
			  IPlayerCharacterData &character)
{
	const Vector3 position = character.CurrentPosition(), respawnPosition = character.RespawnPosition();
	return connection.Run(statement, {{"@id", character.Id()},
									  {"@userId", userId},
									  {"@dataId", character.DataId()},
									  {"@entityId", character.EntityId()},
									  {"@factionId", character.FactionId()},
									  {"@characterName", character.CharacterName()},
									  {"@level", character.Level()},
									  {"@exp", character.Exp()},
									  {"@currentHp", character.CurrentHp()},
									  {"@currentMp", character.CurrentMp()},
									  {"@currentPirodo", character.CurrentPirodo()},
									  {"@currentFood", character.CurrentFood()},
									  {"@currentWater", character.CurrentWater()},
									  {"@equipWeaponSet", character.EquipWeaponSet()},
									  {"@statPoint", character.StatPoint()},
									  {"@skillPoint", character.SkillPoint()},
									  {"@gold", character.Gold()},
									  {"@currentMapName", character.CurrentMapName()},
									  {"@currentPositionX", position.x},
									  {"@currentPositionY", position.y},
									  {"@currentPositionZ", position.z},
									  {"@respawnMapName", character.RespawnMapName()},
									  {"@respawnPositionX", respawnPosition.x},
									  {"@respawnPositionY", respawnPosition.y},
									  {"@respawnPositionZ", respawnPosition.z},
									  {"@mountDataId", character.MountDataId()}}) > 0;
}

Shared<PlayerCharacterData> ReadRow(const RowsReader &reader)
{
	auto character = std::make_shared<PlayerCharacterData>();
	character->id = reader.GetString("id");
	character->SetDataId(reader.GetInt32("dataId"));
	character->SetEntityId(reader.GetInt32("entityId"));
	character->factionId = reader.GetInt32("factionId");
	character->characterName = reader.GetString("characterName");
	character->SetLevel(reader.GetInt16("level"));
	character->exp = reader.GetInt32("exp");
	character->currentHp = reader.GetInt32("currentHp");
	character->currentMp = reader.GetInt32("currentMp");
	character->currentPirodo = reader.GetInt32("currentPirodo");
	character->currentFood = reader.GetInt32("currentFood");
	character->currentWater = reader.GetInt32("currentWater");
	character->SetEquipWeaponSet(reader.GetByte("equipWeaponSet"));
	character->statPoint = reader.GetInt16("statPoint");
	character->skillPoint = reader.GetInt16("skillPoint");
	character->gold = reader.GetInt32("gold");
	character->partyId = reader.GetInt32("partyId");
	character->guildId = reader.GetInt32("guildId");
	character->guildRole = reader.GetByte("guildRole");
	character->sharedGuildExp = reader.GetInt32("sharedGuildExp");
	character->currentMapName = reader.GetString("currentMapName");
	character->currentPosition = {reader.GetFloat("currentPositionX"), reader.GetFloat("currentPositionY"),
								  reader.GetFloat("currentPositionZ")};
	character->respawnMapName = reader.GetString("respawnMapName");
	character->respawnPosition = {reader.GetFloat("respawnPositionX"), reader.GetFloat("respawnPositionY"),
								  reader.GetFloat("respawnPositionZ")};
	character->mountDataId = reader.GetInt32("mountDataId");
	// The low 32 bits: it wraps every 49.7 days.
	character->lastUpdate = static_cast<std::int32_t>(reader.GetDateTime("updateAt"));
	return character;
}

}

void SqlDatabase::CreateCharacter(const std::string &userId, IPlayerCharacterData &characterData)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			WriteRow(connection, insertCharacter, userId, characterData);
			FillCharacterRelatesData(connection, characterData);
			createCharacterHook(*this, userId, characterData);
		});
}

void SqlDatabase::UpdateCharacter(IPlayerCharacterData &character)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			WriteRow(connection, updateCharacter, {}, character);
			FillCharacterRelatesData(connection, character);
			updateCharacterHook(*this, character);
		});
}

void SqlDatabase::UpdateCharacters(const std::vector<CharacterUpdate> &updates)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			std::vector<const CharacterUpdate *> stored;
			for (const CharacterUpdate &update : updates)
				if (update.tables == 0 || WriteRow(connection, updateCharacter, {}, *update.character))
				{
					DeleteCharacterRecords(connection, update.character->id, update.tables);
					stored.push_back(&update);
				}
			for (const CharacterUpdate *update : stored)
			{
				InsertCharacterRecords(connection, *update->character, update->tables);
				updateCharacterHook(*this, *update->character);
			}
		});
}

Shared<PlayerCharacterData> SqlDatabase::ReadCharacter(const std::string &userId, const std::string &id,
													   const CharacterReadFlags &flags)
{
	const auto connection = AcquireConnection();
	Shared<PlayerCharacterData> character;
	{
		// Read all tables from one snapshot, in case of a concurrent save.
		SqlConnection::Transaction transaction(*connection, SqlConnection::Transaction::ReadOnly);
		RowsReader reader = connection->Read("SELECT * FROM characters WHERE id==@id AND userId==@userId LIMIT 1",
											 {{"@id", id}, {"@userId", userId}});
		if (reader.Read())
		{
			character = ReadRow(reader);
			ReadCharacterRecords(*connection, *character, flags);
		}
		transaction.Commit();
	}
	if (character)
		readCharacterHook(*this, *character, flags);
	return character;
}

std::vector<Shared<PlayerCharacterData>> SqlDatabase::ReadCharacters(const std::string &userId)
{
	const auto connection = AcquireConnection();
	RowsReader reader = connection->Read("SELECT id FROM characters WHERE userId==@userId ORDER BY updateAt DESC",
										 {{"@userId", userId}});
	std::vector<Shared<PlayerCharacterData>> characters;
	while (reader.Read())
		if (auto character = ReadCharacter(userId, reader.GetString("id"),
										   {.withSkillUsages = false,
											.withBuffs = false,
											.withNonEquipItems = false,
											.withSummons = false,
											.withHotkeys = false,
											.withQuests = false}))
			characters.push_back(std::move(character));
	return characters;
}

void SqlDatabase::DeleteCharacter(const std::string &userId, const std::string &id)
{
	try
	{
		RunInTransaction(
			[&](SqlConnection &connection)
			{
				if (connection.Run("DELETE FROM characters WHERE id==@id AND userId==@userId",
								   {{"@id", id}, {"@userId", userId}}) == 0)
					return;
				DeleteCharacterRecords(connection, id, CharacterTable::All);
				connection.Run("DELETE FROM characterinstance WHERE characterId==@id", {{"@id", id}});
				deleteCharacterHook(*this, userId, id);
			});
	}
	catch (const DatabaseError &)
	{
		LogError("[{}] Transaction, Error occurs while deleting character: {}", tag, id);
		throw;
	}
}

std::int64_t SqlDatabase::FindCharacterName(const std::string &characterName)
{
	return Count("SELECT COUNT(*) FROM characters WHERE characterName LIKE @characterName ESCAPE '!'",
				 {{"@characterName", EscapeLike(characterName)}});
}

std::vector<SocialCharacterData> SqlDatabase::FindCharacters(const std::string &characterName)
{
	return ReadMembers(
		"SELECT id, dataId, characterName, level FROM characters WHERE characterName LIKE @characterName "
		"ESCAPE '!' LIMIT 0, 20",
		{{"@characterName", "%" + EscapeLike(characterName) + "%"}});
}

std::string SqlDatabase::ReadCharacterInstance(const std::string &characterId)
{
	RowsReader reader = AcquireConnection()->Read(
		"SELECT instanceId FROM characterinstance WHERE characterId==@characterId", {{"@characterId", characterId}});
	return reader.Read() ? reader.GetString("instanceId") : std::string();
}

void SqlDatabase::UpdateCharacterInstance(const std::string &characterId, const std::string &instanceId)
{
	AcquireConnection()->Run(
		"REPLACE INTO characterinstance (characterId, instanceId) VALUES (@characterId, @instanceId)",
		{{"@characterId", characterId}, {"@instanceId", instanceId}});
}
}
