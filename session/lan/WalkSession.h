#pragma once

#include <map>
#include <string>
#include <utility>

#include "engine/net/replication/NetworkGameManager.h"

namespace Talvaro
{

class BaseGameEntity;

// A session in which everybody who comes gets a figure of his own at the start place of the map.
class WalkSession : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<WalkSession> &c);

	std::string playerTemplate = "Player";
	std::string startTag = "StartPlace"; // of the objects at which players begin
	std::string worldName = "The vale";  // for those who look for worlds to join
	float deadY = -30.0f;                // who falls so low begins again
	bool startsAlone = false;            // in the scene that it stands in, without being asked

	// The peer's session; made from content/entities/WalkSession.json when it is first asked for, and kept through all
	// scenes.
	static WalkSession &Of(Application &app);

	// Lets others join, who find this world on the local network. Without a player of one's own it is a server alone.
	// False when the port is taken.
	bool OpenWorld(bool hasPlayer);

	// Why the last connection ended, once; empty when nothing went wrong.
	std::string TakeProblem() { return std::exchange(problem, {}); }

protected:
	void SetPlayerReady(ConnectionId connection, NetReader &message) override;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override;
	void OnClientDisconnected(const DisconnectInfo &info) override;
	void OnStopServer() override;
	void OnStart() override;
	void OnLateFrame() override;

private:
	struct Place
	{
		Vector3 position = Zero;
		Quaternion rotation = NoRotation;
	};
	Place StartPlace(ConnectionId connection) const;

	std::map<ConnectionId, Ref<BaseGameEntity>> figures; // of the players
	std::string problem;
};

}
