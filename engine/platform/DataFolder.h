#pragma once

#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

namespace Talvaro
{

class Application;

// Crash-safe storage for the files of one folder, without subfolders. Writes are atomic (write, fsync, rename): after a
// crash or power loss a file has either its old or its new content. Thread-safe.
class FileStore
{
public:
	using File = std::pair<std::string, std::string>; // name, bytes

	// Creates the folder if needed and completes or rolls back an interrupted write. With an empty path, files are kept
	// in memory.
	explicit FileStore(std::filesystem::path folder = {});

	// Returns nothing if the file is missing, unreadable or larger than 1 GB. Has checks only for existence.
	std::optional<std::string> Read(const std::string &name) const;
	bool Has(const std::string &name) const;
	// The names with this suffix, sorted.
	std::vector<std::string> List(std::string_view suffix = {}) const;

	// On failure these log the reason and return false.
	[[nodiscard]] bool Write(const std::string &name, std::string_view bytes);
	// Writes all files or none, even across a crash.
	[[nodiscard]] bool WriteAtomically(const std::vector<File> &files);
	// Streaming variant that overlaps disk writes with serialisation. `bytesOf` is called once per name, in order, and
	// may reuse its buffer. If it throws, nothing changes.
	[[nodiscard]] bool WriteAtomically(const std::vector<std::string> &names,
									   const std::function<std::string_view(std::size_t)> &bytesOf);
	bool Remove(const std::string &name); // true also if the file did not exist

	// Locks this file against other processes until the last copy of the result is gone. Returns null if one of them
	// has locked it. What can't be locked, since the disk is full or the file system has no locks, counts as locked.
	std::shared_ptr<void> TryLock(const std::string &name);

	// Empty when the files are held in memory.
	const std::filesystem::path &Folder() const { return folder; }

	static bool IsValidFileName(std::string_view name);

private:
	void Recover();

	std::filesystem::path folder;
	mutable std::mutex lock;
	std::map<std::string, std::string, std::less<>> files; // in-memory mode only
	std::map<std::string, std::weak_ptr<void>> fileLocks;  // held by this process
};

// A peer's persistent files, such as saves and preferences: app.Get<DataFolder>()
class DataFolder : public FileStore
{
public:
	explicit DataFolder(Application &app);

	~DataFolder(); // drains the queue first

	// Queues a job for the I/O thread, which runs them in order. In in-memory mode it runs immediately.
	void Enqueue(std::function<void()> job);
	// Blocks until all queued jobs have finished.
	void Flush();

	// $TALVARO_DATA, or else the user's XDG data directory.
	static std::filesystem::path Default();

private:
	void WorkerLoop();

	std::mutex queueMutex;
	std::condition_variable changed;
	std::deque<std::function<void()>> jobs; // the first one is running
	std::thread worker;
	bool isShuttingDown = false;
};

}
