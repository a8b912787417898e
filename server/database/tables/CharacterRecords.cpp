#include "server/database/tables/CharacterRecords.h"

#include <algorithm>

#include <fmt/core.h>

#include "character/records/CharacterLookups.h"
#include "character/records/PlayerCharacterData.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/EnumNames.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "server/database/sql/BaseDatabase.h"
#include "server/database/sql/DatabaseError.h"
#include "server/database/sql/SqlConnection.h"
#include "server/database/tables/ColumnEncoding.h"

namespace Talvaro::MMO
{

namespace
{

// --- Row ids

template <class E> std::string TypeName(E type)
{
	const std::string_view name = NameOf(type);
	return name.empty() ? fmt::format("{}", static_cast<int>(type)) : std::string(name);
}

std::string RowId(const std::string &characterId, int position)
{
	return fmt::format("{}_{}", characterId, position);
}
std::string RowId(const std::string &characterId, const CharacterBuff &buff)
{
	return fmt::format("{}_{}_{}", characterId, TypeName(buff.type), buff.dataId);
}
std::string RowId(const std::string &characterId, const CharacterSkillUsage &usage)
{
	return fmt::format("{}_{}_{}", characterId, TypeName(usage.type), usage.dataId);
}
std::string RowId(const std::string &characterId, const CharacterHotkey &hotkey)
{
	return fmt::format("{}_{}", characterId, hotkey.hotkeyId);
}

// Calls `write(record, rowId)` for each record. Of records with the same row id, only the last is written.
template <class T, class Write> void WriteLatest(const std::string &characterId, const Records<T> &records, Write write)
{
	std::vector<std::string> ids;
	for (const auto &record : records)
		ids.push_back(RowId(characterId, *record));
	for (int i = 0; i < records.Count(); ++i)
		if (std::find(ids.begin() + i + 1, ids.end(), ids[i]) == ids.end())
			write(*records[i], ids[i]);
}

// --- Writing

void WriteAttributes(SqlConnection &connection, IPlayerCharacterData &character)
{
	int idx = 0;
	for (const auto &attribute : character.Attributes())
	{
		connection.Run("INSERT INTO characterattribute (id, idx, characterId, dataId, amount) "
					   "VALUES (@id, @idx, @characterId, @dataId, @amount)",
					   {{"@id", RowId(character.Id(), idx)},
						{"@idx", idx},
						{"@characterId", character.Id()},
						{"@dataId", attribute->dataId},
						{"@amount", attribute->amount}});
		++idx;
	}
}

void WriteBuffs(SqlConnection &connection, IPlayerCharacterData &character)
{
	WriteLatest(character.Id(), character.Buffs(),
				[&](const CharacterBuff &buff, const std::string &id)
				{
					connection.Run(
						"INSERT INTO characterbuff (id, characterId, type, dataId, level, buffRemainsDuration) "
						"VALUES (@id, @characterId, @type, @dataId, @level, @buffRemainsDuration)",
						{{"@id", id},
						 {"@characterId", character.Id()},
						 {"@type", buff.type},
						 {"@dataId", buff.dataId},
						 {"@level", buff.level},
						 {"@buffRemainsDuration", buff.buffRemainsDuration}});
				});
}

// Hotkey strings come from the client. MariaDB takes 100 characters of valid UTF-8, and its keys ignore trailing
// blanks.
bool IsStorable(const CharacterHotkey &hotkey)
{
	const auto fits = [](const std::string &text)
	{
		const std::u32string points = ToCodePoints(text);
		return points.size() <= 100 && FromCodePoints(points) == text;
	};
	return fits(hotkey.hotkeyId) && fits(hotkey.relateId) && !hotkey.hotkeyId.ends_with(' ');
}

void WriteHotkeys(SqlConnection &connection, IPlayerCharacterData &character)
{
	WriteLatest(character.Id(), character.Hotkeys(),
				[&](const CharacterHotkey &hotkey, const std::string &id)
				{
					if (!IsStorable(hotkey))
					{
						LogWarning("[CharacterRecords] Character {}: a hotkey with an invalid id is not saved",
								   character.Id());
						return;
					}
					connection.Run("INSERT INTO characterhotkey (id, characterId, hotkeyId, type, relateId) "
								   "VALUES (@id, @characterId, @hotkeyId, @type, @relateId)",
								   {{"@id", id},
									{"@characterId", character.Id()},
									{"@hotkeyId", hotkey.hotkeyId},
									{"@type", hotkey.type},
									{"@relateId", hotkey.relateId}});
				});
}

void CreateCharacterItem(SqlConnection &connection, const std::string &characterId, int idx,
						 InventoryType inventoryType, const CharacterItem &item)
{
	if (item.id.empty())
		return;
	const std::string sockets = WriteSockets(item.sockets);
	for (std::string id = item.id;;)
	{
		try
		{
			connection.Run("INSERT INTO characteritem (id, idx, inventoryType, characterId, dataId, level, amount, "
						   "equipSlotIndex, durability, exp, lockRemainsDuration, ammo, sockets) "
						   "VALUES (@id, @idx, @inventoryType, @characterId, @dataId, @level, @amount, "
						   "@equipSlotIndex, @durability, @exp, @lockRemainsDuration, @ammo, @sockets)",
						   {{"@id", id},
							{"@idx", idx},
							{"@inventoryType", inventoryType},
							{"@characterId", characterId},
							{"@dataId", item.dataId},
							{"@level", item.level},
							{"@amount", item.amount},
							{"@equipSlotIndex", item.equipSlotIndex},
							{"@durability", item.durability},
							{"@exp", item.exp},
							{"@lockRemainsDuration", item.lockRemainsDuration},
							{"@ammo", item.ammo},
							{"@sockets", sockets}});
			return;
		}
		catch (const DatabaseError &error)
		{
			if (error.kind != DatabaseError::Kind::Duplicate)
				throw;
		}
		// The item is in the character's lists twice, or its id is still in another character's last save.
		const std::string taken = std::exchange(id, GenericUtils::GetUniqueId());
		LogWarning("[CharacterRecords] Character {}: duplicate item id {}, stored as {}", characterId, taken, id);
	}
}

void WriteItems(SqlConnection &connection, IPlayerCharacterData &character)
{
	const auto write = [&](int idx, InventoryType inventoryType, const Shared<CharacterItem> &item)
	{
		if (item)
			CreateCharacterItem(connection, character.Id(), idx, inventoryType, *item);
	};
	int idx = 0;
	for (const auto &weaponSet : character.SelectableWeaponSets())
	{
		write(static_cast<std::uint8_t>(idx), InventoryType::EquipWeaponRight, weaponSet->rightHand);
		write(static_cast<std::uint8_t>(idx), InventoryType::EquipWeaponLeft, weaponSet->leftHand);
		++idx;
	}
	idx = 0;
	for (const auto &item : character.EquipItems())
		write(idx++, InventoryType::EquipItems, item);
	idx = 0;
	for (const auto &item : character.NonEquipItems())
		write(idx++, InventoryType::NonEquipItems, item);
}

void WriteQuests(SqlConnection &connection, IPlayerCharacterData &character)
{
	int idx = 0;
	for (const auto &quest : character.Quests())
	{
		connection.Run("INSERT INTO characterquest (id, idx, characterId, dataId, isComplete, killedMonsters) "
					   "VALUES (@id, @idx, @characterId, @dataId, @isComplete, @killedMonsters)",
					   {{"@id", RowId(character.Id(), idx)},
						{"@idx", idx},
						{"@characterId", character.Id()},
						{"@dataId", quest->dataId},
						{"@isComplete", quest->isComplete},
						{"@killedMonsters", WriteKillMonsters(quest->killedMonsters)}});
		++idx;
	}
}

void WriteSkills(SqlConnection &connection, IPlayerCharacterData &character)
{
	int idx = 0;
	for (const auto &skill : character.Skills())
	{
		connection.Run("INSERT INTO characterskill (id, idx, characterId, dataId, level, coolDownRemainsDuration) "
					   "VALUES (@id, @idx, @characterId, @dataId, @level, 0)",
					   {{"@id", RowId(character.Id(), idx)},
						{"@idx", idx},
						{"@characterId", character.Id()},
						{"@dataId", skill->dataId},
						{"@level", skill->level}});
		++idx;
	}
}

void WriteSkillUsages(SqlConnection &connection, IPlayerCharacterData &character)
{
	WriteLatest(character.Id(), character.SkillUsages(),
				[&](const CharacterSkillUsage &usage, const std::string &id)
				{
					connection.Run(
						"INSERT INTO characterskillusage (id, characterId, type, dataId, coolDownRemainsDuration) "
						"VALUES (@id, @characterId, @type, @dataId, @coolDownRemainsDuration)",
						{{"@id", id},
						 {"@characterId", character.Id()},
						 {"@type", usage.type},
						 {"@dataId", usage.dataId},
						 {"@coolDownRemainsDuration", usage.coolDownRemainsDuration}});
				});
}

void WriteSummons(SqlConnection &connection, IPlayerCharacterData &character)
{
	int idx = 0;
	for (const auto &summon : character.Summons())
	{
		const std::string id = fmt::format("{}_{}_{}", character.Id(), TypeName(summon->type), idx++);
		connection.Run("INSERT INTO charactersummon (id, characterId, type, dataId, summonRemainsDuration, level, exp, "
					   "currentHp, currentMp) "
					   "VALUES (@id, @characterId, @type, @dataId, @summonRemainsDuration, @level, @exp, "
					   "@currentHp, @currentMp)",
					   {{"@id", id},
						{"@characterId", character.Id()},
						{"@type", summon->type},
						{"@dataId", summon->dataId},
						{"@summonRemainsDuration", summon->summonRemainsDuration},
						{"@level", summon->Level()},
						{"@exp", summon->Exp()},
						{"@currentHp", summon->CurrentHp()},
						{"@currentMp", summon->CurrentMp()}});
	}
}

struct RecordTable
{
	CharacterTables bit;
	const char *name; // for the log
	const char *deleteSql;
	void (*write)(SqlConnection &connection, IPlayerCharacterData &character);
};

constexpr RecordTable recordTables[] = {
	{CharacterTable::Attributes, "attributes", "DELETE FROM characterattribute WHERE characterId==@characterId",
	 WriteAttributes},
	{CharacterTable::Buffs, "buffs", "DELETE FROM characterbuff WHERE characterId==@characterId", WriteBuffs},
	{CharacterTable::Hotkeys, "hotkeys", "DELETE FROM characterhotkey WHERE characterId==@characterId", WriteHotkeys},
	{CharacterTable::Items, "items", "DELETE FROM characteritem WHERE characterId==@characterId", WriteItems},
	{CharacterTable::Quests, "quests", "DELETE FROM characterquest WHERE characterId==@characterId", WriteQuests},
	{CharacterTable::Skills, "skills", "DELETE FROM characterskill WHERE characterId==@characterId", WriteSkills},
	{CharacterTable::SkillUsages, "skill usages", "DELETE FROM characterskillusage WHERE characterId==@characterId",
	 WriteSkillUsages},
	{CharacterTable::Summons, "summons", "DELETE FROM charactersummon WHERE characterId==@characterId", WriteSummons},
};

// --- Reading

// Reads a list with one record per row.
template <class T, class Fill>
void ReadRecords(SqlConnection &connection, std::string_view sql, SqlConnection::Parameters parameters,
				 Records<T> &records, Fill fill)
{
	RowsReader reader = connection.Read(sql, parameters);
	std::vector<Shared<T>> read;
	while (reader.Read())
	{
		read.push_back(std::make_shared<T>());
		fill(reader, *read.back());
	}
	records.Assign(std::move(read));
}

void FillItem(const RowsReader &reader, CharacterItem &item)
{
	item.id = reader.GetString("id");
	item.dataId = reader.GetInt32("dataId");
	item.level = reader.GetInt16("level");
	item.amount = reader.GetInt16("amount");
	item.equipSlotIndex = reader.GetByte("equipSlotIndex");
	item.durability = reader.GetFloat("durability");
	item.exp = reader.GetInt32("exp");
	item.lockRemainsDuration = reader.GetFloat("lockRemainsDuration");
	item.ammo = reader.GetInt16("ammo");
	item.sockets = ReadSockets(reader.GetString("sockets"));
}

void ReadCharacterItems(SqlConnection &connection, const std::string &characterId, InventoryType inventoryType,
						Records<CharacterItem> &items)
{
	ReadRecords(connection,
				"SELECT * FROM characteritem WHERE characterId==@characterId AND inventoryType=@inventoryType "
				"ORDER BY idx ASC",
				{{"@characterId", characterId}, {"@inventoryType", inventoryType}}, items, FillItem);
}

void ReadCharacterEquipWeapons(SqlConnection &connection, const std::string &characterId,
							   Records<EquipWeapons> &weaponSets)
{
	RowsReader reader =
		connection.Read("SELECT * FROM characteritem WHERE characterId==@characterId AND "
						"(inventoryType=@inventoryType1 OR inventoryType=@inventoryType2) ORDER BY idx ASC",
						{{"@characterId", characterId},
						 {"@inventoryType1", InventoryType::EquipWeaponRight},
						 {"@inventoryType2", InventoryType::EquipWeaponLeft}});
	std::vector<Shared<EquipWeapons>> read;
	while (reader.Read())
	{
		const auto item = std::make_shared<CharacterItem>();
		FillItem(reader, *item);
		const std::size_t idx = reader.GetByte("idx");
		while (read.size() <= idx)
			read.push_back(std::make_shared<EquipWeapons>());
		const bool isLeft = reader.GetInt32("inventoryType") == static_cast<int>(InventoryType::EquipWeaponLeft);
		(isLeft ? read[idx]->leftHand : read[idx]->rightHand) = item;
	}
	weaponSets.Assign(std::move(read));
}

}

void FillCharacterRelatesData(SqlConnection &connection, IPlayerCharacterData &character)
{
	DeleteCharacterRecords(connection, character.Id(), CharacterTable::All);
	InsertCharacterRecords(connection, character, CharacterTable::All);
}

void InsertCharacterRecords(SqlConnection &connection, IPlayerCharacterData &character, CharacterTables tables)
{
	for (const RecordTable &kind : recordTables)
	{
		try
		{
			if (tables & kind.bit)
				kind.write(connection, character);
		}
		catch (const DatabaseError &error)
		{
			// It fails the whole save, so name the character that is to blame.
			if (!error.AbortsTransaction())
				LogError("[CharacterRecords] Transaction, Error occurs while replacing {} of character: {}", kind.name,
						 character.Id());
			throw;
		}
	}
}

void DeleteCharacterRecords(SqlConnection &connection, const std::string &characterId, CharacterTables tables)
{
	for (const RecordTable &kind : recordTables)
		if (tables & kind.bit)
			connection.Run(kind.deleteSql, {{"@characterId", characterId}});
}

void ReadCharacterRecords(SqlConnection &connection, PlayerCharacterData &character, const CharacterReadFlags &flags)
{
	const std::string &id = character.id;
	if (flags.withEquipWeapons)
		ReadCharacterEquipWeapons(connection, id, character.selectableEquipWeapons);
	if (flags.withAttributes)
		ReadRecords(connection, "SELECT * FROM characterattribute WHERE characterId==@characterId ORDER BY idx ASC",
					{{"@characterId", id}}, character.attributes,
					[](const RowsReader &reader, CharacterAttribute &attribute)
					{
						attribute.dataId = reader.GetInt32("dataId");
						attribute.amount = reader.GetInt16("amount");
					});
	if (flags.withSkills)
		ReadRecords(connection, "SELECT * FROM characterskill WHERE characterId==@characterId ORDER BY idx ASC",
					{{"@characterId", id}}, character.skills,
					[](const RowsReader &reader, CharacterSkill &skill)
					{
						skill.dataId = reader.GetInt32("dataId");
						skill.level = reader.GetInt16("level");
					});
	if (flags.withSkillUsages)
		ReadRecords(
			connection,
			"SELECT * FROM characterskillusage WHERE characterId==@characterId ORDER BY coolDownRemainsDuration ASC",
			{{"@characterId", id}}, character.skillUsages,
			[](const RowsReader &reader, CharacterSkillUsage &usage)
			{
				usage.type = static_cast<SkillUsageType>(reader.GetByte("type"));
				usage.dataId = reader.GetInt32("dataId");
				usage.coolDownRemainsDuration = reader.GetFloat("coolDownRemainsDuration");
			});
	if (flags.withBuffs)
		ReadRecords(connection,
					"SELECT * FROM characterbuff WHERE characterId==@characterId ORDER BY buffRemainsDuration ASC",
					{{"@characterId", id}}, character.buffs,
					[](const RowsReader &reader, CharacterBuff &buff)
					{
						buff.type = static_cast<BuffType>(reader.GetByte("type"));
						buff.dataId = reader.GetInt32("dataId");
						buff.level = reader.GetInt16("level");
						buff.buffRemainsDuration = reader.GetFloat("buffRemainsDuration");
					});
	if (flags.withEquipItems)
		ReadCharacterItems(connection, id, InventoryType::EquipItems, character.equipItems);
	if (flags.withNonEquipItems)
		ReadCharacterItems(connection, id, InventoryType::NonEquipItems, character.nonEquipItems);
	if (flags.withSummons)
		ReadRecords(connection, "SELECT * FROM charactersummon WHERE characterId==@characterId ORDER BY type DESC",
					{{"@characterId", id}}, character.summons,
					[](const RowsReader &reader, CharacterSummon &summon)
					{
						summon.type = static_cast<SummonType>(reader.GetByte("type"));
						summon.dataId = reader.GetInt32("dataId");
						summon.summonRemainsDuration = reader.GetFloat("summonRemainsDuration");
						summon.level = reader.GetInt16("level");
						summon.exp = reader.GetInt32("exp");
						summon.currentHp = reader.GetInt32("currentHp");
						summon.currentMp = reader.GetInt32("currentMp");
					});
	if (flags.withHotkeys)
		ReadRecords(connection, "SELECT * FROM characterhotkey WHERE characterId==@characterId", {{"@characterId", id}},
					character.hotkeys,
					[](const RowsReader &reader, CharacterHotkey &hotkey)
					{
						hotkey.hotkeyId = reader.GetString("hotkeyId");
						hotkey.type = static_cast<HotkeyType>(reader.GetByte("type"));
						hotkey.relateId = reader.GetString("relateId");
					});
	if (flags.withQuests)
		ReadRecords(connection, "SELECT * FROM characterquest WHERE characterId==@characterId ORDER BY idx ASC",
					{{"@characterId", id}}, character.quests,
					[](const RowsReader &reader, CharacterQuest &quest)
					{
						quest.dataId = reader.GetInt32("dataId");
						quest.isComplete = reader.GetBoolean("isComplete");
						quest.killedMonsters = ReadKillMonsters(reader.GetString("killedMonsters"));
					});
}

}
