/*
 * Starts real programs, mostly short shell scripts, and checks how they are started, watched and
 * ended, and how signals end a peer. Exit callbacks arrive while the peer runs frames, and files
 * written by the scripts show when they are ready. Where a peer has to be killed or signalled, it
 * lives in a forked child that leaves with _exit, and the test judges it by its exit status, its
 * files or the programs it started.
 */
#include "engine/platform/Processes.h"

#include <csignal>
#include <fstream>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/platform/Termination.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

namespace
{

// Runs frames until the condition holds, at most ten seconds.
template <class F> bool Eventually(TestPeer &peer, F &&holds)
{
	for (int i = 0; i < 10'000 && !holds(); ++i)
	{
		usleep(1000);
		peer.Frame(0.001);
	}
	return holds();
}

std::string ReadText(const std::filesystem::path &path)
{
	std::ifstream file(path);
	return std::string(std::istreambuf_iterator(file), {});
}

}

TEST(Processes, PassArgumentsVerbatimAndReportExitStatus)
{
	const TestFolder folder;
	TestPeer peer;
	auto &processes = peer->Get<Processes>();
	std::vector<int> ended;
	const auto note = [&](int status) { ended.push_back(status); };

	// A shell that parsed this text would run the command, drop the quotes or expand the star, so
	// an identical copy proves that no shell touched the argument.
	const std::string odd = "a b; $(exit 9) \"'*";
	// After -c and the script, sh takes the next argument as $0, so the second "sh" only fills
	// that place; the odd text is $1 and the path $2.
	ASSERT_TRUE(processes.Start({"sh", "-c", "printf %s \"$1\" >\"$2\"; exit 7", "sh", odd, folder / "told"}, note));
	ASSERT_TRUE(Eventually(peer, [&] { return !ended.empty(); }));
	EXPECT_EQ(ended.back(), 7);
	EXPECT_EQ(ReadText(folder / "told"), odd);

	const auto sleeper = processes.Start({"sleep", "60"}, note);
	ASSERT_TRUE(sleeper);
	EXPECT_TRUE(processes.IsRunning(*sleeper));
	processes.Terminate(*sleeper);
	ASSERT_TRUE(Eventually(peer, [&] { return ended.size() == 2; }));
	// A program ended by a signal reports 128 plus its number, 143 for SIGTERM.
	EXPECT_EQ(ended.back(), 128 + SIGTERM);
	EXPECT_FALSE(processes.IsRunning(*sleeper));

	// A process that ignores SIGTERM.
	processes.gracePeriodSeconds = 0.05;
	// The script writes its file only after the trap is set, so waiting for it ensures that
	// SIGTERM doesn't arrive too early. Once the grace period is over, SIGKILL has to follow.
	const auto stubborn = processes.Start(
		{"sh", "-c", "trap '' TERM; echo >\"$1\"; while :; do sleep 1; done", "sh", folder / "ready"}, note);
	ASSERT_TRUE(Eventually(peer, [&] { return std::filesystem::exists(folder / "ready"); }));
	processes.Terminate(*stubborn);
	ASSERT_TRUE(Eventually(peer, [&] { return ended.size() == 3; }));
	EXPECT_EQ(ended.back(), 128 + SIGKILL);

	EXPECT_FALSE(processes.Start({"/no/such/program"}, note));
	EXPECT_FALSE(StartDetached({"/no/such/program"}));
	EXPECT_TRUE(StartDetached({"true"}));
}

TEST(Processes, TerminateWithThePeerOrTheParent)
{
	const TestFolder folder;
	// exec keeps the process id, so the number that the shell writes is also that of sleep.
	const std::vector<std::string> program = {"sh", "-c", "echo $$ >\"$1\"; exec sleep 60", "sh", folder / "id"};
	const auto startedId = [&]
	{
		// The line break shows that the id is complete. The file is then removed, so the next call
		// can't read the id of an earlier program.
		for (int i = 0; i < 5000 && !ReadText(folder / "id").ends_with('\n'); ++i)
			usleep(1000);
		const int id = std::atoi(ReadText(folder / "id").c_str());
		std::filesystem::remove(folder / "id");
		return id;
	};
	// A dead process may remain a zombie until its new parent reaps it.
	const auto isAlive = [](int id)
	{
		// The state letter follows the name in parentheses, as in "(sleep) Z". A missing file
		// reads as empty and means that the process is gone.
		const std::string status = ReadText("/proc/" + std::to_string(id) + "/stat");
		return !status.empty() && status.find(") Z") == status.npos;
	};

	int id;
	{
		TestPeer peer;
		ASSERT_TRUE(peer->Get<Processes>().Start(program));
		id = startedId();
		ASSERT_TRUE(isAlive(id));
	}
	// There is no waiting here: the program must have ended by the time the peer's destructor
	// returns.
	EXPECT_FALSE(isAlive(id));

	const pid_t parent = fork();
	if (parent == 0)
	{
		TestPeer peer;
		if (peer->Get<Processes>().Start(program))
			pause();
		_exit(1);
	}
	id = startedId();
	ASSERT_TRUE(isAlive(id));
	// SIGKILL leaves the parent no chance to run destructors, so the program has to end without
	// its help.
	kill(parent, SIGKILL);
	waitpid(parent, nullptr, 0);
	for (int i = 0; i < 5000 && isAlive(id); ++i)
		usleep(1000);
	EXPECT_FALSE(isAlive(id));
}

TEST(Termination, SignalsQuitGracefully)
{
	const TestFolder folder;
	for (const int signal : {SIGTERM, SIGINT, SIGHUP})
	{
		const pid_t child = fork();
		if (child == 0)
		{
			{
				// Standard error becomes a pipe without a reader, so a log line written while
				// quitting fails, or raises SIGPIPE, and must not prevent the orderly end.
				int log[2]; // whose reader has ended first
				EXPECT_EQ(pipe(log), 0);
				dup2(log[1], STDERR_FILENO);
				close(log[0]);
				TestPeer peer;
				QuitOnSignals(*peer);
				peer->onQuit.Add(nullptr, [&] { std::ofstream(folder / "saved") << signal; });
				std::ofstream(folder / "ready").put('\n');
				peer->Run();
			}
			// Reached only when Run has returned and the peer is destroyed, so status 5 proves a
			// regular exit.
			_exit(5);
		}
		for (int i = 0; i < 5000 && !std::filesystem::exists(folder / "ready"); ++i)
			usleep(1000);
		// The file appears shortly before Run is entered; the pause lets the child get there.
		usleep(20'000);
		kill(child, signal);
		int status = 0;
		waitpid(child, &status, 0);
		EXPECT_EQ(WEXITSTATUS(status), 5);
		EXPECT_EQ(ReadText(folder / "saved"), std::to_string(signal));
		std::filesystem::remove(folder / "ready");
	}
}

// As under nohup, when the terminal is lost: neither the peer nor the programs that it starts end.
TEST(Termination, AnIgnoredHangupStaysIgnored)
{
	const pid_t child = fork();
	if (child == 0)
	{
		// Set before QuitOnSignals, which must leave an ignored hangup as it finds it.
		signal(SIGHUP, SIG_IGN);
		int programStatus = -1;
		{
			TestPeer peer;
			QuitOnSignals(*peer);
			raise(SIGHUP);
			const auto onExit = [&](int status)
			{
				programStatus = status;
				peer->Quit();
			};
			// An ignored signal stays ignored across exec, so the shell survives its own hangup
			// and exits with 0; otherwise the status would be 129. If the start fails, -1 remains
			// and is seen as 255.
			if (peer->Get<Processes>().Start({"sh", "-c", "kill -HUP $$"}, onExit))
				peer->Run();
		}
		_exit(programStatus);
	}
	int status = 0;
	waitpid(child, &status, 0);
	EXPECT_EQ(WEXITSTATUS(status), 0);
}

}
