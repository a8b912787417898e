#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/text/Result.h"

namespace Talvaro
{

class Application;

// The programs that a peer has started: app.Get<Processes>(). They are asked to end when the peer ends, and get a
// termination signal when this process dies in any other way.
class Processes
{
public:
	explicit Processes(Application &app);
	~Processes(); // waits for them, up to the time of grace

	// Starts a program, which gets its arguments exactly as they are: no shell reads them. The first one names it, with
	// its path or as found in PATH. Gives its process id. `onExit` comes in a later frame, with the exit status or,
	// when a signal ended it, 128 and the signal's number. Main loop only.
	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit = {});

	bool IsRunning(int id) const;
	// Asks it to end, and ends it the hard way when it still runs after the time of grace.
	void End(int id);

	double secondsOfGrace = 10.0;

private:
	struct Process
	{
		int id;
		std::function<void(int status)> onExit;
		double killAt = 0.0; // unscaled time, 0 while nobody has ended it
	};
	void Watch();

	Application &app;
	std::vector<Process> running;
};

// Starts a program that goes on without us, and of which nothing is heard again.
bool StartAlone(const std::vector<std::string> &arguments);

}
