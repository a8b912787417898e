#pragma once

#include "character/records/Shared.h"
#include "engine/core/object/Object.h"
#include "server/database/sql/BaseDatabase.h"

namespace Talvaro::MMO
{

// A deep copy of a character in the world, updated incrementally. It listens to the character's lists and copies only
// the records that differ, and knows which tables are behind it in the database.
//
// A running save reads Data on a worker thread: call nothing that changes the copy until it has finished.
class CharacterSnapshot final : public Object
{
public:
	// The character must be an entity. `stored` is what its rows in the database hold, and becomes the copy.
	CharacterSnapshot(IPlayerCharacterData &character, Shared<PlayerCharacterData> stored);

	const Shared<PlayerCharacterData> &Data() const { return data; }
	CharacterTables UnsavedTables() const { return unsaved; }

	// Whether gold, items or anything else that is paid for may differ from the database.
	bool HaveChangedPossessions(IPlayerCharacterData &character) const;
	// Copies the plain values and the lists that have reported a change.
	void Update(IPlayerCharacterData &character);
	// Compares every list, which also finds records that were changed silently.
	void UpdateAllLists(IPlayerCharacterData &character);
	void SetLocation(const std::string &mapId, Vector3 position);

	// The database now holds Data, or `stored` in its place.
	void MarkSaved(Shared<PlayerCharacterData> stored = nullptr);

private:
	void UpdateLists(IPlayerCharacterData &character, CharacterTables tables);

	Shared<PlayerCharacterData> data;
	CharacterTables touched = 0;                   // the character may differ from the copy
	CharacterTables unsaved = CharacterTable::Row; // the copy differs from the database; the first save stamps the row
	std::int32_t savedGold = 0;
};

}
