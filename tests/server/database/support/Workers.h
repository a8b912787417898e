#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

namespace Talvaro::MMO
{

// Tests with several processes start this program again, as one of these.
enum class Worker
{
	Start,    // opens the database and ends
	Transfer, // moves gold between accounts, 20 jobs at a time
	Save,     // saves one character again and again, and tells after each time
};

// `arguments`: the back end, its file or database, and what the worker needs besides.
pid_t StartWorker(Worker worker, const std::vector<std::string> &arguments, const std::string &output);

// Runs as a worker when the program was started as one.
bool IsWorker(int count, char **arguments, int &status);

// Long forms of tests that take their time: --long.
extern bool isLong;

}
