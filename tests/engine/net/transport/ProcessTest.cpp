/*
 * Runs a host and two clients as forked processes, so that peers can be killed without a goodbye
 * and the others have to notice by timeout. Each child runs RunPeer and writes one line per event
 * to a pipe; the parent's Process object reads these lines and sends single-byte commands through
 * a second pipe. WaitForLine consumes what it reads, so the test has to wait for lines in the
 * order in which a child writes them.
 */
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

// Peers in separate processes, which use LAN discovery and can be killed.
namespace Talvaro
{
namespace
{

constexpr double peerTimeout = 3.0; // seconds

class Manager : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<Manager> &c) { c.Base<NetworkGameManager>(); }
	// Has to be set before networking starts, since the callbacks call it unchecked and an empty
	// std::function throws.
	std::function<void(const std::string &)> reportLine;

private:
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		NetworkGameManager::OnPeerDisconnected(connection, info);
		reportLine("left " + std::string(NameOf(info.reason)));
	}
	void OnClientDisconnected(const DisconnectInfo &info) override
	{
		reportLine("lost " + std::string(NameOf(info.reason)));
	}
};

// A child process: either a host that adds a bee every frame, or a client that discovers and joins it.
void RunPeer(bool isHost, int discoveryPort, int commands, int reports)
{
	const auto reportLine = [&](const std::string &line)
	{
		const std::string whole = line + "\n";
		if (write(reports, whole.data(), whole.size()) < 0)
			_exit(1);
	};
	TestPeer peer(HiveWorld().files);
	SceneObject &object = SceneObject::Make(*peer, "Manager");
	auto &manager = object.Add<Manager>();
	auto &discovery = object.Add<LanDiscovery>();
	manager.reportLine = reportLine;
	manager.transportFactory = [] { return MakeUdpTransport(peerTimeout); };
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
											  // Stopping the search first keeps a further
											  // broadcast from starting a second connection.
											  discovery.StopClient();
											  reportLine("found " + text);
											  manager.StartClient(host.address, host.port);
										  });
		discovery.StartClient();
	}
	std::string scene;
	int bees = 0;
	peer->AddFrameCallback(FramePhase::End,
						   [&]
						   {
							   char command = 0;
							   // The pipe is non-blocking, so without a command this read fails at
							   // once and the frame goes on.
							   if (read(commands, &command, 1) == 1)
								   manager.ServerSceneChange("Wood");
							   if (manager.Spawned().empty())
								   return;
							   Hive &hive = *manager.Spawned()[0]->Get<Hive>();
							   if (isHost)
								   hive.bees += 1;
							   if (scene != peer->scenes.ActiveName())
								   reportLine("scene " + (scene = peer->scenes.ActiveName()));
							   // Integer division reports each crossing of a multiple of 60, such
							   // as 59 to 60, even if a client's replicated count skips the exact
							   // multiple.
							   if (hive.bees / 60 != bees / 60)
								   reportLine("bees");
							   bees = hive.bees;
						   });
	peer->Run();
}

class Process
{
public:
	Process(bool isHost, int discoveryPort)
	{
		int commands[2], reports[2];
		EXPECT_EQ(pipe2(commands, O_NONBLOCK) | pipe(reports), 0);
		id = fork();
		if (id == 0)
		{
			RunPeer(isHost, discoveryPort, commands[0], reports[1]);
			// Keeps the child from returning into the test runner it was forked from, which would
			// go on with the parent's tests.
			_exit(0);
		}
		close(commands[0]);
		// With the parent's copy of the write end closed, the child holds the last one, so read
		// returns 0 once it dies and WaitForLine needn't sit out its timeout. Closing it here also
		// keeps children forked later from inheriting it.
		close(reports[1]);
		command = commands[1];
		report = reports[0];
	}
	~Process()
	{
		Kill();
		close(command);
		close(report);
	}

	void Kill()
	{
		if (id > 0)
		{
			kill(id, SIGKILL);
			// Reaps the child and zeroes the id, so that the destructor's call does nothing after
			// an explicit Kill.
			waitpid(std::exchange(id, 0), nullptr, 0);
		}
	}

	void SendCommand() const { EXPECT_EQ(write(command, "x", 1), 1); }

	// Reads the child's output until this line appears. Returns false on timeout.
	bool WaitForLine(const std::string &line, double seconds = 30.0)
	{
		const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
		for (;;)
		{
			// Complete lines are used up before more is read, and a partial line stays in output
			// until its end arrives. Lines that don't match are dropped.
			if (const auto newline = output.find('\n'); newline != output.npos)
			{
				const std::string next = output.substr(0, newline);
				output.erase(0, newline + 1);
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
			output.append(bytes, static_cast<std::size_t>(size));
		}
	}

private:
	pid_t id = 0;
	int command = 0, report = 0;
	std::string output;
};

int FreePort()
{
	const int handle = socket(AF_INET, SOCK_DGRAM, 0);
	sockaddr_in address{};
	address.sin_family = AF_INET;
	socklen_t size = sizeof address;
	// The zeroed address has port 0, so the kernel picks a free port, which getsockname then reads
	// back.
	bind(handle, reinterpret_cast<sockaddr *>(&address), size);
	getsockname(handle, reinterpret_cast<sockaddr *>(&address), &size);
	close(handle);
	return ntohs(address.sin_port);
}

TEST(Processes, DiscoverTheHostAndSurviveKilledPeers)
{
	const int port = FreePort();
	// The clients start before the host; they repeat their search every 0.1 seconds, so they still
	// find it.
	Process guest(false, port), other(false, port), host(true, port);
	for (Process *each : {&guest, &other})
	{
		EXPECT_TRUE(each->WaitForLine("found a game"));
		EXPECT_TRUE(each->WaitForLine("scene Meadow"));
	}
	host.SendCommand();
	for (Process *each : {&host, &guest, &other})
		EXPECT_TRUE(each->WaitForLine("scene Wood"));

	other.Kill();
	EXPECT_TRUE(host.WaitForLine("left Timeout"));
	EXPECT_TRUE(host.WaitForLine("bees"));
	EXPECT_TRUE(guest.WaitForLine("bees"));
	host.Kill();
	EXPECT_TRUE(guest.WaitForLine("lost Timeout", 2.0 * peerTimeout));
}

}
}
