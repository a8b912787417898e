#include "server/mmo/map/MapWarps.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "core/maps/MapInfo.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/EnumNames.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/PartyService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

bool HasScene(const std::string &mapId)
{
	return MapInfoExtension::IsSceneSet(GameInstance::MapInfos().Find(mapId));
}

// In a war of guilds or factions, a party may have members of both sides.
bool AreOnOneSide(BasePlayerCharacterEntity &leader, BasePlayerCharacterEntity &member)
{
	const auto *info = dynamic_cast<const MapInfo *>(MapNetworkManager::CurrentMapInfo());
	return (info && info->pvpMode == PvpMode::None) || leader.IsAlly(member);
}
}

bool MapWarps::CanReach(const std::string &mapId) const
{
	return map.mapServerConnectionIdsBySceneName.contains(mapId) && HasScene(mapId);
}

void MapWarps::WarpToMap(Player &player, const std::string &mapId, Vector3 position)
{
	if (CanReach(mapId))
		Depart(player, {.location = MapLocation{mapId, position}}, map.mapServerConnectionIdsBySceneName.at(mapId));
	else if (HasScene(mapId))
		player.SendGameMessage(GameMessage::ServiceNotAvailable);
}

void MapWarps::WarpToInstance(Player &player, const std::string &mapId)
{
	if (!HasScene(mapId))
		return;
	const PartyData *party = map.Parties().TryGetParty(player.PartyId());
	if (party && !party->IsLeader(player.Id()))
	{
		player.SendGameMessage(GameMessage::NotPartyLeader);
		return;
	}
	if (!MayOpenInstance(player))
	{
		player.SendGameMessage(GameMessage::ServiceNotAvailable);
		return;
	}

	const std::string instanceId = GenericUtils::GetUniqueId();
	InstanceRequest &request = instanceRequests[instanceId];
	if (party)
		for (Player *other : player.FindCharacters<Player>(GameInstance::Singleton()->joinInstanceMapDistance))
			if (other != &player && !other->IsDead() && party->IsMember(other->Id()) && AreOnOneSide(player, *other) &&
				map.CanWarpCharacter(*other))
				request.players.emplace_back(other);
	request.players.emplace_back(&player);
	OpenInstance &opened = openInstances.emplace_back(
		OpenInstance{map.Server()->AddressOf(player.GetConnectionId()), map.App().clock.UnscaledTime(), {}});
	for (Player *waiting : request.players)
	{
		waiting->SetIsWarping(true);
		opened.characterIds.push_back(waiting->Id());
	}

	const auto ackId = std::make_shared<std::uint32_t>();
	*ackId = map.CentralLink().Request<ResponseSpawnMapMessage>(
		MMOMessageTypes::RequestSpawnMap, RequestSpawnMapMessage{mapId, instanceId},
		[this, instanceId, ackId](AckResponseCode code, const ResponseSpawnMapMessage &response)
		{ OnRequestSpawnMap(instanceId, *ackId, code, response); });
	ReleaseAfterTimeout(instanceId);
}

void MapWarps::OnInstanceAnnounced(const std::string &instanceId)
{
	const auto request = instanceRequests.extract(instanceId);
	if (!request)
		return;
	for (Player *player : request.mapped().players)
		if (player)
			Depart(*player, {.instanceId = instanceId}, map.instanceMapServerConnectionIdsByInstanceId.at(instanceId));
}

void MapWarps::Clear()
{
	instanceRequests.clear();
	openInstances.clear();
}

const Component &MapWarps::RoutineOwner() const
{
	return map;
}

void MapWarps::Depart(Player &player, Destination destination, const CentralServerPeerInfo &server)
{
	const ConnectionId connection = player.GetConnectionId();
	if (map.PlayerCharacters().TryGetPlayerCharacter(connection) != &player)
	{
		player.SetIsWarping(false);
		return;
	}
	player.SetIsWarping(true);
	map.Saves().Depart(player, std::move(destination),
					   [this, connection, server] { SendClientOn(connection, server); });
}

void MapWarps::SendClientOn(ConnectionId connection, CentralServerPeerInfo server)
{
	// The map's server may have been replaced during the save.
	if (const auto newest = map.mapServerConnectionIdsBySceneName.find(server.extra);
		server.peerType == CentralServerPeerType::MapServer && newest != map.mapServerConnectionIdsBySceneName.end())
		server = newest->second;
	map.SendToClient(connection, MsgTypes::Warp, MMOWarpMessage{server.networkAddress, server.networkPort});
}

bool MapWarps::MayOpenInstance(const Player &player)
{
	const double now = map.App().clock.UnscaledTime();
	std::erase_if(openInstances,
				  [&](const OpenInstance &instance)
				  {
					  return now - instance.requestTime >= InstanceTimeout &&
							 std::ranges::none_of(instance.characterIds,
												  [&](const auto &id) { return IsElsewhere(id); });
				  });
	const std::string address = map.Server()->AddressOf(player.GetConnectionId());
	return map.maxInstancesOfAddress <= 0 ||
		   std::ranges::count(openInstances, address, &OpenInstance::address) < map.maxInstancesOfAddress;
}

bool MapWarps::IsElsewhere(const std::string &characterId) const
{
	return map.usersById.contains(characterId) && !map.PlayerCharacters().TryGetPlayerCharacterById(characterId);
}

void MapWarps::OnRequestSpawnMap(const std::string &instanceId, std::uint32_t ackId, AckResponseCode code,
								 const ResponseSpawnMapMessage &response)
{
	LogInfo("Spawn Map Ack Id: {}  Status: {} Error: {}", ackId, NameOf(code), NameOf(response.error));
	if (code != AckResponseCode::Success)
		Release(instanceId);
}

Routine MapWarps::ReleaseAfterTimeout(std::string instanceId)
{
	co_await RealSeconds{InstanceTimeout};
	Release(instanceId);
}

void MapWarps::Release(const std::string &instanceId)
{
	const auto request = instanceRequests.extract(instanceId);
	if (!request)
		return;
	for (Player *player : request.mapped().players)
		if (player)
		{
			player->SetIsWarping(false);
			player->SendGameMessage(GameMessage::ServiceNotAvailable);
		}
}

}
