/*
 * Defines which members each saved type has, in which order and under which names, and loads a
 * whole save file into a record. One Members template serves both directions: the Info argument is
 * either a writer's or a reader's member list, and Info::IsReading selects the few steps that
 * differ. Records nest by passing their own members to Info, which looks up the surrogate of that
 * type. ReadSaveFile fetches the bytes through SaveFiles and lets a SaveReader fill a fresh record
 * before it replaces the caller's.
 */
#pragma once

#include <map>

#include "character/inventory/StorageCharacterItem.h"
#include "character/records/BuildingSaveData.h"
#include "character/records/PlayerCharacterData.h"
#include "core/util/DevExtUtils.h"
#include "core/util/GenericUtils.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveStream.h"
#include "session/saves/StorageSaveData.h"
#include "session/saves/WorldSaveData.h"

// The serialization surrogates of all saved types. Old files must keep loading: never change a member's name, type or
// order, and read new members with TryValue. The format is described in docs/saves.md.
namespace Talvaro
{

// Extension hooks that append members to a saved character and read them back. Writing may run on another thread.
namespace CharacterSaveHooks
{
inline constinit DevExtHook<void, PlayerCharacterData &, SaveWriter::Members &> GetObjectData{
	"PlayerCharacterSerializationSurrogate", "GetObjectData"};
inline constinit DevExtHook<void, PlayerCharacterData &, SaveReader::Members &> SetObjectData{
	"PlayerCharacterSerializationSurrogate", "SetObjectData"};
}

// Vector types that the game's own records do not use are provided for extensions.
template <class Vector> struct VectorSurrogate
{
	static constexpr SaveKind Kind = SaveKind::Value;
	template <class Info> static void Members(Info &info, Vector &vector)
	{
		// The members are named by position, so a vector of length 2 has "x" and "y", and one of
		// length 3 also "z".
		for (int i = 0; i < Vector::length(); ++i)
			info.Value(std::string_view("xyzw").substr(static_cast<std::size_t>(i), 1), vector[i]);
	}
};
template <> struct SerializationSurrogate<Vector2> : VectorSurrogate<Vector2>
{
	static constexpr std::string_view Name = "Vector2";
};
template <> struct SerializationSurrogate<Vector3> : VectorSurrogate<Vector3>
{
	static constexpr std::string_view Name = "Vector3";
};
template <> struct SerializationSurrogate<Vector4> : VectorSurrogate<Vector4>
{
	static constexpr std::string_view Name = "Vector4";
};
// The integer vectors have names of their own in the file, so they can't be confused with the
// float ones of the same length.
template <> struct SerializationSurrogate<glm::ivec2> : VectorSurrogate<glm::ivec2>
{
	static constexpr std::string_view Name = "Vector2Int";
};
template <> struct SerializationSurrogate<glm::ivec3> : VectorSurrogate<glm::ivec3>
{
	static constexpr std::string_view Name = "Vector3Int";
};

template <> struct SerializationSurrogate<Color>
{
	static constexpr std::string_view Name = "Color";
	static constexpr SaveKind Kind = SaveKind::Value;
	template <class Info> static void Members(Info &info, Color &color)
	{
		info.Value("r", color.r);
		info.Value("g", color.g);
		info.Value("b", color.b);
		info.Value("a", color.a);
	}
};

template <> struct SerializationSurrogate<Quaternion>
{
	static constexpr std::string_view Name = "Quaternion";
	static constexpr SaveKind Kind = SaveKind::Value;
	template <class Info> static void Members(Info &info, Quaternion &rotation)
	{
		// Each component is named explicitly, so the order in the file does not depend on how the
		// type lays them out in memory.
		info.Value("x", rotation.x);
		info.Value("y", rotation.y);
		info.Value("z", rotation.z);
		info.Value("w", rotation.w);
	}
};

template <> struct SerializationSurrogate<std::vector<std::int32_t>>
{
	static constexpr std::string_view Name = "List";
	static constexpr SaveKind Kind = SaveKind::System;
	template <class Info> static void Members(Info &info, std::vector<std::int32_t> &list)
	{
		// When writing, the size equals the length of the array. The version is written as 0, and
		// the value read for it is not used.
		auto size = static_cast<std::int32_t>(list.size());
		std::int32_t version = 0;
		info.Int32Array("_items", list);
		info.Value("_size", size);
		info.Value("_version", version);
		if constexpr (Info::IsReading)
		{
			// A file may hold an array with spare places: with four places and a size of 3, the
			// first three entries stay. A size of 5 or a negative one fails; the sign is tested
			// before the conversion to an unsigned type, which would turn it into a huge number.
			if (size < 0 || static_cast<std::size_t>(size) > list.size())
				info.Fail("more entries than places");
			else
				list.resize(static_cast<std::size_t>(size)); // drop the unused capacity
		}
	}
};

// One entry of a saved table. The entries of a std::map have constant keys and can't be read into,
// so they pass through this type.
struct SavePair
{
	std::int32_t key = 0, value = 0;
};
template <> struct SerializationSurrogate<SavePair>
{
	static constexpr std::string_view Name = "KeyValuePair";
	static constexpr SaveKind Kind = SaveKind::Value;
	template <class Info> static void Members(Info &info, SavePair &pair)
	{
		info.Value("key", pair.key);
		info.Value("value", pair.value);
	}
};

template <> struct SerializationSurrogate<std::map<std::int32_t, std::int32_t>>
{
	static constexpr std::string_view Name = "Dictionary";
	static constexpr SaveKind Kind = SaveKind::System;
	template <class Info> static void Members(Info &info, std::map<std::int32_t, std::int32_t> &table)
	{
		// Writing copies the table into pairs, in ascending order of the keys. Reading starts with
		// those of the given table, which are none for a new record.
		std::vector<SavePair> pairs;
		for (const auto &[key, value] : table)
			pairs.push_back({key, value});
		std::int32_t version = 0, size = static_cast<std::int32_t>(pairs.size());
		info.Value("Version", version);
		info.None("Comparer");
		info.Value("HashSize", size);
		// An empty table is written without this member, with a HashSize of 0. When reading, the
		// member is asked for in either case.
		if (Info::IsReading || !pairs.empty())
			info.Records("KeyValuePairs", pairs);
		// Fills the table when reading; if a key occurs twice, the later pair wins. When writing,
		// it just assigns the values that are already there.
		for (const auto &[key, value] : pairs)
			table[key] = value;
	}
};

template <> struct SerializationSurrogate<CharacterItem>
{
	static constexpr std::string_view Name = "CharacterItem";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterItem &item)
	{
		info.TryValue("id", item.id);
		// Files from before items had ids lack the member, and a saved id may be empty. Such an
		// item gets a new id on loading, since otherwise several items would share the empty one.
		if (Info::IsReading && item.id.empty())
			item.id = GenericUtils::GetUniqueId();
		info.Value("dataId", item.dataId);
		info.Value("level", item.level);
		info.Value("amount", item.amount);
		// Optional, like the other TryValue members here: a file without it still loads, and the
		// item keeps its initial value.
		info.TryValue("equipSlotIndex", item.equipSlotIndex);
		info.Value("durability", item.durability);
		info.Value("exp", item.exp);
		info.Value("lockRemainsDuration", item.lockRemainsDuration);
		info.TryValue("ammo", item.ammo);
		info.TryValue("sockets", item.sockets);
	}
};

template <> struct SerializationSurrogate<EquipWeapons>
{
	static constexpr std::string_view Name = "EquipWeapons";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, EquipWeapons &weapons)
	{
		info.Value("rightHand", weapons.rightHand);
		info.Value("leftHand", weapons.leftHand);
	}
};

template <> struct SerializationSurrogate<CharacterAttribute>
{
	static constexpr std::string_view Name = "CharacterAttribute";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterAttribute &attribute)
	{
		info.Value("dataId", attribute.dataId);
		info.Value("amount", attribute.amount);
	}
};

template <> struct SerializationSurrogate<CharacterSkill>
{
	static constexpr std::string_view Name = "CharacterSkill";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterSkill &skill)
	{
		info.Value("dataId", skill.dataId);
		info.Value("level", skill.level);
	}
};

template <> struct SerializationSurrogate<CharacterSkillUsage>
{
	static constexpr std::string_view Name = "CharacterSkillUsage";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterSkillUsage &usage)
	{
		info.Value("type", usage.type);
		info.Value("dataId", usage.dataId);
		info.Value("coolDownRemainsDuration", usage.coolDownRemainsDuration);
	}
};

template <> struct SerializationSurrogate<CharacterBuff>
{
	static constexpr std::string_view Name = "CharacterBuff";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterBuff &buff)
	{
		info.Value("type", buff.type);
		info.Value("dataId", buff.dataId);
		info.Value("level", buff.level);
		info.Value("buffRemainsDuration", buff.buffRemainsDuration);
	}
};

template <> struct SerializationSurrogate<CharacterSummon>
{
	static constexpr std::string_view Name = "CharacterSummon";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterSummon &summon)
	{
		info.Value("type", summon.type);
		info.Value("dataId", summon.dataId);
		info.Value("summonRemainsDuration", summon.summonRemainsDuration);
		// The level comes after the duration here but before it in a buff. The order belongs to
		// the format, so the two must not be aligned.
		info.Value("level", summon.level);
		info.Value("exp", summon.exp);
		info.Value("currentHp", summon.currentHp);
		info.Value("currentMp", summon.currentMp);
	}
};

template <> struct SerializationSurrogate<CharacterHotkey>
{
	static constexpr std::string_view Name = "CharacterHotkey";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterHotkey &hotkey)
	{
		info.Value("hotkeyId", hotkey.hotkeyId);
		info.Value("type", hotkey.type);
		// A hotkey from a file without this member loads with its initial value.
		info.TryValue("relateId", hotkey.relateId);
	}
};

template <> struct SerializationSurrogate<CharacterQuest>
{
	static constexpr std::string_view Name = "CharacterQuest";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, CharacterQuest &quest)
	{
		info.Value("dataId", quest.dataId);
		info.Value("isComplete", quest.isComplete);
		info.Value("killedMonsters", quest.killedMonsters);
	}
};

template <> struct SerializationSurrogate<PlayerCharacterData>
{
	static constexpr std::string_view Name = "PlayerCharacterData";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, PlayerCharacterData &character)
	{
		info.Value("id", character.id);
		info.Value("dataId", character.dataId);
		info.Value("entityId", character.entityId);
		info.TryValue("factionId", character.factionId);
		info.Value("characterName", character.characterName);
		info.Value("level", character.level);
		info.Value("exp", character.exp);
		info.Value("currentHp", character.currentHp);
		info.Value("currentMp", character.currentMp);
		info.Value("currentPirodo", character.currentPirodo);
		info.Value("currentFood", character.currentFood);
		info.Value("currentWater", character.currentWater);

		// The oldest files have only this weapon set and lack the two members after it.
		Shared<EquipWeapons> activeWeapons;
		// The active set is written a second time, besides its place in the list of all sets,
		// because every version of the format has this member.
		if constexpr (!Info::IsReading)
			activeWeapons = character.GetEquipWeapons();
		info.Value("equipWeapons", activeWeapons);
		// Starts with the one set that any file provides. If the file has the newer members, the
		// list read next takes its place; if not, the character ends up with exactly this set.
		if constexpr (Info::IsReading)
			character.selectableEquipWeapons.Assign({activeWeapons});
		// The index decides whether the list is asked for: a file without the first member lacks
		// the second too, and asking for it with List would treat it as required.
		if (info.TryValue("equipWeaponSet", character.equipWeaponSet))
			info.List("selectableWeaponSets", character.selectableEquipWeapons);

		info.List("attributes", character.attributes);
		info.List("skills", character.skills);
		info.List("skillUsages", character.skillUsages);
		info.List("buffs", character.buffs);
		info.List("equipItems", character.equipItems);
		info.List("nonEquipItems", character.nonEquipItems);
		info.List("summons", character.summons);
		info.Value("statPoint", character.statPoint);
		info.Value("skillPoint", character.skillPoint);
		info.Value("gold", character.gold);
		// The cash was added together with or after the gold, so it is looked for only if the gold
		// was found.
		if (info.TryValue("userGold", character.userGold))
			info.TryValue("userCash", character.userCash);
		info.Value("currentMapName", character.currentMapName);
		info.Value("currentPosition", character.currentPosition);
		info.Value("respawnMapName", character.respawnMapName);
		info.Value("respawnPosition", character.respawnPosition);
		info.TryValue("mountDataId", character.mountDataId);
		info.Value("lastUpdate", character.lastUpdate);
		info.List("hotkeys", character.hotkeys);
		info.List("quests", character.quests);

		// The hooks come after all of the game's own members. What extensions append therefore
		// lies at the end of the record, and on reading they receive a character that is already
		// filled. An Info that is neither a reader nor SaveWriter::Members, such as one that
		// merely visits the members, runs no hook.
		if constexpr (Info::IsReading)
			CharacterSaveHooks::SetObjectData(character, info);
		else if constexpr (std::is_same_v<Info, SaveWriter::Members>)
			CharacterSaveHooks::GetObjectData.InvokeUnguarded(character, info); // an exception fails the save
	}
};

template <> struct SerializationSurrogate<BuildingSaveData>
{
	static constexpr std::string_view Name = "BuildingSaveData";
	static constexpr SaveKind Kind = SaveKind::Value;
	template <class Info> static void Members(Info &info, BuildingSaveData &building)
	{
		info.Value("id", building.id);
		info.Value("parentId", building.parentId);
		info.Value("dataId", building.dataId);
		info.Value("currentHp", building.currentHp);
		info.Value("position", building.position);
		info.Value("rotation", building.rotation);
		// The lock members are optional, so a building from a file without them keeps the initial
		// values of a new record.
		info.TryValue("isLocked", building.isLocked);
		info.TryValue("lockPassword", building.lockPassword);
		info.Value("creatorId", building.creatorId);
		info.Value("creatorName", building.creatorName);
		// Empty extra data is written with None instead of as an empty value. Reading always takes
		// the other branch, which also accepts a file without the member.
		if (!Info::IsReading && building.extraData.empty())
			info.None("extraData");
		else
			info.TryValue("extraData", building.extraData);
		info.TryValue("processingTime", building.processingTime);
		info.TryValue("farmData", building.farmData);
	}
};

template <> struct SerializationSurrogate<WorldSaveData>
{
	static constexpr std::string_view Name = "WorldSaveData";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, WorldSaveData &world)
	{
		// The list is the whole content. A member added later belongs after it and must be
		// optional, or existing worlds would no longer load.
		info.List("buildings", world.buildings);
	}
};

template <> struct SerializationSurrogate<StorageCharacterItem>
{
	static constexpr std::string_view Name = "StorageCharacterItem";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, StorageCharacterItem &stored)
	{
		// The item's members are stored directly in this record, not as a nested item. The pointer
		// is followed when reading too, so a newly made record must already own an item. The
		// item's id and equip slot are not saved here, so after loading they are those of a new
		// item.
		CharacterItem &item = *stored.characterItem;
		info.Value("storageType", stored.storageType);
		// The member in the file is called storageId although the field has another name. Renaming
		// the field is harmless, but changing this text would make old storages unreadable.
		info.Value("storageId", stored.storageOwnerId);
		info.Value("dataId", item.dataId);
		info.Value("level", item.level);
		info.Value("amount", item.amount);
		info.Value("durability", item.durability);
		info.Value("exp", item.exp);
		info.Value("lockRemainsDuration", item.lockRemainsDuration);
		// Required here, while CharacterItem treats the same member as optional; the two lists of
		// members are independent and have to be maintained separately.
		info.Value("ammo", item.ammo);
		info.TryValue("sockets", item.sockets);
	}
};

template <> struct SerializationSurrogate<StorageSaveData>
{
	static constexpr std::string_view Name = "StorageSaveData";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, StorageSaveData &storage)
	{
		info.List("storageItems", storage.storageItems);
	}
};

// Returns an error message, or an empty string on success. A missing file succeeds and leaves the record unchanged.
template <class T> std::string ReadSaveFile(SaveFiles &files, const std::string &name, T &record)
{
	// The result has two levels: a failure means that the file exists but can't be read, and an
	// empty optional that there is no such file. Only the first is an error.
	auto bytes = files.Read(name);
	if (!bytes)
		return bytes.Reason();
	if (!*bytes)
		return {};
	// Reading goes into a new record, so a file that proves damaged halfway leaves the caller's
	// record as it was. Optional members that the file lacks therefore get the initial values of
	// T, not those the caller's record had before.
	T read;
	SaveReader reader(std::move(**bytes));
	reader.ReadRoot(read);
	if (reader.Failure().empty())
		record = std::move(read);
	return reader.Failure();
}

}
