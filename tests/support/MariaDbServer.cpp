/*
 * Runs a real MariaDB server for the tests inside a temporary folder and fills fresh databases
 * from the game's SQL file. The first use of the folder also starts a watchdog process, which
 * waits on a pipe held open by the test program and cleans up once that closes. The server is
 * started as a child process and polled through its socket until it accepts connections. It can be
 * ended and started again on the same data folder.
 */
#include "tests/support/MariaDbServer.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <fmt/core.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include "server/database/mysql/MySQLConnection.h"

extern char **environ;

namespace Talvaro::MMO
{

namespace
{

// The longest wait for the server to accept connections before Start gives up.
constexpr auto startSeconds = std::chrono::seconds(60);

// Starts a program found through PATH, with standard output and errors appended to `output`. A
// negative `input` leaves standard input as inherited. `arguments` must not be empty, since its
// first entry names the program.
pid_t Spawn(const std::vector<std::string> &arguments, const std::string &output, int input, short flags)
{
	posix_spawn_file_actions_t actions;
	posix_spawn_file_actions_init(&actions);
	if (input >= 0)
		posix_spawn_file_actions_adddup2(&actions, input, 0);
	posix_spawn_file_actions_addopen(&actions, 1, output.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0644);
	// Must follow the opening of 1, so that errors go to the same file. File actions run in the
	// order they were added.
	posix_spawn_file_actions_adddup2(&actions, 1, 2);
	posix_spawnattr_t attributes;
	posix_spawnattr_init(&attributes);
	posix_spawnattr_setflags(&attributes, flags);

	std::vector<char *> pointers;
	for (const std::string &argument : arguments)
		pointers.push_back(const_cast<char *>(argument.c_str()));
	// The argument array has to end with a null pointer.
	pointers.push_back(nullptr);
	pid_t process = 0;
	const int error = posix_spawnp(&process, pointers[0], &actions, &attributes, pointers.data(), environ);
	posix_spawn_file_actions_destroy(&actions);
	posix_spawnattr_destroy(&attributes);
	if (error)
		throw std::runtime_error("can't start " + arguments[0]);
	return process;
}

// The socket's file appears a moment before the server listens on it.
bool IsListening(const std::string &path)
{
	sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
	// Copies at most one byte less than the array holds, so the zeroed last byte still ends the
	// string.
	path.copy(address.sun_path, sizeof address.sun_path - 1);
	const int handle = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
	const bool isConnected = connect(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0;
	close(handle);
	return isConnected;
}

std::string MakeWorkFolder()
{
	std::string folder = (std::filesystem::temp_directory_path() / "talvaro-database-XXXXXX").string();
	if (!mkdtemp(folder.data()))
		throw std::runtime_error("can't make " + folder);
	std::filesystem::permissions(folder, std::filesystem::perms(0755)); // the server's user needs access

	// A watchdog cleans up when this end of the pipe closes, even after a crash. It runs in its own session, so signals
	// to the test program do not reach it.
	int ends[2];
	// Close-on-exec keeps the write end out of child processes. If the database server inherited
	// it, the pipe would stay open after the tests end and the watchdog would never wake. The
	// duplicate made on descriptor 0 loses the flag, so the watchdog keeps its read end.
	if (pipe2(ends, O_CLOEXEC))
		throw std::runtime_error("no pipe");
	// `cat` blocks until the pipe closes. The folder arrives as $0, which spares quoting it inside
	// the script, and a missing pid file only yields an error that is discarded.
	Spawn({"sh", "-c", "cat >/dev/null; kill -9 $(cat \"$0\"/maria/pid) 2>/dev/null; cd /; rm -rf \"$0\"", folder},
		  "/dev/null", ends[0], POSIX_SPAWN_SETSID);
	// Only the read end is closed. The write end stays open on purpose until the program ends,
	// which is the watchdog's signal.
	close(ends[0]);
	return folder;
}

}

const std::string &WorkFolder()
{
	// Made once, on the first call, so everything in the run shares one folder and one watchdog.
	static const std::string folder = MakeWorkFolder();
	return folder;
}

pid_t StartProcess(const std::vector<std::string> &arguments, const std::string &output)
{
	return Spawn(arguments, WorkFolder() + "/" + output, -1, 0);
}

int WaitForProcess(pid_t process)
{
	int status = 0;
	waitpid(process, &status, 0);
	return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

MariaDbServer &MariaDbServer::Get()
{
	static MariaDbServer server;
	return server;
}

MariaDbServer::MariaDbServer() : socket(WorkFolder() + "/maria/socket")
{
	const std::string folder = WorkFolder() + "/maria";
	std::filesystem::create_directory(folder);
	// Under root the server switches to the user nobody, who must own the folder to write its data
	// there.
	if (getuid() == 0)
	{
		const passwd *user = getpwnam("nobody");
		if (!user || chown(folder.c_str(), user->pw_uid, user->pw_gid))
			throw std::runtime_error("no ordinary user for the server");
	}
	Start();
}

void MariaDbServer::Start()
{
	const std::string folder = WorkFolder() + "/maria";
	// A killed server leaves its socket file behind. Removing a file that doesn't exist is not an
	// error, so the first start passes too.
	std::filesystem::remove(socket);
	std::vector<std::string> arguments = {
		"/usr/sbin/mariadbd",
		"--no-defaults",
		"--datadir=" + folder,
		"--socket=" + socket,
		"--pid-file=" + folder + "/pid",
		"--skip-networking",
		"--skip-grant-tables", // needs no system tables, so it starts on an empty folder
		"--innodb-buffer-pool-size=32M",
		"--innodb-log-file-size=16M",
		"--innodb-data-file-path=ibdata1:4M:autoextend",
		"--innodb-temp-data-file-path=ibtmp1:4M:autoextend"};
	if (getuid() == 0)
		arguments.push_back("--user=nobody");
	process = StartProcess(arguments, "maria.log");

	const auto end = std::chrono::steady_clock::now() + startSeconds;
	while (!IsListening(socket))
	{
		// With WNOHANG, waitpid gives 0 while the server still runs. Any other result means that
		// it has exited, so the wait ends early and the log goes into the exception.
		if (waitpid(process, nullptr, WNOHANG) != 0 || std::chrono::steady_clock::now() > end)
		{
			std::ifstream log(WorkFolder() + "/maria.log");
			throw std::runtime_error("the MariaDB server doesn't start:\n" +
									 std::string(std::istreambuf_iterator<char>(log), {}));
		}
		std::this_thread::sleep_for(std::chrono::milliseconds(10));
	}
}

// Waits until the process is gone, so that a following Start doesn't meet the old server on the
// same data folder.
void MariaDbServer::End(int signal)
{
	kill(process, signal);
	WaitForProcess(process);
}

std::string MariaDbServer::MakeDatabase()
{
	// Counts up from game1, so each call gets a database of its own.
	std::string name = fmt::format("game{}", ++databases);
	// Connects without a database name, because the database doesn't exist yet.
	MySQLConnection(MySQLConnectionSettings{.address = socket})
		.Command("CREATE DATABASE " + name + " CHARACTER SET utf8mb4");

	MySQLConnection connection({.address = socket, .dbName = name});
	std::ifstream file(SOURCE_FOLDER "/config/mySqlTables.sql");
	std::string statement;
	for (std::string line; std::getline(file, line);)
		if (!line.starts_with("--"))
		{
			// Lines gather until one ends with a semicolon, then go out as one command, and the
			// exchange empties the buffer for the next. A statement spread over three lines is
			// thus sent once, after the third.
			statement += line + "\n";
			if (line.ends_with(';'))
				connection.Command(std::exchange(statement, {}));
		}
	return name;
}

}
