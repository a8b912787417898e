#pragma once

#include <string>
#include <unordered_set>

#include "server/mmo/central/CentralService.h"

namespace Talvaro::MMO
{

// The central server's characters: a user who is logged in lists, creates, deletes and selects them. It keeps nothing
// of them; every request goes to the database.
class CharacterService final : public CentralService
{
public:
	explicit CharacterService(CentralNetworkManager &central);

private:
	Outcome<ResponseCharactersMessage> HandleRequestCharacters(ConnectionId connection);
	Outcome<ResponseCreateCharacterMessage>
	HandleRequestCreateCharacter(ConnectionId connection, RequestCreateCharacterMessage request, NetReader extra);
	Outcome<ResponseDeleteCharacterMessage> HandleRequestDeleteCharacter(ConnectionId connection,
																		 std::string characterId);
	Outcome<ResponseSelectCharacterMessage> HandleRequestSelectCharacter(ConnectionId connection,
																		 std::string characterId);

	bool isSearchingForStranger = false;
	std::unordered_set<std::string> usersWhoDeleted; // a character, since the server's start
	std::unordered_set<std::string> missedMapIds;    // logged as not running
};

}
