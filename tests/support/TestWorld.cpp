/*
 * Runs a host and its clients as peers in one vector, with the host at the front. Each peer's
 * manager gets a transport factory that layers simulated link conditions over the local network or
 * a given transport. Run advances the shared clock and then gives each peer a frame; starting,
 * joining and waiting are all loops over it.
 */
#include "tests/support/TestWorld.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

ConnectionId TestWorld::Peer::Connection() const
{
	if (manager->IsServer())
		return manager->LocalConnection();
	return manager->Client() ? manager->Client()->Id() : NoConnection;
}

NetworkIdentity &TestWorld::Peer::Spawn(const std::string &templateName, Vector3 position)
{
	const PeerScope scope(App());
	return Manager().Spawn(Instantiate(*App().content.Template(templateName), position));
}

NetworkIdentity &TestWorld::Peer::Spawn(const std::string &templateName, const Peer &owner, Vector3 position)
{
	const ConnectionId connection = owner.Connection();
	const PeerScope scope(App());
	return Manager().Spawn(Instantiate(*App().content.Template(templateName), position), connection);
}

TestWorld::TestWorld(const std::string &scene) : TestWorld(Settings{.scene = scene}) {}

TestWorld::TestWorld(Settings value)
	: settings(std::move(value)), link(std::make_shared<LinkConditions>(settings.link)),
	  network(std::make_shared<LocalNetwork>())
{
	Peer &host = Add();
	NetworkGameManager &manager = host.Manager();
	manager.onlineScene = settings.scene;
	// Join reads the port back from the running manager, so no fixed number is needed here.
	manager.networkPort = 0;
	manager.maxConnections = 1000;
	const bool isStarted = settings.isServerOnly ? manager.StartServer() : manager.StartHost();
	const auto isReady = [&]
	{
		const auto &players = host.Manager().Players();
		// With a local client, the host counts as started once its own player is the only one and
		// is ready. A dedicated server has no such player and only waits for the scene.
		return !manager.IsLoadingScene() && (settings.isServerOnly || (players.size() == 1 && players[0].isReady));
	};
	if (!isStarted || !RunUntil(isReady))
		LogError("[TestWorld] The host did not start");
}

// Clients are destroyed first; otherwise they would handle the host's shutdown.
TestWorld::~TestWorld()
{
	// Popping from the back leaves the host, at the front, until last.
	while (!peers.empty())
		peers.pop_back();
}

TestWorld::Peer &TestWorld::Add()
{
	peers.push_back(std::make_unique<Peer>());
	Peer &peer = *peers.back();
	peer.test = settings.hasGameContent ? std::make_unique<TestPeer>(TestPeer::GameContent(settings.files))
										: std::make_unique<TestPeer>(settings.files);
	SceneObject &object = SceneObject::Make(peer.App(), "NetworkManager");
	peer.manager = settings.makeManager ? &settings.makeManager(object) : &object.Add<NetworkGameManager>();
	// Counted after the push, so the host gets 1 and the first guest 2, which gives their links
	// different random sequences.
	const auto seed = static_cast<std::uint32_t>(peers.size());
	// The factory captures this world and reads its settings, link and time when called, so the
	// world must outlive its peers' managers.
	peer.manager->transportFactory = [this, seed]
	{
		auto inner = settings.transport ? settings.transport() : network->MakeTransport();
		auto lossy = MakeLossyTransport(
			std::move(inner), link, [this] { return time; }, seed);
		return settings.wrap ? settings.wrap(std::move(lossy)) : std::move(lossy);
	};
	return peer;
}

TestWorld::Peer &TestWorld::Join()
{
	const int port = Host().Manager().Port();
	Peer &guest = Add();
	guest.Manager().StartClient("127.0.0.1", port);
	const auto isReady = [&]
	{
		// Readiness is judged by the host's player list, not by the guest's own state, so the host
		// can address the guest once Join succeeds.
		const NetworkPlayer *player = Host().Manager().FindPlayer(guest.Connection());
		return player && player->isReady;
	};
	if (!RunUntil(isReady))
		LogError("[TestWorld] A client failed to join");
	return guest;
}

void TestWorld::Leave(Peer &guest)
{
	// Erasing keeps the order of the others, so the host stays at the front.
	std::erase_if(peers, [&](const auto &peer) { return peer.get() == &guest; });
}

void TestWorld::Run(float seconds, float step)
{
	for (double left = seconds; left > 1e-6; left -= step)
	{
		if (settings.transport)
			std::this_thread::sleep_for(std::chrono::duration<double>(step));
		// Time moves before the frames, so all peers see the same clock within a step.
		time += step;
		for (std::size_t i = 0; i < peers.size(); ++i)
			peers[i]->test->Frame(step);
	}
}

bool TestWorld::RunUntil(const std::function<bool()> &condition, float seconds)
{
	constexpr float step = 1.0f / 60.0f;
	// The condition is tested before the time left, so one that already holds succeeds without a
	// frame, even with 0 seconds.
	for (float left = seconds; !condition(); left -= step)
	{
		if (left <= 0.0f)
			return false;
		Run(step, step);
	}
	return true;
}

}
