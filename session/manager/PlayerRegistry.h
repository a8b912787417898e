#pragma once

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/object/Object.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// The player characters on this server, by connection, character id and name. Lookups return null on a miss.
//
// In LAN play names can repeat. A name then stands for whoever has borne it longest.
class PlayerRegistry
{
public:
	explicit PlayerRegistry(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~PlayerRegistry() = default;

	// Ignored if the character's connection is closed or already has a character.
	virtual void RegisterPlayerCharacter(BasePlayerCharacterEntity &player);
	// Also closes the player's storage.
	virtual void UnregisterPlayerCharacter(ConnectionId connection);
	// All characters leave the map and come back on the next one. Their names stay taken meanwhile.
	void SuspendPlayerCharacters();
	void Clear();

	std::vector<BasePlayerCharacterEntity *> GetPlayerCharacters() const; // in connection order
	BasePlayerCharacterEntity *TryGetPlayerCharacter(ConnectionId connection) const;
	BasePlayerCharacterEntity *TryGetPlayerCharacterById(const std::string &characterId) const;
	BasePlayerCharacterEntity *TryGetPlayerCharacterByName(const std::string &characterName) const; // case-sensitive

	// --- Limits, such as that of buildings. The characters for which AllowanceOf returns the same id share one
	// allowance. Usually each has its own, but a stranger on the LAN can come again with ever new characters.
	const std::string &AllowanceOf(const std::string &characterId) const;
	void SetAllowance(const std::string &characterId, const std::string &allowance);
	// A guest's new character shares the allowance of the last one from the same address that has left. Returns how
	// many share it now.
	int RegisterNewcomer(const BasePlayerCharacterEntity &player);

	// Client: the local player's character, with or without a controller. The entity sets it.
	Ref<BasePlayerCharacterEntity> owningCharacter;

protected:
	BaseGameNetworkManager &manager;

private:
	// The connections that hold a key, in the order of their registration.
	using Index = std::unordered_map<std::string, std::vector<ConnectionId>>;
	struct Entry
	{
		Ref<BasePlayerCharacterEntity> player;
		std::string id, name; // as indexed
	};

	struct Newcomer
	{
		std::string allowance;
		Ref<const BasePlayerCharacterEntity> last;
		int count = 0;
	};

	std::map<ConnectionId, Entry> playerCharacters;
	std::map<std::string, std::vector<Newcomer>> newcomers;        // by address
	std::unordered_map<std::string, std::string> sharedAllowances; // by character id
	Index connectionIdsByCharacterId, connectionIdsByCharacterName;
};

}
