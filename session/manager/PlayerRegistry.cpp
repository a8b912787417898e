#include "session/manager/PlayerRegistry.h"

#include <algorithm>

#include "session/manager/BaseGameNetworkManager.h"
#include "session/storage/StorageService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerRegistry::RegisterPlayerCharacter(BasePlayerCharacterEntity &player)
{
	const ConnectionId connection = player.GetConnectionId();
	if (!manager.Server() || !manager.Server()->IsConnected(connection) || TryGetPlayerCharacter(connection))
		return;
	if (const auto suspended = playerCharacters.find(connection); suspended != playerCharacters.end())
	{
		suspended->second.player = &player;
		return;
	}
	playerCharacters[connection] = {&player, player.Id(), player.CharacterName()};
	connectionIdsByCharacterId[player.Id()].push_back(connection);
	connectionIdsByCharacterName[player.CharacterName()].push_back(connection);
}

void PlayerRegistry::UnregisterPlayerCharacter(ConnectionId connection)
{
	if (BasePlayerCharacterEntity *player = TryGetPlayerCharacter(connection))
		manager.Storages().CloseStorage(*player);
	const auto entry = playerCharacters.extract(connection);
	if (!entry)
		return;
	const auto remove = [&](Index &index, const std::string &key)
	{
		std::erase(index[key], connection);
		if (index[key].empty())
			index.erase(key);
	};
	remove(connectionIdsByCharacterId, entry.mapped().id);
	remove(connectionIdsByCharacterName, entry.mapped().name);
}

void PlayerRegistry::SuspendPlayerCharacters()
{
	for (auto &[connection, entry] : playerCharacters)
	{
		if (entry.player)
			manager.Storages().CloseStorage(*entry.player);
		entry.player = nullptr;
	}
}

const std::string &PlayerRegistry::AllowanceOf(const std::string &characterId) const
{
	const auto shared = sharedAllowances.find(characterId);
	return shared == sharedAllowances.end() ? characterId : shared->second;
}

void PlayerRegistry::SetAllowance(const std::string &characterId, const std::string &allowance)
{
	sharedAllowances[characterId] = allowance;
}

int PlayerRegistry::RegisterNewcomer(const BasePlayerCharacterEntity &player)
{
	auto &others = newcomers[manager.Server()->AddressOf(player.GetConnectionId())];
	auto free = std::ranges::find_if(others, [](const Newcomer &other) { return !other.last; });
	if (free == others.end())
		free = others.insert(free, {player.Id()});
	free->last = &player;
	sharedAllowances.try_emplace(player.Id(), free->allowance);
	return ++free->count;
}

void PlayerRegistry::Clear()
{
	newcomers.clear();
	sharedAllowances.clear();
	playerCharacters.clear();
	connectionIdsByCharacterId.clear();
	connectionIdsByCharacterName.clear();
	owningCharacter = nullptr;
}

std::vector<BasePlayerCharacterEntity *> PlayerRegistry::GetPlayerCharacters() const
{
	std::vector<BasePlayerCharacterEntity *> players;
	players.reserve(playerCharacters.size());
	for (const auto &[connection, entry] : playerCharacters)
		if (entry.player)
			players.push_back(entry.player);
	return players;
}

BasePlayerCharacterEntity *PlayerRegistry::TryGetPlayerCharacter(ConnectionId connection) const
{
	const auto entry = playerCharacters.find(connection);
	return entry == playerCharacters.end() ? nullptr : entry->second.player.Get();
}

BasePlayerCharacterEntity *PlayerRegistry::TryGetPlayerCharacterById(const std::string &characterId) const
{
	// A player may be back before their old connection is closed.
	const auto holders = connectionIdsByCharacterId.find(characterId);
	return holders == connectionIdsByCharacterId.end() ? nullptr : TryGetPlayerCharacter(holders->second.back());
}

BasePlayerCharacterEntity *PlayerRegistry::TryGetPlayerCharacterByName(const std::string &characterName) const
{
	const auto holders = connectionIdsByCharacterName.find(characterName);
	return holders == connectionIdsByCharacterName.end()
			   ? nullptr
			   : TryGetPlayerCharacterById(playerCharacters.at(holders->second.front()).id);
}

}
