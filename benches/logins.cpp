// What a flood of wrong passwords costs the players of a map server. As in a real cluster, the central server has a
// process of its own, where 100 connections send 2,000 guesses a second.

#include <atomic>
#include <thread>

#include <csignal>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include "apps/all_classes/AllClasses.h"
#include "benches/BenchReport.h"
#include "benches/CrowdedMapServer.h"
#include "engine/core/text/Log.h"
#include "tests/support/TestCluster.h"

using namespace Talvaro;
using namespace Talvaro::MMO;

namespace
{

constexpr int framesPerSecond = 60, guessesPerSecond = 2000, linkCount = 100;
constexpr double frameSeconds = 1.0 / framesPerSecond;

// Memory that both processes see.
struct Control
{
	std::atomic<bool> isFlooded = false, isOver = false;
	std::atomic<std::int64_t> answers = 0;          // to the guesses, refusals included
	std::atomic<double> quiet = 0.0, flooded = 0.0; // the central server's frames: median CPU times in seconds
};

// The central server and the flooders, in real time.
class FloodedCentral
{
public:
	explicit FloodedCentral(Control &control) : control(control)
	{
		cluster.Database().CreateUserLogin("Victim", TestCluster::password);
		guest = &cluster.AddClient();
		cluster.ConnectToCentral(*guest);
	}

	void Run()
	{
		while (!control.isOver)
		{
			const bool isFlooded = control.isFlooded;
			(isFlooded ? control.flooded : control.quiet) = RunPhase(isFlooded);
		}
	}

private:
	// Runs until the flood begins or ends, or all is over. Then the flooders leave, which drops the guesses that still
	// wait.
	double RunPhase(bool isFlooded)
	{
		std::vector<std::unique_ptr<ClientEndpoint>> links;
		for (int i = 0; isFlooded && i < linkCount; ++i)
		{
			links.push_back(std::make_unique<ClientEndpoint>(guest->App(), cluster.MakeTransport(*guest)));
			links.back()->HandleResponses(MMOMessageTypes::ResponseUserLogin);
			links.back()->Connect("127.0.0.1", TestCluster::centralPort);
		}
		std::vector<double> frames;
		auto due = std::chrono::steady_clock::now();
		for (int frame = 0, sent = 0; control.isFlooded == isFlooded && !control.isOver; ++frame)
		{
			for (; isFlooded && sent < frame * guessesPerSecond / framesPerSecond; ++sent)
				links[sent % linkCount]->Request(MMOMessageTypes::RequestUserLogin,
												 RequestUserLoginMessage{"Victim", "guess"},
												 [this](AckResponseCode, NetReader &) { ++control.answers; });
			for (const auto &link : links)
			{
				link->Update();
				link->Flush();
			}
			guest->Frame(frameSeconds);
			frames.push_back(MeasureThreadCpu([&] { cluster.CentralServer()->Frame(frameSeconds); }));
			std::this_thread::sleep_until(due += std::chrono::microseconds(1000000 / framesPerSecond));
		}
		for (const auto &link : links)
			link->Stop();
		return Median(std::move(frames));
	}

	Control &control;
	TestCluster cluster{{.maps = {}}};
	TestCluster::Client *guest = nullptr;
};

}

int main()
{
	SetLogLevel(LogLevel::Error);
	auto &control =
		*new (mmap(nullptr, sizeof(Control), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Control;
	const pid_t central = fork();
	if (central == 0)
	{
		prctl(PR_SET_PDEATHSIG, SIGKILL);
		FloodedCentral(control).Run();
		return 0;
	}

	RegisterAllClasses();
	const TestFolder folder;
	CrowdedMapServer server(folder / "map.sqlite3");
	const auto run = [&](bool isFlooded)
	{
		control.isFlooded = isFlooded;
		std::vector<double> frames;
		auto due = std::chrono::steady_clock::now();
		for (int frame = 0; frame < 40; ++frame)
		{
			const double time = server.Frame();
			if (frame >= 10)
				frames.push_back(time);
			std::this_thread::sleep_until(due += std::chrono::milliseconds(33));
		}
		return Median(std::move(frames));
	};
	run(false);
	BenchReport report;
	report.CompareMedians(
		"map frame with 2,000 wrong passwords a second / without", 1.2, [&] { return run(true); },
		[&] { return run(false); }, 11);
	control.isOver = true;
	waitpid(central, nullptr, 0);
	if (control.answers == 0)
		throw std::runtime_error("the guesses did not arrive");
	report.Add("central's work for them / the time between its frames",
			   (control.flooded - control.quiet) / frameSeconds, 0.02);
	return report.Status();
}
