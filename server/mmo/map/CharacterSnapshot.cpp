/*
 * Keeps a second copy of a character in step with the live one and tracks which tables the
 * database still lacks. List events set bits in touched; an update then compares the lists of
 * those tables record by record, copies what differs and sets the table's bit in unsaved. Plain
 * values raise no events, so each update compares them all and sets the row's bit. MarkSaved
 * clears unsaved.
 */
#include "server/mmo/map/CharacterSnapshot.h"

#include "character/records/CopyRecords.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/records/PlayerValues.h"
#include "engine/net/replication/SyncList.h"

namespace Talvaro::MMO
{

namespace
{

// The other tables hold timers, which tick all the time.
constexpr CharacterTables possessionTables =
	CharacterTable::Attributes | CharacterTable::Items | CharacterTable::Quests | CharacterTable::Skills;

// Calls `visit(table, getter)` for each list of a character.
template <class Visit> void ForEachList(Visit visit)
{
	using Data = IPlayerCharacterData;
	visit(CharacterTable::Attributes, &Data::Attributes);
	visit(CharacterTable::Buffs, &Data::Buffs);
	visit(CharacterTable::Hotkeys, &Data::Hotkeys);
	visit(CharacterTable::Items, &Data::SelectableWeaponSets);
	visit(CharacterTable::Items, &Data::EquipItems);
	visit(CharacterTable::Items, &Data::NonEquipItems);
	visit(CharacterTable::Quests, &Data::Quests);
	visit(CharacterTable::Skills, &Data::Skills);
	visit(CharacterTable::SkillUsages, &Data::SkillUsages);
	visit(CharacterTable::Summons, &Data::Summons);
}

template <class T> bool IsCopyOf(const Shared<T> &copy, const Shared<T> &record)
{
	return copy == record || (copy && record && *copy == *record);
}

// A summon's current values are its monster's, which only a copy holds.
bool IsCopyOf(const Shared<CharacterSummon> &copy, const Shared<CharacterSummon> &record)
{
	return copy == record || (copy && record && *copy == CharacterSummon(*record));
}

// Returns whether `copy` had to change.
template <class T> bool UpdateList(const Records<T> &list, Records<T> &copy)
{
	// Taken before the copy is resized, because trimming and appending below don't set the flag.
	bool hasChanged = list.Count() != copy.Count();
	while (copy.Count() > list.Count())
		copy.RemoveLast();
	// Records are matched by index: if A leaves A, B, C, the copy is cut to A, B and both places
	// are then overwritten with B and C.
	for (int i = 0; i < list.Count(); ++i)
		if (i == copy.Count())
			copy.Add(CopyRecord(list[i]));
		else if (!IsCopyOf(copy[i], list[i]))
		{
			copy.Set(i, CopyRecord(list[i]));
			hasChanged = true;
		}
	return hasChanged;
}

}

// Reads the gold through data, which is declared first and so already holds the pointer moved out
// of stored.
CharacterSnapshot::CharacterSnapshot(IPlayerCharacterData &character, Shared<PlayerCharacterData> stored)
	: data(std::move(stored)), savedGold(data->gold)
{
	ForEachList(
		[&](CharacterTables table, auto getter)
		{
			auto &list = (character.*getter)();
			using Record = typename std::remove_reference_t<decltype(list)>::value_type;
			dynamic_cast<SyncList<Record> &>(list).onOperation.Add(this, [this, table](ListOperation, int)
																   { touched |= table; });
		});
	// No event tells of differences that arose before the listeners were added.
	UpdateAllLists(character);
}

bool CharacterSnapshot::HaveChangedPossessions(IPlayerCharacterData &character) const
{
	// A change counts whether it still waits to be copied or is copied but not stored. Gold is
	// compared with the last saved amount, since Update may already have copied the new one.
	return ((touched | unsaved) & possessionTables) != 0 || character.Gold() != savedGold;
}

void CharacterSnapshot::Update(IPlayerCharacterData &character)
{
	ForEachPlayerValue(
		[&](auto value)
		{
			if (value.column != PlayerColumn::Saved)
				return;
			auto &copy = *data.*value.field;
			const auto &current = (character.*value.get)();
			if (copy == current)
				return;
			copy = current;
			unsaved |= CharacterTable::Row;
		});
	UpdateLists(character, touched);
	CharacterDataHooks::CloneTo(character, *data);
}

void CharacterSnapshot::UpdateAllLists(IPlayerCharacterData &character)
{
	UpdateLists(character, CharacterTable::All);
}

void CharacterSnapshot::SetLocation(const std::string &mapId, Vector3 position)
{
	data->currentMapName = mapId;
	data->currentPosition = position;
	unsaved |= CharacterTable::Row;
}

void CharacterSnapshot::MarkSaved(Shared<PlayerCharacterData> stored)
{
	if (stored)
	{
		data = std::move(stored);
		// The listeners tracked differences from the old copy, so every list must be compared with
		// the new one.
		touched = CharacterTable::All;
	}
	unsaved = 0;
	// Taken from the copy, as the character's gold may have changed during the save.
	savedGold = data->gold;
}

void CharacterSnapshot::UpdateLists(IPlayerCharacterData &character, CharacterTables tables)
{
	if (tables == 0)
		return;
	IPlayerCharacterData &copy = *data;
	ForEachList(
		[&](CharacterTables table, auto getter)
		{
			if ((tables & table) != 0 && UpdateList((character.*getter)(), (copy.*getter)()))
				unsaved |= table;
		});
	// Clearing all bits loses nothing: callers pass either touched itself or every table.
	touched = 0;
}

}
