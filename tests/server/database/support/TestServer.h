#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

namespace Talvaro::MMO
{

// The folder in which this run of the test program works, and its working folder. It goes when the program ends, with
// everything that was started in it, however that end comes.
const std::string &WorkFolder();

// Starts a program, without a shell. `output` goes to a file in the work folder.
pid_t StartProcess(const std::vector<std::string> &arguments, const std::string &output);
// Waits for its end and gives its exit status; -1 when a signal ended it.
int WaitForProcess(pid_t process);

// A MariaDB server for this run: on a folder and a socket of its own, as an ordinary user. It starts when first asked
// for.
class MariaServer
{
public:
	static MariaServer &Get();

	const std::string socket;

	// A new database with the game's tables.
	std::string MakeDatabase();

	void Start();
	// A server that has never ended in peace does not survive being killed.
	void End(int signal);

private:
	MariaServer();

	pid_t process = 0;
	int databases = 0;
};

}
