#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "server/mmo/map/MapSaver.h"
#include "server/mmo/protocol/ClusterMessages.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// Sends players to other map servers. The character is saved and removed here, and only then is its client told where
// to connect. An instance is a new server for one player or party; they wait in the world until it has registered, and
// stay stored at the place that they left.
class MapWarps
{
public:
	using Player = BasePlayerCharacterEntity;

	static constexpr double InstanceTimeout = 60.0; // seconds until those who wait for an instance are released

	explicit MapWarps(MapNetworkManager &owner) : map(owner) {}

	bool CanReach(const std::string &mapId) const; // the map has a scene and a running server
	// Refuses with a message while no server runs the map.
	void WarpToMap(Player &player, const std::string &mapId, Vector3 position);
	// A party's leader takes along its living members within `joinInstanceMapDistance`. Other members are refused.
	void WarpToInstance(Player &player, const std::string &mapId);
	void OnInstanceAnnounced(const std::string &instanceId);
	void Clear();

	const Component &RoutineOwner() const;

private:
	struct InstanceRequest
	{
		std::vector<Ref<Player>> players;
	};

	// One that was requested here. It counts for a minute, and then until everybody whom it was for has come back or
	// left the game.
	struct OpenInstance
	{
		std::string address; // the requester's
		double requestTime;  // unscaled
		std::vector<std::string> characterIds;
	};

	void Depart(Player &player, Destination destination, const CentralServerPeerInfo &server);
	void SendClientOn(ConnectionId connection, CentralServerPeerInfo server);
	bool MayOpenInstance(const Player &player);
	bool IsElsewhere(const std::string &characterId) const;
	void OnRequestSpawnMap(const std::string &instanceId, std::uint32_t ackId, AckResponseCode code,
						   const ResponseSpawnMapMessage &response);
	Routine ReleaseAfterTimeout(std::string instanceId);
	void Release(const std::string &instanceId);

	MapNetworkManager &map;
	std::map<std::string, InstanceRequest> instanceRequests; // by instance id
	std::vector<OpenInstance> openInstances;
};

}
