#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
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

// A peer's save files: app.Get<SaveFiles>(). All files saved in one frame are committed atomically, so a crash cannot
// leave an item in both the inventory and a chest. What can't be written, since the disk is full, is kept and becomes
// part of the next write.
class SaveFiles
{
public:
	static SaveFiles &Current(); // of the current peer

	explicit SaveFiles(Application &app);
	~SaveFiles(); // calls Retry

	using Serializer = std::function<std::string_view(SaveWriter &)>;
	// Queues a write. `serialize` runs on the I/O thread and must own its data. Failures are reported to the player.
	void Write(const std::string &name, Serializer serialize);
	// Runs the callback on the main loop once the writes queued this frame are on disk, or have failed. Without any, it
	// runs at the end of the frame.
	void WhenWritten(std::function<void(bool isWritten)> callback);
	// Waits for all of them.
	DataFolder &Flush();
	// Does so, and tries failed ones once more. Returns whether all is on disk now; if not, the player reads why.
	bool Retry();

	// These flush pending writes first.
	std::vector<std::string> List(); // all "*.sav", sorted
	// Returns nullopt for a missing file, and a failure for an unreadable one. One that is still to be written is read
	// from memory.
	Result<std::optional<std::string>> Read(const std::string &name);
	void Remove(const std::string &name);
	// Replaces the named files synchronously and atomically. Returns false, with nothing changed, on failure.
	bool Replace(const std::vector<std::pair<std::string, std::string>> &files);
	void ReportDamage(const std::string &names) const; // to the player
	static std::string DamageText(const std::string &names);
	// Tells the player why nothing was saved. Autosave runs every two seconds, so of consecutive failures only one a
	// minute is shown.
	void ReportFailure(const std::string &reason);
	bool IsFailing() const { return isFailing; } // the last write has failed

	// Character ids become file names, so they must be alphanumeric.
	static constexpr std::size_t MaxIdLength = 64;
	static bool IsValidId(std::string_view id);

	// Keeps all other games from playing or deleting the character for as long as the result is held. If one of them
	// plays it, this tells the player and returns null.
	std::shared_ptr<void> LockCharacter(const std::string &id) const;
	std::shared_ptr<void> characterLock; // of the played one; what is saved meanwhile holds it until it is written

	// The cash that all local characters share, as a decimal number.
	static constexpr const char *CashFile = "_storage_cash.sav";
	// Follows a character's id in the name of the file with its private key, see GuestKeys.
	static constexpr const char *KeySuffix = "_storage_key.sav";
	static constexpr const char *LockSuffix = ".lock";
	std::string characterName; // of the character saved last, whom messages name
	// Whether the game instance's cash is in sync with the saved characters.
	bool isCashLoaded = false;
	std::optional<int> startCash;             // the cash of a new player, before the saved one replaced it
	std::set<std::string> reportedCharacters; // damaged files that the player knows of: the list is loaded often

private:
	using Files = std::map<std::string, Serializer>; // by name
	struct Batch
	{
		Files files;
		std::vector<std::function<void(bool)>> callbacks;
	};
	void Commit();
	void WriteNext();
	void ReportWriteResult(bool isWritten, const std::string &name);

	Application &app;
	DataFolder &folder;
	Batch frameBatch; // writes queued this frame
	std::mutex mutex;
	std::deque<Batch> pendingBatches; // batches of earlier frames, consumed by the I/O thread
	std::atomic<bool> isFailing = false;
	double nextReportTime = 0.0; // of a failure, to the player; unscaled

	// I/O thread; after a flush also the main loop.
	SaveWriter writer;
	Files unwritten; // by failed writes
};

}
