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

// A host and its clients in one process, for tests. It uses no sockets, and simulated time only advances in Run.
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
		std::string scene = {}; // empty: an empty scene
		TestPeer::Files files = {};
		bool hasGameContent = true; // load content/ in addition to `files`
		// Adds the manager to a new object, once per peer. The default is a plain NetworkGameManager.
		std::function<NetworkGameManager &(SceneObject &)> makeManager = {};
		LinkConditions link = {};  // can be changed later: world.Link()
		bool isServerOnly = false; // a dedicated server without a local client
		// Replaces the in-process transport. The world then runs in real time.
		TransportFactory transport = {};
		// Decorates each peer's transport, for example to record its packets.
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

		// This peer's instance of the object, or null.
		template <class T> T *Get(ObjectId id) { return Manager().template Find<T>(id); }

		// Host: instantiates a template and spawns it.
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
	// Adds a client and runs until it has connected, loaded the scene and is ready.
	Peer &Join();
	void Leave(Peer &guest); // invalidates the reference
	const std::vector<std::unique_ptr<Peer>> &Peers() const { return peers; }

	// Advances all peers in turn.
	void Run(float seconds, float step = 1.0f / 60.0f);
	// Runs until the condition holds. Returns false on timeout.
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
