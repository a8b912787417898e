#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro
{

// Keeps a guest's save and the host's consistent. What a guest puts into a chest or trades changes both, on two
// devices. The host saves first, with a copy of the guest's character, and then tells the guest's game to save. A guest
// who comes back with an older save, since one of the games has crashed in between, goes on from the copy.
//
// Saves have ids. A device gives its character's save a new id before the character is played anywhere else: then that
// save counts, and not the copy.
class GuestSaves
{
public:
	struct Entry
	{
		PlayerCharacterData character;    // as of the last id
		std::vector<std::string> saveIds; // of those that the guest's device may hold, the oldest first
	};

	// --- Host.
	// Brings the character of an arriving guest up to date. `saveId` is that of their save.
	void Resume(PlayerCharacterData &character, const std::string &saveId);
	// The guest's character must be saved. Returns the id of that save.
	const std::string &Add(const PlayerCharacterData &character);
	// The guest's device holds this save.
	void Confirm(std::string_view saveId);
	void Forget(const std::string &characterId); // unless a save is missing

	void Load(const std::string &hostCharacterId);
	void SaveChanges(const std::string &hostCharacterId);

	// --- Guest.
	// The id of a local character's save, which gets one if it has none.
	static std::string IdOfSave(const std::string &characterId);
	static void SetIdOfSave(const std::string &characterId, const std::string &saveId);
	// To be called before the character is played without a host.
	static void RenewIdOfSave(const std::string &characterId);

private:
	std::vector<Entry>::iterator FindEntry(const std::string &characterId);

	std::vector<Entry> entries; // the last one has changed last
	bool isChanged = false;
};

}
