#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

namespace Talvaro::MMO
{

// The temporary folder of this test run. It is removed, and the processes started in it are stopped, when
// the program exits or crashes.
const std::string &WorkFolder();

// Starts a program without a shell. Its output goes to the file `output` in the work folder.
pid_t StartProcess(const std::vector<std::string> &arguments, const std::string &output);
// Returns the exit status, or -1 if a signal killed the process.
int WaitForProcess(pid_t process);

// A private MariaDB server with its own folder and socket, run as an unprivileged user. Started on first use.
class MariaDbServer
{
public:
	static MariaDbServer &Get();

	const std::string socket;

	// A new database with the game's tables.
	std::string MakeDatabase();

	void Start();
	// The server recovers from SIGKILL only after it has shut down cleanly once.
	void End(int signal);

private:
	MariaDbServer();

	pid_t process = 0;
	int databases = 0;
};

}
