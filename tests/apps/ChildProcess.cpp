#include "tests/apps/ChildProcess.h"

#include <chrono>
#include <csignal>
#include <stdexcept>
#include <thread>

#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Talvaro
{

void WaitUntil(const std::string &what, const std::function<bool()> &condition)
{
	using namespace std::chrono;
	for (const auto end = steady_clock::now() + 180s; !condition(); std::this_thread::sleep_for(2ms))
		if (steady_clock::now() > end)
			throw std::runtime_error("Timed out waiting for " + what);
}

ChildProcess::ChildProcess(const std::vector<std::string> &command, const std::filesystem::path &folder,
						   const std::filesystem::path &log)
	: name(log.stem())
{
	std::vector<const char *> arguments = {"env"};
	for (const std::string &argument : command)
		arguments.push_back(argument.c_str());
	arguments.push_back(nullptr);
	int ends[2];
	if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0 || (id = fork()) < 0)
		throw std::runtime_error("Can't start " + name);
	if (id == 0)
	{
		setpgid(0, 0);
		prctl(PR_SET_PDEATHSIG, SIGTERM);
		dup2(ends[1], STDIN_FILENO);
		dup2(ends[1], STDOUT_FILENO);
		dup2(open(log.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644), STDERR_FILENO);
		if (chdir(folder.c_str()) == 0)
			execvp(arguments[0], const_cast<char **>(arguments.data()));
		_exit(127);
	}
	setpgid(id, id); // whichever of the two comes first
	close(ends[1]);
	channel = ends[0];
}

ChildProcess::~ChildProcess()
{
	if (!IsGroupEmpty())
		kill(-id, SIGKILL);
	if (!status)
		waitpid(id, nullptr, 0);
	close(channel);
}

void ChildProcess::WriteLine(const std::string &line)
{
	if (send(channel, (line + '\n').data(), line.size() + 1, MSG_NOSIGNAL) < 0)
		throw std::runtime_error(name + " has ended");
}

std::string ChildProcess::ReadLine()
{
	WaitUntil("an answer of " + name,
			  [&]
			  {
				  if (pollfd request{.fd = channel, .events = POLLIN};
					  output.find('\n') == output.npos && poll(&request, 1, 1000) > 0)
				  {
					  char buffer[65536];
					  const ssize_t size = read(channel, buffer, sizeof buffer);
					  if (size <= 0)
						  throw std::runtime_error(name + " has ended");
					  output.append(buffer, static_cast<std::size_t>(size));
				  }
				  return output.find('\n') != output.npos;
			  });
	const std::string line = output.substr(0, output.find('\n'));
	output.erase(0, line.size() + 1);
	return line;
}

void ChildProcess::Signal(int signal) const
{
	if (!status)
		kill(id, signal);
}

bool ChildProcess::HasEnded()
{
	if (int state = 0; !status && waitpid(id, &state, WNOHANG) == id)
		status = WIFSIGNALED(state) ? 128 + WTERMSIG(state) : WEXITSTATUS(state);
	return status.has_value();
}

int ChildProcess::Wait()
{
	WaitUntil("the end of " + name, [&] { return HasEnded(); });
	return *status;
}

bool ChildProcess::IsGroupEmpty() const
{
	return kill(-id, 0) != 0;
}

}
