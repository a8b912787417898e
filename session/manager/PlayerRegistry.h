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
// In LAN play names can repeat. The later registration then takes the entry, and it returns to a remaining holder when
// that one leaves.
class PlayerRegistry
{
public:
	explicit PlayerRegistry(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~PlayerRegistry() = default;

	// Ignored if the character's connection is closed or already has a character.
	virtual void RegisterPlayerCharacter(BasePlayerCharacterEntity &player);
	// Also closes the player's storage.
	virtual void UnregisterPlayerCharacter(ConnectionId connection);
	// Makes the player's name resolve to them instead of a namesake.
	void ClaimName(const BasePlayerCharacterEntity &player);
	void Clear();

	std::vector<BasePlayerCharacterEntity *> GetPlayerCharacters() const; // in connection order
	BasePlayerCharacterEntity *TryGetPlayerCharacter(ConnectionId connection) const;
	BasePlayerCharacterEntity *TryGetPlayerCharacterById(const std::string &characterId) const;
	BasePlayerCharacterEntity *TryGetPlayerCharacterByName(const std::string &characterName) const; // case-sensitive

	// Client: the local player's character, with or without a controller. The entity sets it.
	Ref<BasePlayerCharacterEntity> owningCharacter;

protected:
	BaseGameNetworkManager &manager;

private:
	// The connections that hold a key; the last one has the entry.
	using Index = std::unordered_map<std::string, std::vector<ConnectionId>>;
	struct Entry
	{
		Ref<BasePlayerCharacterEntity> player;
		std::string id, name; // as indexed
	};

	BasePlayerCharacterEntity *Find(const Index &index, const std::string &key) const;

	std::map<ConnectionId, Entry> playerCharacters;
	Index connectionIdsByCharacterId, connectionIdsByCharacterName;
};

}
