// What a flood of wrong passwords costs the players. The central server and a map server with 20 players share this
// thread and run in real time, while 100 connections send 2,000 guesses a second.

#include <thread>

#include "benches/BenchReport.h"
#include "engine/core/text/Log.h"
#include "tests/support/TestCluster.h"

using namespace Talvaro;
using namespace Talvaro::MMO;

namespace
{

constexpr int framesPerSecond = 60, guessesPerSecond = 2000, linkCount = 100, playerCount = 20;
constexpr double frameSeconds = 1.0 / framesPerSecond;

class FloodedCluster
{
public:
	struct FrameTimes
	{
		double map, central; // medians, in seconds on the wall clock
	};

	FloodedCluster()
	{
		for (int i = 0; i < playerCount; ++i)
			cluster.Add("Player" + std::to_string(i));
		for (TestCluster::Client *client : cluster.Clients())
			cluster.BeginEnter(*client);
		cluster.Run(3.0f);
		cluster.Database().CreateUserLogin("Victim", TestCluster::password);
		guest = &cluster.AddClient();
		cluster.ConnectToCentral(*guest);
	}

	// Runs for a second. Afterwards the flooders leave, which drops the guesses that still wait.
	FrameTimes Run(bool isFlooded)
	{
		std::vector<std::unique_ptr<ClientEndpoint>> links;
		for (int i = 0; isFlooded && i < linkCount; ++i)
		{
			links.push_back(std::make_unique<ClientEndpoint>(guest->App(), cluster.MakeTransport(*guest)));
			links.back()->HandleResponses(MMOMessageTypes::ResponseUserLogin);
			links.back()->Connect("127.0.0.1", TestCluster::centralPort);
		}

		constexpr int warmUpFrames = 20;
		std::vector<double> map, central;
		auto due = std::chrono::steady_clock::now();
		for (int frame = 0, sent = 0; frame < warmUpFrames + framesPerSecond; ++frame)
		{
			for (; isFlooded && sent < frame * guessesPerSecond / framesPerSecond; ++sent)
				links[sent % linkCount]->Request(MMOMessageTypes::RequestUserLogin,
												 RequestUserLoginMessage{"Victim", "guess"},
												 [](AckResponseCode, NetReader &) {});
			for (const auto &link : links)
			{
				link->Update();
				link->Flush();
			}
			for (TestCluster::Client *client : cluster.Clients())
				client->Frame(frameSeconds);
			for (TestCluster::Server *server : cluster.Servers())
			{
				const double seconds = Measure([&] { server->Frame(frameSeconds); });
				if (frame >= warmUpFrames && (server->Map().IsServer() || server->Central().IsServer()))
					(server->Map().IsServer() ? map : central).push_back(seconds);
			}
			std::this_thread::sleep_until(due += std::chrono::microseconds(1000000 / framesPerSecond));
		}
		for (const auto &link : links)
			link->Stop();
		cluster.Run(0.2f);
		return {Median(map), Median(central)};
	}

private:
	TestCluster cluster{{.maps = {"Field"}}};
	TestCluster::Client *guest = nullptr;
};

}

int main()
{
	SetLogLevel(LogLevel::Error);
	BenchReport report;
	FloodedCluster cluster;
	std::vector<double> mapRatios, centralRatios;
	for (int i = 0; i < 9; ++i)
	{
		const auto quiet = cluster.Run(false), flooded = cluster.Run(true);
		mapRatios.push_back(flooded.map / quiet.map);
		// An idle central server's frame takes microseconds, so the baseline is the interval between its frames.
		centralRatios.push_back((frameSeconds + flooded.central - quiet.central) / frameSeconds);
	}
	report.Add("map frame with 2,000 wrong passwords a second / without", Median(mapRatios), 1.2);
	report.Add("central's frame interval plus the flood's work / interval", Median(centralRatios), 1.2);
	return report.Status();
}
