#pragma once

#include <map>
#include <string>
#include <utility>

#include "engine/net/replication/NetworkGameManager.h"

namespace Talvaro
{

class BaseGameEntity;

// A session that spawns an entity for each joining player at one of the map's spawn points.
class WalkSession : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<WalkSession> &c);

	std::string playerTemplate = "Player";
	std::string startTag = "SpawnPoint"; // tag of the spawn point objects
	std::string worldName = "The vale";  // advertised by LAN discovery
	float deadY = -30.0f;                // kill plane: players below it return to their spawn point
	bool startsAlone = false;            // starts an offline host as soon as its scene starts

	// The peer's session; made from content/entities/WalkSession.json when it is first asked for, and kept through all
	// scenes.
	static WalkSession &Of(Application &app);

	// Starts a host, or a dedicated server without `hasPlayer`, and advertises it on the LAN. Returns false when the
	// port is in use.
	bool OpenWorld(bool hasPlayer);

	// Returns and clears the reason for the last disconnect; empty when there was none.
	std::string TakeDisconnectMessage() { return std::exchange(disconnectMessage, {}); }

protected:
	void SetPlayerReady(ConnectionId connection, NetReader &message) override;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override;
	void OnClientDisconnected(const DisconnectInfo &info) override;
	void OnStopServer() override;
	void OnStart() override;
	void OnLateUpdate() override;

private:
	struct SpawnPoint
	{
		Vector3 position = Zero;
		Quaternion rotation = IdentityRotation;
	};
	SpawnPoint GetSpawnPoint(ConnectionId connection) const;

	std::map<ConnectionId, Ref<BaseGameEntity>> playerEntities;
	std::string disconnectMessage;
};

}
