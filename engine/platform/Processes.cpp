/*
 * Starts programs with fork and exec, tracks them until they exit and ends them with signals.
 * StartProgram launches both tracked and detached programs and reports a failed exec to its caller
 * through a pipe. Start adds tracked processes to `running`, and Poll, a frame callback, removes
 * them once waitpid has reaped them. Terminate sets a deadline that Poll enforces, whereas EndAll
 * blocks until the list is empty.
 */
#include "engine/platform/Processes.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstring>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// Runs in the child after fork. Other threads may have held locks, so only async-signal-safe calls are allowed.
[[noreturn]] void ExecChild(char **arguments, int errorPipe, int parent, bool isDetached)
{
	if (isDetached)
	{
		// The new session has no controlling terminal, so closing the terminal doesn't end the
		// program.
		setsid();
		if (fork() > 0)
			_exit(0); // double fork: init adopts the grandchild
	}
	else
	{
		// Linux sends this signal when the thread that forked ends, so a program started from a
		// short-lived thread would end with it.
		prctl(PR_SET_PDEATHSIG, SIGTERM);
		if (getppid() != parent) // the parent died before prctl
			_exit(1);
	}

	// Blocked and ignored signals stay so across exec. Without this reset, the program might never
	// react to SIGTERM.
	sigset_t none;
	sigemptyset(&none);
	sigprocmask(SIG_SETMASK, &none, nullptr);
	// An ignored SIGHUP stays ignored: under nohup, the child outlives the terminal too.
	for (const int signal : {SIGTERM, SIGINT, SIGPIPE})
		::signal(signal, SIG_DFL);

	// Close inherited descriptors, or the child would keep our sockets and files open.
	dup2(errorPipe, 3);
	// dup2 doesn't copy the close-on-exec flag. Without it, the parent's read would wait until the
	// program ends.
	fcntl(3, F_SETFD, FD_CLOEXEC);
	syscall(SYS_close_range, 4, ~0U, 0);

	execvp(arguments[0], arguments);
	const int error = errno;
	[[maybe_unused]] const ssize_t written = write(3, &error, sizeof error);
	_exit(127);
}

Result<int> StartProgram(const std::vector<std::string> &arguments, bool isDetached)
{
	if (arguments.empty())
		return Failure{"no program named"};
	std::vector<char *> pointers;
	for (const std::string &argument : arguments)
		pointers.push_back(const_cast<char *>(argument.c_str()));
	// execvp needs the null at the end. The array is built before the fork because the child must
	// not allocate memory.
	pointers.push_back(nullptr);

	// The child writes errno to this pipe if exec fails; a successful exec closes it.
	int errorPipe[2];
	if (pipe2(errorPipe, O_CLOEXEC) != 0)
		return Failure{strerror(errno)};

	const int parent = getpid();
	const int id = fork();
	if (id == 0)
		ExecChild(pointers.data(), errorPipe[1], parent, isDetached);
	int error = id < 0 ? errno : 0;
	// While the parent holds a write end too, its read can't see the end of the pipe.
	close(errorPipe[1]);
	// After a successful exec, read returns 0 and `error` stays 0. Otherwise it receives the
	// child's errno.
	if (id > 0)
		while (read(errorPipe[0], &error, sizeof error) < 0 && errno == EINTR)
			;
	close(errorPipe[0]);
	// Reaps a child whose exec failed, or the short-lived first child of a detached start. In the
	// detached case, the returned id thus no longer names a process.
	if (id > 0 && (error != 0 || isDetached))
		waitpid(id, nullptr, 0);
	if (error != 0)
		return Failure{strerror(error)};
	return id;
}

}

bool StartDetached(const std::vector<std::string> &arguments)
{
	return static_cast<bool>(StartProgram(arguments, true));
}

Processes::Processes(Application &peer) : app(peer)
{
	app.AddFrameCallback(FramePhase::Network, [this] { Poll(); });
}

bool Processes::EndAll()
{
	for (const Process &process : running)
		kill(process.id, SIGTERM);

	bool hasFailed = false;
	// All processes share one deadline. It uses the system's clock because no frames run while
	// this blocks. `onExit` is not called for processes that end here.
	const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(gracePeriodSeconds);
	while (true)
	{
		std::erase_if(running,
					  [&](const Process &process)
					  {
						  int state = 0;
						  if (waitpid(process.id, &state, WNOHANG) == 0)
							  return false;
						  // A raw state of 0 means exit status 0. Any other status or signal
						  // except SIGTERM counts as a failure.
						  hasFailed |= state != 0 && !(WIFSIGNALED(state) && WTERMSIG(state) == SIGTERM);
						  return true;
					  });
		if (running.empty() || std::chrono::steady_clock::now() >= end)
			break;
		std::this_thread::sleep_for(std::chrono::milliseconds(5));
	}
	for (const Process &process : std::exchange(running, {}))
	{
		LogWarning("[Processes] Process {} ignored SIGTERM: killed", process.id);
		kill(process.id, SIGKILL);
		waitpid(process.id, nullptr, 0);
		hasFailed = true;
	}
	return !hasFailed;
}

Result<int> Processes::Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit)
{
	auto id = StartProgram(arguments, false);
	// A process id can't be reused before waitpid reaps it, so signals sent to the ids in this
	// list reach the right process.
	if (id)
		running.push_back({*id, std::move(onExit)});
	return id;
}

bool Processes::IsRunning(int id) const
{
	return std::any_of(running.begin(), running.end(), [id](const Process &process) { return process.id == id; });
}

void Processes::Terminate(int id)
{
	// Repeated calls don't extend the deadline: with a grace period of 10 s, a first call at 30 s
	// sets it to 40 s, and later ones change nothing.
	for (Process &process : running)
		if (process.id == id && process.killAt == 0.0)
		{
			kill(id, SIGTERM);
			process.killAt = app.clock.UnscaledTime() + gracePeriodSeconds;
		}
}

void Processes::Poll()
{
	std::erase_if(running,
				  [this](Process &process)
				  {
					  int state = 0;
					  if (waitpid(process.id, &state, WNOHANG) == 0)
					  {
						  // The entry stays in the list until a later waitpid reaps the killed
						  // process.
						  if (process.killAt != 0.0 && app.clock.UnscaledTime() >= process.killAt)
							  kill(process.id, SIGKILL);
						  return false;
					  }
					  // The callback is posted because it may call Start, which would change
					  // `running` during erase_if. Exit status 3 is passed on as 3, death by
					  // SIGKILL (9) as 137.
					  if (process.onExit)
						  app.Post([onExit = std::move(process.onExit),
									status = WIFSIGNALED(state) ? 128 + WTERMSIG(state) : WEXITSTATUS(state)]
								   { onExit(status); });
					  return true;
				  });
}

}
