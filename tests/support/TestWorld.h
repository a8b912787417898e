#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/net/replication/NetworkGameManager.h"
#include "engine/net/transport/LocalTransport.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// A host and its guests in one process, for tests: no ports, no waiting. Time passes only in Run.
//
//   TestWorld world("Meadow");
//   auto &owner = world.Join(), &stranger = world.Join();
//   const ObjectId hive = world.Host().Spawn("Beehive", owner).Id();
//   world.Run(1.0f);
//   stranger.Get<BeehiveEntity>(hive)->RequestTakeHoney(2);
class TestWorld
{
public:
	struct Settings
	{
		std::string scene = {}; // none: an empty one
		TestPeer::Files files = {};
		bool hasGameContent = true; // besides the files
		// Puts a manager on a new object; none: a plain NetworkGameManager. Called for each peer.
		std::function<NetworkGameManager &(SceneObject &)> makeManager = {};
		LinkConditions link = {};  // can be changed later: world.Link()
		bool isServerOnly = false; // a server without a player of its own
		// In place of the connection within the process. The world's time is then real time.
		TransportFactory transport = {};
		// Around each peer's connection, to look at the bytes.
		std::function<std::unique_ptr<Transport>(std::unique_ptr<Transport>)> wrap = {};
	};

	class Peer
	{
	public:
		TestPeer &Test() { return *test; }
		Application &App() { return test->App(); }
		NetworkGameManager &Manager() { return *manager; }
		// The server's id of this peer's connection.
		ConnectionId Connection() const;

		// The object as this peer knows it, or none.
		template <class T> T *Get(ObjectId id) { return Manager().template Find<T>(id); }

		// Host: a copy of a template on the network.
		NetworkIdentity &Spawn(const std::string &templateName, Vector3 position = Zero);
		NetworkIdentity &Spawn(const std::string &templateName, const Peer &owner, Vector3 position = Zero);

	private:
		friend class TestWorld;
		std::unique_ptr<TestPeer> test;
		Ref<NetworkGameManager> manager;
	};

	explicit TestWorld(const std::string &scene = {});
	explicit TestWorld(Settings settings);
	~TestWorld();

	Peer &Host() { return *peers.front(); }
	// A guest who has connected, loaded the scene and said "ready".
	Peer &Join();
	void Leave(Peer &guest); // the reference ends
	const std::vector<std::unique_ptr<Peer>> &Peers() const { return peers; }

	// Advances all peers in turn.
	void Run(float seconds, float step = 1.0f / 60.0f);
	// Until the condition holds; false when it does not within so many seconds.
	bool RunUntil(const std::function<bool()> &condition, float seconds = 10.0f);

	LinkConditions &Link() { return *link; }

private:
	Peer &Add();

	Settings settings;
	std::shared_ptr<LinkConditions> link;
	std::shared_ptr<LocalNetwork> network;
	std::vector<std::unique_ptr<Peer>> peers;
	double time = 0.0;
};

}
