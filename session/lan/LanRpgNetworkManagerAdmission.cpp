#include "session/lan/LanRpgNetworkManager.h"

#include <algorithm>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkTransform.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/manager/WorldSpawner.h"
#include "session/saves/PersistentCharacterData.h"
#include "session/saves/SaveFiles.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/player/BasePlayerCharacterEntity.h"

// Admitting players.
namespace Talvaro
{

namespace
{

bool IsWithinWorld(Vector3 position)
{
	return Length(position) <= NetworkTransform::MaxCoordinate; // false for NaN
}

}

void LanRpgNetworkManager::SerializeClientReadyExtra(NetWriter &writer)
{
	if (!selectedCharacter)
		return;
	if (!IsServer())
		writer.Value(GetGameDataFingerprint()); // first: a host without one of the items can't read the character
	SerializeCharacterData(*selectedCharacter, writer);
	if (!IsServer())
		writer.Value(GuestSaves::EnsureIdOfSave(selectedCharacter->id));
}

void LanRpgNetworkManager::DeserializeClientReadyExtra(ConnectionId connection, NetReader &message)
{
	PlayerCharacterData record;
	// After a map change a guest sends the record that they joined with; the host's is the current one.
	if (const auto carried = hosting.warpingCharacters.find(connection); carried != hosting.warpingCharacters.end())
		record = carried->second;
	else
	{
		const bool isGuest = connection != LocalConnection();
		if (isGuest && message.Read<std::uint64_t>() != GetGameDataFingerprint() && !message.HasFailed())
			return Kick(connection, "UI_ERROR_OTHER_GAME_DATA");
		DeserializeCharacterData(record, message);
		if (isGuest)
			hosting.arrivingSaves[connection] = message.Read<std::string>();
		if (message.HasFailed() ||
			(isGuest && !(SaveFiles::IsValidId(record.id) && SaveFiles::IsValidId(hosting.arrivingSaves[connection]))))
			return Kick(connection, "UI_ERROR_INVALID_CHARACTER_DATA");
		// Several may have loaded the scene for the last place.
		if (isGuest && std::ranges::count(Connections(), ClientStanding::Member,
										  [this](ConnectionId other) { return StandingOf(other); }) > maxConnections)
			return Kick(connection, "UI_ERROR_CONNECTION_REJECTED");
	}

	if (Spawner().IsReadyToInstantiatePlayers())
	{
		LogDevelopment("[LanRpgNetworkManager] Deserializing client ready extra");
		SpawnPlayerCharacter(connection, record);
	}
	else
	{
		LogDevelopment("[LanRpgNetworkManager] Not ready to deserializing client ready extra");
		hosting.pendingSpawnPlayerCharacters.push_back({connection, record});
	}
}

void LanRpgNetworkManager::SpawnPlayerCharacter(ConnectionId connection, PlayerCharacterData &record)
{
	if (!Server() || !Server()->IsConnected(connection))
		return;
	hosting.warpingCharacters.erase(connection);
	if (!ClaimCharacter(connection, record))
		return;

	const auto refuse = [&](const char *reason = "UI_ERROR_UNKNOWN_CHARACTER_TYPE")
	{
		if (connection == LocalConnection())
			Abort(LanguageManager::GetText("UI_ERROR_INVALID_CHARACTER_DATA"));
		else
			Kick(connection, reason);
	};
	auto *prefab = dynamic_cast<BasePlayerCharacterEntity *>(
		GameInstance::CharacterEntities().Find(static_cast<std::uint32_t>(record.entityId)).Get());
	if (!prefab)
	{
		LogError("[LanRpgNetworkManager] Cannot find player character with entity Id: {}", record.entityId);
		return refuse();
	}
	if (!GameInstance::PlayerCharacters().Contains(record.dataId))
	{
		LogError("[LanRpgNetworkManager] Cannot find character class with data Id: {}", record.dataId);
		return refuse();
	}
	if (const char *fault = connection == LocalConnection() ? nullptr : FindCharacterFault(record))
		return refuse(fault);
	if (const auto save = hosting.arrivingSaves.extract(connection))
	{
		const bool isBehind = hosting.guestSaves.Resume(record, save.mapped());
		SendToClient(connection, MsgTypes::SavePending, hosting.guestSaves.Add(record.id));
		if (isBehind) // by an exchange that may not be saved here yet
			hosting.savingGuests.insert(connection);
		else
			SendToClient(connection, MsgTypes::SaveCharacter, NetWriter());
	}
	ValidateCharacterData(record); // saved with this or an older version of the game data
	if (const BaseMapInfo *map = CurrentMapInfo();
		map && (map->Id() != record.currentMapName || !IsWithinWorld(record.currentPosition)))
		record.currentPosition = hosting.teleportPosition.value_or(map->StartPosition());
	if (!IsWithinWorld(record.respawnPosition))
		record.respawnPosition = CurrentMapInfo() ? CurrentMapInfo()->StartPosition() : Zero;

	record.currentPosition = FindEntry(record);
	auto &player = *Instantiate(prefab->Self(), record.currentPosition).Get<BasePlayerCharacterEntity>();
	CloneTo(record, player);
	Spawn(player.Self(), connection);
	player.userId = player.Id();
	if (enableGmCommands == EnableGmCommandType::Everyone || connection == LocalConnection())
		player.userLevel = 1;
	ResumeCharacter(player, record.mountDataId);
	constexpr int maxRemembered = 100; // one after another from the same address; all guests share the room
	const bool isNewcomer =
		connection != LocalConnection() && hosting.guestKeys.ClaimOn(player.Id(), connection) == GuestKeys::Claim::None;
	const bool isWelcome = !isNewcomer || PlayerCharacters().RegisterNewcomer(player) <= maxRemembered;
	PlayerCharacters().RegisterPlayerCharacter(player);
	RestoreGroups(player);
	if (isWelcome && hosting.guestKeys.Remember(player.Id(), connection) && hosting.savedWorld)
		hosting.guestKeys.Save(ownId);
}

bool LanRpgNetworkManager::ClaimCharacter(ConnectionId connection, PlayerCharacterData &record)
{
	if (connection == LocalConnection())
		return true;
	ConnectionId holder = FindHolder(record.id, connection);
	if (holder == NoConnection || holder != LocalConnection()) // a host without a player has no local connection
	{
		record.id = hosting.guestKeys.IdInWorld(record.id, connection, Server()->IsConnected(holder));
		holder = FindHolder(record.id, connection);
	}
	if (record.id.empty())
	{
		Kick(connection, "UI_ERROR_CHARACTER_OF_ANOTHER_PLAYER");
		return false;
	}
	if (holder == NoConnection)
		return true;
	// A player may be back before their old connection has timed out.
	const bool isReplaced = holder != LocalConnection();
	Kick(isReplaced ? holder : connection, "UI_ERROR_CHARACTER_IN_USE");
	if (isReplaced)
		hosting.pendingSpawnPlayerCharacters.push_back({connection, record}); // the holder is removed in the next frame
	return false;
}

// The other connection that plays this character or carries it over a map change, or NoConnection.
ConnectionId LanRpgNetworkManager::FindHolder(const std::string &characterId, ConnectionId asker) const
{
	if (asker == LocalConnection())
		return NoConnection;
	if (selectedCharacter && selectedCharacter->id == characterId)
		return LocalConnection();
	if (const BasePlayerCharacterEntity *player = PlayerCharacters().TryGetPlayerCharacterById(characterId))
		return player->GetConnectionId();
	for (const auto &[connection, record] : hosting.warpingCharacters)
		if (record.id == characterId)
			return connection;
	return NoConnection;
}

// The session remembers memberships over a map change or a reconnect.
void LanRpgNetworkManager::RestoreGroups(BasePlayerCharacterEntity &player)
{
	const auto groupOf = [&](const auto &groups)
	{
		const auto found =
			std::ranges::find_if(groups, [&](const auto &entry) { return entry.second.IsMember(player.Id()); });
		return found == groups.end() ? 0 : found->first;
	};
	// A record that was carried over a map change may name a group that the player has been removed from since.
	player.SetPartyId(0);
	player.SetGuildId(0);
	player.SetGuildRole(0);
	Parties().AttachMember(player, groupOf(Parties().parties));
	Guilds().AttachMember(player, groupOf(Guilds().guilds));
}

}
