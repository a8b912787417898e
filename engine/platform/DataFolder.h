#pragma once

#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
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

// Files of one folder, known by plain names; a name with a "/" is no file of it. Each file is always whole: the old
// one or the new one, whenever the process or the machine stops. All operations may be called from any thread.
class FileStore
{
public:
	using File = std::pair<std::string, std::string>; // name, bytes

	// Makes the folder when it is missing, and finishes or drops what an earlier process was writing when it stopped.
	// Without a folder the files are held in memory.
	explicit FileStore(std::filesystem::path folder = {});

	// None when it is missing, can't be read or has more than 64 MB. Has tells whether there is anything by that name.
	std::optional<std::string> Read(const std::string &name) const;
	bool Has(const std::string &name) const;
	// Names with this ending, sorted.
	std::vector<std::string> List(std::string_view ending = {}) const;

	// These answer false, and log why, when it could not be done.
	[[nodiscard]] bool Write(const std::string &name, std::string_view bytes);
	// All of these files or none, whenever the process stops.
	[[nodiscard]] bool WriteTogether(const std::vector<File> &files);
	// The same for files that are still to be made: the disk is busy with one while the next is made. `bytesOf` is
	// asked once for each of the names, in their order, and may use the same memory every time. When it throws, nothing
	// changes.
	[[nodiscard]] bool WriteTogether(const std::vector<std::string> &names,
									 const std::function<std::string_view(std::size_t)> &bytesOf);
	bool Remove(const std::string &name); // true also when there was none

	// Empty when the files are held in memory.
	const std::filesystem::path &Folder() const { return folder; }

	static bool IsPlainName(std::string_view name);

private:
	void TidyUp();

	std::filesystem::path folder;
	mutable std::mutex lock;
	std::map<std::string, std::string, std::less<>> files; // without a folder
};

// The files that a peer keeps: saves, preferences. app.Get<DataFolder>()
class DataFolder : public FileStore
{
public:
	explicit DataFolder(Application &app);

	~DataFolder(); // does all that is queued first

	// Runs a job on the folder's own thread, after those queued before it; at once when the files are held in memory.
	void Later(std::function<void()> job);
	// Returns when all queued jobs are done.
	void Finish();

	// Where the game keeps its files: TALVARO_DATA, or else the user's own place for data.
	static std::filesystem::path Default();

private:
	void Work();

	std::mutex queueLock;
	std::condition_variable changed;
	std::deque<std::function<void()>> jobs; // the first one is running
	std::thread worker;
	bool isEnding = false;
};

}
