#include <chrono>
#include <csignal>
#include <string>

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/net/transport/ClientEndpoint.h"
#include "engine/net/transport/LanDiscovery.h"
#include "tests/engine/net/replication/Hive.h"
#include "tests/support/TestPeer.h"

// Peers in processes of their own, which find each other on the network and can be killed.
namespace Talvaro
{
namespace
{

constexpr double silence = 3.0; // seconds until a peer is given up

class Manager : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<Manager> &c) { c.Base<NetworkGameManager>(); }
	std::function<void(const std::string &)> say;

private:
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		NetworkGameManager::OnPeerDisconnected(connection, info);
		say("left " + std::string(NameOf(info.reason)));
	}
	void OnClientDisconnected(const DisconnectInfo &info) override { say("lost " + std::string(NameOf(info.reason))); }
};

// What the children do: a host who adds a bee in each frame, or a guest who looks for him.
void RunPeer(bool isHost, int discoveryPort, int orders, int reports)
{
	const auto say = [&](const std::string &line)
	{
		const std::string whole = line + "\n";
		if (write(reports, whole.data(), whole.size()) < 0)
			_exit(1);
	};
	TestPeer peer(HiveWorld().files);
	SceneObject &object = SceneObject::Make(*peer, "Manager");
	auto &manager = object.Add<Manager>();
	auto &discovery = object.Add<LanDiscovery>();
	manager.say = say;
	manager.transportFactory = [] { return MakeUdpTransport(silence); };
	discovery.discoveryPort = discoveryPort;
	discovery.searchInterval = 0.1f;
	if (isHost)
	{
		manager.networkPort = 0;
		manager.onlineScene = "Meadow";
		manager.StartHost();
		discovery.StartServer("a game", manager.Port());
	}
	else
	{
		discovery.onReceivedBroadcast.Add(&manager,
										  [&](const RemoteEndPoint &host, const std::string &text)
										  {
											  discovery.StopClient();
											  say("found " + text);
											  manager.StartClient(host.address, host.port);
										  });
		discovery.StartClient();
	}
	std::string scene;
	int bees = 0;
	peer->AddWork(FramePart::End,
				  [&]
				  {
					  char order = 0;
					  if (read(orders, &order, 1) == 1)
						  manager.ServerSceneChange("Wood");
					  if (manager.Spawned().empty())
						  return;
					  Hive &hive = *manager.Spawned()[0]->Get<Hive>();
					  if (isHost)
						  hive.bees += 1;
					  if (scene != peer->scenes.ActiveName())
						  say("scene " + (scene = peer->scenes.ActiveName()));
					  if (hive.bees / 60 != bees / 60)
						  say("bees");
					  bees = hive.bees;
				  });
	peer->Run();
}

class Process
{
public:
	Process(bool isHost, int discoveryPort)
	{
		int orders[2], reports[2];
		EXPECT_EQ(pipe2(orders, O_NONBLOCK) | pipe(reports), 0);
		id = fork();
		if (id == 0)
		{
			RunPeer(isHost, discoveryPort, orders[0], reports[1]);
			_exit(0);
		}
		close(orders[0]);
		close(reports[1]);
		order = orders[1];
		report = reports[0];
	}
	~Process()
	{
		Kill();
		close(order);
		close(report);
	}

	void Kill()
	{
		if (id > 0)
		{
			kill(id, SIGKILL);
			waitpid(std::exchange(id, 0), nullptr, 0);
		}
	}

	void Order() const { EXPECT_EQ(write(order, "x", 1), 1); }

	// Reads on until it says so; false when it does not within so many seconds.
	bool Says(const std::string &line, double seconds = 30.0)
	{
		const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
		for (;;)
		{
			if (const auto place = heard.find('\n'); place != heard.npos)
			{
				const std::string next = heard.substr(0, place);
				heard.erase(0, place + 1);
				if (next == line)
					return true;
				continue;
			}
			const auto left =
				std::chrono::duration_cast<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
			pollfd waiting{report, POLLIN, 0};
			char bytes[256];
			if (left.count() <= 0 || poll(&waiting, 1, static_cast<int>(left.count())) <= 0)
				return false;
			const auto size = read(report, bytes, sizeof bytes);
			if (size <= 0)
				return false;
			heard.append(bytes, static_cast<std::size_t>(size));
		}
	}

private:
	pid_t id = 0;
	int order = 0, report = 0;
	std::string heard;
};

int FreePort()
{
	const int handle = socket(AF_INET, SOCK_DGRAM, 0);
	sockaddr_in address{};
	address.sin_family = AF_INET;
	socklen_t size = sizeof address;
	bind(handle, reinterpret_cast<sockaddr *>(&address), size);
	getsockname(handle, reinterpret_cast<sockaddr *>(&address), &size);
	close(handle);
	return ntohs(address.sin_port);
}

TEST(Processes, FindEachOtherAndOutliveEachOther)
{
	const int port = FreePort();
	Process guest(false, port), other(false, port), host(true, port);
	for (Process *each : {&guest, &other})
	{
		EXPECT_TRUE(each->Says("found a game"));
		EXPECT_TRUE(each->Says("scene Meadow"));
	}
	host.Order();
	for (Process *each : {&host, &guest, &other})
		EXPECT_TRUE(each->Says("scene Wood"));

	other.Kill();
	EXPECT_TRUE(host.Says("left Timeout"));
	EXPECT_TRUE(host.Says("bees"));
	EXPECT_TRUE(guest.Says("bees"));
	host.Kill();
	EXPECT_TRUE(guest.Says("lost Timeout"));
}

}
}
