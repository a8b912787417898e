#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro
{

// Keeps a guest's save and the host's consistent. What a guest builds, trades or puts into a chest changes both, on two
// devices. The host saves first, with a copy of the guest's character, and then tells the guest's game to save. A guest
// who comes back with an older save, since one of the games has crashed in between, goes on from the copy.
//
// Saves have ids. The first save of a character that is played anywhere else gets a new one: then that save counts, and
// not the copy.
class GuestSaves
{
public:
	struct Entry
	{
		std::string characterId;
		std::vector<std::string> saveIds;               // that the guest's device may hold, the oldest first
		std::shared_ptr<PlayerCharacterData> character; // the copy; null if no save lacks anything
	};

	// --- Host.
	// Brings the character of an arriving guest up to date. `saveId` is that of the save on their device. Returns
	// whether it was older than the copy, which may not be saved here yet.
	bool Resume(PlayerCharacterData &character, const std::string &saveId);
	// The character must be saved here and there. Returns the id of the guest's next save.
	const std::string &Add(const std::string &characterId);
	// Belongs into every save of the host from then on, until the guest is told to save.
	void Copy(IPlayerCharacterData &character);
	// The guest's device holds this save.
	void Confirm(std::string_view saveId);
	void Forget(const std::string &characterId); // unless there is a copy

	void Load(const std::string &hostCharacterId); // throws if the file is damaged
	void SaveChanges(const std::string &hostCharacterId);

	// --- Guest.
	// The id of a local character's save, which gets one if it has none.
	static std::string EnsureIdOfSave(const std::string &characterId);
	static void SetIdOfSave(const std::string &characterId, const std::string &saveId);
	// For the character's first save without a host. To be called right before it, so that both are written together.
	static void RenewIdOfSave(const std::string &characterId);

private:
	std::vector<Entry>::iterator FindEntry(const std::string &characterId);

	std::vector<Entry> entries; // the last one has changed last
	bool isChanged = false;
};

}
