#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/core/scene/Scenes.h"
#include "engine/net/replication/NetworkIdentity.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro
{

// Somebody who plays on this server.
struct NetworkPlayer
{
	ConnectionId connection = NoConnection;
	bool isReady = false;  // has loaded the scene and gets objects
	bool hasAsked = false; // said so, in this scene
};

// A manager with a world: scenes that the server chooses, and objects that all peers know.
//
// A connecting client is told the online scene, loads it and sends "ready", with bytes that the game appends. So it
// goes again after every change of scene. The peer keeps the manager's object across scenes.
class NetworkGameManager : public NetworkManager
{
public:
	static void Describe(ClassInfo<NetworkGameManager> &c);
	~NetworkGameManager() override;

	std::string offlineScene; // loaded when a server or client has stopped or lost its connection; empty: none is
	std::string onlineScene;  // loaded when the server starts; empty: the scene that is there
	// From how far clients see objects, measured from what they own. 0: from everywhere.
	float visibleRange = 0.0f;

	// Name, whether it is the online scene, progress from 0 to 1.
	Event<const std::string &, bool, float> onLoadSceneStart, onLoadSceneProgress, onLoadSceneFinish;

	// Server: puts a copy of a template on the network. All that is written to it before the frame ends arrives with
	// it.
	NetworkIdentity &Spawn(SceneObject &object, ConnectionId owner = NoConnection);
	// Server: brings a destroyed object of the scene back. None, with a warning, when the scene has no object of this
	// id.
	NetworkIdentity *SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation = NoRotation,
									  ConnectionId owner = NoConnection);
	// Templates from content/ are known to everybody. A living object that is to be copied must be made known on all
	// peers, before its copies are spawned.
	void RegisterTemplate(SceneObject &object);

	// Spawned objects on this peer. An id may arrive before its object: look again on each use.
	NetworkIdentity *Find(ObjectId id) const;
	template <class T> T *Find(ObjectId id) const
	{
		NetworkIdentity *found = Find(id);
		return found ? found->Self().template Get<T>() : nullptr;
	}
	std::vector<NetworkIdentity *> Spawned() const; // in the order of their ids

	// Server: takes everybody to another scene, after all messages that were sent before.
	void ServerSceneChange(const std::string &sceneName);
	bool IsLoadingScene() const;

	// Server: in the order in which they came.
	const std::vector<NetworkPlayer> &Players() const { return players; }
	NetworkPlayer *FindPlayer(ConnectionId connection);

protected:
	// The scene's creation steps have run and its objects are spawned; start steps follow. On a host both run, the
	// server's first.
	virtual void OnServerOnlineSceneLoaded() {}
	virtual void OnClientOnlineSceneLoaded() {}

	virtual void SerializeClientReadyExtra(NetWriter &writer) {}
	virtual void DeserializeClientReadyExtra(ConnectionId connection, NetReader &message) {}
	// Server: a client's ready message, at most one for each scene. The base marks the player and reads the extra
	// bytes.
	virtual void SetPlayerReady(ConnectionId connection, NetReader &message);

	void RegisterServerMessages() override;
	void RegisterClientMessages() override;
	void OnStartServer() override;
	void OnStopServer() override;
	void OnStopClient() override;
	void OnPeerConnected(ConnectionId connection) override;
	// The base destroys what the connection owned, but for objects of the scene. A derived class may do that later.
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override;
	void OnClientDisconnected(const DisconnectInfo &info) override;
	void OnCreate() override;
	void OnDestroy() override;
	void ConnectionEnded(ConnectionId connection) override;
	void UpdateNetwork() override;
	void FlushNetwork() override;

private:
	// What is being loaded, and for whom.
	struct Loading
	{
		SceneLoad load;
		std::string name;
		bool isOnline = false;
		bool isForServer = false;
	};
	struct WaitingReady
	{
		ConnectionId connection;
		NetReader message;
	};

	void BeginLoad(const std::string &name, bool isOnline, bool isForServer);
	void CheckLoad();
	void LoadOfflineScene();
	void ServerSceneIsThere();
	void ClientSceneIsThere();
	void SendSceneTo(ConnectionId connection);
	void HandleSceneChange(ConnectionId sender, NetReader &message);
	void HandleReady(ConnectionId sender, NetReader &message);

	std::vector<NetworkPlayer> players;
	std::optional<Loading> loading;
	std::vector<WaitingReady> waiting; // players who were faster than the server
	std::uint32_t sceneNumber = 0;     // of the server's scene; of the server's on a client
	bool isServerSceneThere = false;
	bool isClientWaiting = false; // the host's own, for the server's scene
	bool isEnding = false;
};

}
