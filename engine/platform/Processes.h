#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/text/Result.h"

namespace Talvaro
{

class Application;

// The child processes of a peer: app.Get<Processes>(). They receive SIGTERM when the peer shuts down or this process
// dies.
class Processes
{
public:
	explicit Processes(Application &app);
	~Processes() { EndAll(); }

	// Starts a program without a shell and returns its process id. The first argument is its path or a name in PATH.
	// `onExit` is called in a later frame with the exit status, or 128 plus the signal number. Main loop only.
	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit = {});

	bool IsRunning(int id) const;
	// Sends SIGTERM, then SIGKILL after the grace period.
	void Terminate(int id);
	// The same for all of them, and waits. Returns whether each ended with status 0, or by SIGTERM before it handled
	// that.
	bool EndAll();

	double gracePeriodSeconds = 10.0;

private:
	struct Process
	{
		int id;
		std::function<void(int status)> onExit;
		double killAt = 0.0; // unscaled time; 0 until Terminate is called
	};
	void Poll();

	Application &app;
	std::vector<Process> running;
};

// Starts a detached program that may outlive this process. Its exit is not reported.
bool StartDetached(const std::vector<std::string> &arguments);

}
