#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

namespace Talvaro::MMO
{

// Multi-process tests relaunch this program in one of these roles.
enum class Worker
{
	Start,    // opens the database and exits
	Transfer, // moves gold between accounts, 20 jobs at a time
	Save,     // saves one character in a loop and prints a line after each save
};

// `arguments`: the backend, its file or database name, and the worker's own arguments.
pid_t StartWorker(Worker worker, const std::vector<std::string> &arguments, const std::string &output);

// If the program was launched as a worker, runs it and returns true.
bool IsWorker(int count, char **arguments, int &status);

// Set by --long: runs more iterations of the slow tests.
extern bool isLong;

}
