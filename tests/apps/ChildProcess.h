#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace Talvaro
{

// Polls the condition until it holds. Throws if it doesn't within a limit that only a broken program reaches.
void WaitUntil(const std::string &what, const std::function<bool()> &condition);

// A program in a process group of its own, which ends with this object or with the test program.
class ChildProcess
{
public:
	// `command` may begin with NAME=VALUE, as in a shell. The standard error goes to the file `log`.
	ChildProcess(const std::vector<std::string> &command, const std::filesystem::path &folder,
				 const std::filesystem::path &log);
	~ChildProcess();
	ChildProcess(const ChildProcess &) = delete;

	// Its standard input and output. Both throw if it has ended.
	void WriteLine(const std::string &line);
	std::string ReadLine();

	void Signal(int signal) const; // to the program alone, not to its children
	bool HasEnded();
	int Wait();                // the exit status, or 128 plus the signal
	bool IsGroupEmpty() const; // neither it nor any process that it started is left

private:
	const std::string name;
	int id = 0;
	int channel = -1;
	std::string output; // read, but not yet returned
	std::optional<int> status;
};

}
