#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/text/Result.h"
#include "session/saves/SaveStream.h"

namespace Talvaro
{

class Application;
class DataFolder;

// The save files of a peer: app.Get<SaveFiles>(). What is saved in one frame belongs together: whenever the game is
// killed, all of its files are new or all are as before, so that nothing is in the bag and in the chest at once.
class SaveFiles
{
public:
	static SaveFiles &Current(); // of the current peer

	explicit SaveFiles(Application &app);
	~SaveFiles(); // everything is written first

	using MakeBytes = std::function<std::string_view(SaveWriter &)>;
	// `makeBytes` runs on another thread: it owns what it needs. The player is told when the file can't be written.
	void Write(const std::string &name, MakeBytes makeBytes);

	// These wait until everything that was saved before is written.
	std::vector<std::string> List(); // all "*.sav", sorted
	// None when there is no such file; fails when there is one that can't be read.
	Result<std::optional<std::string>> Read(const std::string &name);
	void Remove(const std::string &name);
	// Puts these in place of what there is by their names, now and together. False when that fails: nothing changes
	// then.
	bool Replace(const std::vector<std::pair<std::string, std::string>> &files);

	// Characters, and all that is named after them, have ids of letters and digits only.
	static bool IsId(std::string_view id);

	// Whether the game instance's cash is that of the saved characters.
	bool isCashKnown = false;

private:
	using Batch = std::map<std::string, MakeBytes>; // by file name
	void Commit();
	void WriteNext();
	void Report(bool isWritten, const std::string &name);
	DataFolder &Settled();

	Application &app;
	DataFolder &folder;
	Batch current; // of this frame
	std::mutex lock;
	std::deque<Batch> next; // of earlier frames; the folder's thread takes them out
	SaveWriter writer;      // of the folder's thread
	bool hasFailed = false; // the player knows
};

}
