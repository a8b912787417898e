/*
 * Copies the local save files to the player's cloud storage and back, and reports the best level
 * and day count to two leaderboards. The button handlers start routines that sign in and then, for
 * a transfer, ask the player, whose answer starts the transfer itself. A backup consists of the
 * save files and a manifest, which is uploaded first and read first. Restoring collects all listed
 * files in memory, compares them with the manifest's checksum and replaces the local ones in one
 * step. The Cancel button of the progress dialog and the running transfer share a flag that is
 * reset when a transfer starts.
 */
#include "session/saves/PlayCloudDataManager.h"

#include <algorithm>
#include <span>

#include <fmt/core.h>

#include "core/language/TextKeys.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Digest.h"
#include "engine/platform/GameServices.h"
#include "engine/ui/text/TextLayout.h"
#include "session/lan/GuestKeys.h"
#include "session/lan/GuestSaves.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveRecords.h"

namespace Talvaro
{

namespace
{

// The manifest lists all files of a backup, one per line, starting with itself.
constexpr const char *Manifest = "dataList.dat";
// A last line holds a checksum of the save files, which reveals an interrupted upload. Older manifests have none.
constexpr std::string_view checksumPrefix = "#md5 ";

// Joins each file's name with the MD5 of its bytes and hashes the result once more, so a renamed,
// changed, missing or reordered file gives another line. Backup and restore must therefore pass
// the files in the same order, that of the manifest.
std::string ChecksumLine(std::span<const FileStore::File> files)
{
	std::string digests;
	for (const auto &[name, bytes] : files)
		digests += name + Md5Hex(bytes);
	return std::string(checksumPrefix) + Md5Hex(digests);
}

// The content of a manifest. The names keep their order in it, since the checksum depends on that
// order.
struct Backup
{
	std::vector<std::string> names; // of the save files
	std::string checksum;           // the whole line; empty in an older backup
};

// The manifest is untrusted input: only plain save file names are accepted.
Backup ParseManifest(std::string_view manifest)
{
	Backup backup;
	// A name that was already taken is dropped, so no file is fetched twice. From the lines
	// "dataList.dat", "a.sav", "a.sav" and one with the checksum prefix, a single name and the
	// checksum remain. Blank lines and the manifest's own name are passed over without a warning.
	for (const std::string &line : Split(manifest, '\n'))
		if (const std::string name(Trim(line)); std::ranges::count(backup.names, name))
			continue;
		else if (name.ends_with(".sav") && FileStore::IsValidFileName(name))
			backup.names.push_back(name);
		else if (name.starts_with(checksumPrefix))
			backup.checksum = name;
		else if (!name.empty() && name != Manifest)
			LogWarning("[PlayCloudDataManager] The backup names \"{}\", which is not a save file: skipped", name);
	return backup;
}

// Whether the game can load the file. Kinds that aren't named here hold any bytes: a key, an id or a number.
bool IsIntact(SaveFiles &saves, const std::string &name)
try
{
	// An empty error text means that the file could be read. The record is a throwaway copy, so
	// the check leaves the game's own data alone.
	const auto loads = [&](auto record) { return ReadSaveFile(saves, name, record).empty(); };
	// Splits at the first underscore or dot: "a_storage.sav" gives the owner "a" and the kind
	// "_storage.sav", while "a.sav" gives the kind ".sav" and is read as a character by the last
	// line. "_storage_cash.sav" has an empty owner and passes unread.
	const std::string owner = name.substr(0, name.find_first_of("_."));
	const std::string kind = name.substr(owner.size());
	if (kind.starts_with("_world_"))
		return loads(WorldSaveData());
	if (kind == "_storage.sav")
		return loads(StorageSaveData());
	// Load reports damage by throwing, which the handler of the whole function turns into false.
	// Otherwise control runs on to the last line, where the "_storage" prefix gives true.
	if (kind == "_storage_guests.sav")
		GuestKeys().Load(owner);
	if (kind == "_storage_visitors.sav")
		GuestSaves().Load(owner);
	return kind.starts_with("_storage") || loads(PlayerCharacterData());
}
catch (const std::runtime_error &) // a damaged file of guests
{
	return false;
}

// Whether a local file that the backup lacks would mix a later state into the restored one.
bool IsSupersededBy(const std::vector<std::string> &restored, const std::string &name)
{
	if (name.ends_with(SaveFiles::KeySuffix)) // hosts would no longer recognize the character's player
		return false;
	// The file of the character that owns this one: "a_storage.sav" belongs to "a.sav". A
	// character's own file has no underscore and yields "a.sav.sav", which matches no character,
	// so local characters that the backup lacks are kept.
	const std::string owner = name.substr(0, name.find('_')) + ".sav";
	return !std::ranges::count(restored, name) && (name == SaveFiles::CashFile || std::ranges::count(restored, owner));
}

std::string Progress(std::size_t index, std::size_t count)
{
	// The index counts from 0 and the text from 1: index 0 of 4 reads "1 of 4 files".
	return Localize({"UI_CLOUD_PROGRESS", "{0} of {1} files"}, std::to_string(index + 1), std::to_string(count));
}

}

void PlayCloudDataManager::Describe(ClassInfo<PlayCloudDataManager> &c)
{
	c.Base<Component>();
	c.Fields<&PlayCloudDataManager::levelBoard, &PlayCloudDataManager::dayBoard>();
	c.Methods<&PlayCloudDataManager::OnClickSaveToCloud, &PlayCloudDataManager::OnClickLoadFromCloud,
			  &PlayCloudDataManager::ShowLeaderBoard, &PlayCloudDataManager::Login, &PlayCloudDataManager::Login2,
			  &PlayCloudDataManager::DeleteSavedGame>();
}

PlayCloudDataManager &PlayCloudDataManager::Instance()
{
	Application &app = Application::Current();
	if (auto *found = app.scenes.First<PlayCloudDataManager>())
		return *found;
	return SceneObject::Make(app, "PlayCloudDataManager").Add<PlayCloudDataManager>();
}

GameServices &PlayCloudDataManager::Services() const
{
	return App().Get<GameServices>();
}

bool PlayCloudDataManager::isAuthenticated() const
{
	return Services().IsSignedIn();
}

void PlayCloudDataManager::Show(MessageDialog dialog) const
{
	// The function may be unset. The dialog is then dropped, and a question such as the one in
	// ConfirmSave stays unanswered, so no transfer starts.
	if (const auto &show = App().Get<UiServices>().showMessageDialog)
		show(std::move(dialog));
}

void PlayCloudDataManager::ShowProgress(std::string title, std::string description)
{
	// The dialog may outlive this component, so its handler tests the reference first. Cancel
	// merely sets the flag; the running routine stops when it next looks at it.
	Show({.title = std::move(title),
		  .description = std::move(description),
		  .showButtonOkay = false,
		  .showButtonCancel = true,
		  .onClickCancel = [self = Ref<PlayCloudDataManager>(this)]
		  {
			  if (self)
				  self->isCancelled = true;
		  }});
}

void PlayCloudDataManager::Say(std::string title, std::string description) const
{
	App().Get<UiServices>().ShowMessage(std::move(title), std::move(description));
}

void PlayCloudDataManager::Login2()
{
	// Unlike SignIn, this ignores the result and shows no message on failure.
	Services().SignIn();
}

Routine PlayCloudDataManager::SignIn()
{
	if (!co_await Services().SignIn())
		Say(Localize({"UI_LOGIN_FAILED", "Login Fail"}),
			Localize({"UI_CLOUD_UNAVAILABLE", "Cannot Save(Load) to(from) Cloud"}));
}

Task<bool> PlayCloudDataManager::EnsureSignedIn()
{
	const bool isSignedIn = co_await Services().SignIn();
	if (!isSignedIn)
		Say(Localize({"UI_LOGIN_FAILED", "Login Fail"}),
			Localize({"UI_CLOUD_CHECK_NETWORK", "Please check your network or try again"}));
	co_return isSignedIn;
}

Routine PlayCloudDataManager::DeleteFile(std::string fileName)
{
	// The name is a parameter by value because the routine can resume after the caller's string is
	// gone. If the file can't be opened, nothing is deleted and no message appears.
	if (co_await Services().Open(fileName) == ServiceStatus::Success)
		co_await Services().Delete(fileName);
}

Routine PlayCloudDataManager::ConfirmSave()
{
	if (!co_await EnsureSignedIn())
		co_return;
	// This routine ends once the dialog is up; the upload is started by the Yes handler.
	Show({.title = Localize({"UI_CLOUD_SAVE_TITLE", "Save Data To Cloud"}),
		  .description = Localize(
			  {"UI_CLOUD_SAVE", "Are you sure to save current data to cloud? All data in cloud will be overwrited"}),
		  .showButtonOkay = false,
		  .showButtonYes = true,
		  .showButtonNo = true,
		  .onClickYes = [self = Ref<PlayCloudDataManager>(this)]
		  {
			  if (self)
				  self->SaveToCloud();
		  }});
}

Routine PlayCloudDataManager::SaveToCloud()
{
	auto &saves = App().Get<SaveFiles>();
	const std::vector<std::string> names = saves.List();
	// Ids contain no underscore, so "a.sav" is a character, while "a_storage.sav" and
	// "_storage_cash.sav" are not.
	const auto isCharacter = [](const std::string &name) { return name.find('_') == std::string::npos; };
	if (std::ranges::none_of(names, isCharacter)) // as on a new machine, where "Restore" was meant
	{
		Say(Localize({"UI_CLOUD_SAVE_OPEN_FAILED", "2 OnFileOpenToSave"}),
			Localize({"UI_CHARACTERS_EMPTY", "You have no character yet."}));
		co_return;
	}
	// Snapshot all files before the first upload, so that later saves cannot mix in.
	std::vector<FileStore::File> files;
	std::string failed;
	bool hasIntactCharacter = false;
	for (const std::string &name : names)
	{
		const auto bytes = saves.Read(name);
		// Empty bytes mark a file that is unreadable, damaged or without content. They are filled
		// from the former backup further down.
		files.emplace_back(name, bytes && IsIntact(saves, name) ? bytes->value_or("") : "");
		if (files.back().second.empty())
			failed += (failed.empty() ? "" : ", ") + name;
		else if (isCharacter(name))
			hasIntactCharacter = true;
	}
	if (!hasIntactCharacter) // the last backup is worth more
	{
		Say(Localize({"UI_CLOUD_SAVE_OPEN_FAILED", "2 OnFileOpenToSave"}),
			Localize({"UI_CLOUD_PARTLY_SAVED", "Not saved to the cloud: {0}"}, failed));
		co_return;
	}
	// A damaged file doesn't replace its former copy, which may be the last good one.
	for (auto &[name, bytes] : files)
		if (bytes.empty())
		{
			isProcessing = true;
			// If the former copy can't be fetched, the backup ends here, while the cloud is still
			// unchanged. Success without bytes means that there is no former copy.
			const auto opened = co_await Services().Open(name);
			auto former =
				opened == ServiceStatus::Success ? co_await Services().Read(name) : GameServices::Content{opened};
			isProcessing = false;
			if (former.status != ServiceStatus::Success)
			{
				Say(Localize({"UI_CLOUD_SAVE_OPEN_FAILED", "2 OnFileOpenToSave"}),
					Localize({"UI_CLOUD_FAILED", "Fail"}));
				co_return;
			}
			bytes = std::move(former.bytes);
		}
	std::erase_if(files, [](const auto &file) { return file.second.empty(); }); // it has none

	std::string manifest = std::string(Manifest) + "\n";
	for (const auto &[name, bytes] : files)
		manifest += name + "\n";
	// The new element is built before it is inserted, so the checksum covers the save files
	// without the manifest. Being first, the manifest is also uploaded first: if the upload stops
	// later, its checksum does not fit the older files that remain in the cloud, and restoring
	// refuses the mixture.
	files.insert(files.begin(), {Manifest, manifest + ChecksumLine(files) + "\n"});

	isCancelled = false;
	for (std::size_t i = 0; i < files.size(); ++i)
	{
		// Tested between files, so an upload that has begun is completed.
		if (isCancelled)
		{
			Say(Localize({"UI_CLOUD_SAVE_TITLE", "Save Data To Cloud"}),
				Localize({"UI_CLOUD_SAVE_CANCELED", "Canceled. The backup in the cloud is incomplete."}));
			co_return;
		}
		const auto &[name, bytes] = files[i];
		ShowProgress(Localize({"UI_CLOUD_UPLOADING", "Uploading to Cloud .........."}), Progress(i, files.size()));
		if (!isAuthenticated())
		{
			Login();
			Say(Localize({"UI_CLOUD_SAVE_SIGNED_OUT", "1 SaveToCloude"}),
				Localize({"UI_CLOUD_SIGN_IN_FIRST", "Try again after finish Log-In"}));
			co_return;
		}
		isProcessing = true;
		const auto opened = co_await Services().Open(name);
		const auto committed =
			opened == ServiceStatus::Success ? co_await Services().Commit(name, bytes) : ServiceStatus::Success;
		isProcessing = false;
		if (opened != ServiceStatus::Success)
		{
			Say(Localize({"UI_CLOUD_SAVE_OPEN_FAILED", "2 OnFileOpenToSave"}), Localize({"UI_CLOUD_FAILED", "Fail"}));
			co_return;
		}
		// A failed commit does not end the loop. The remaining files are still uploaded, and this
		// one joins the damaged ones in the closing message.
		if (committed != ServiceStatus::Success)
		{
			Say(name, StatusName(committed));
			failed += (failed.empty() ? "" : ", ") + name;
		}
	}
	// With an error code, absolute reports a failure by returning an empty path instead of
	// throwing, so the closing message still appears.
	std::error_code inMemory;
	const std::string folder = std::filesystem::absolute(Services().cloud->Folder(), inMemory);
	if (failed.empty())
		Say(Localize({"UI_CLOUD_FINISHED", "Finish"}),
			Localize({"UI_CLOUD_SAVED", "Finished to backup all data"}, EscapeTags(folder)));
	else
		Say(Localize({"UI_CLOUD_FINISHED", "Finish"}),
			Localize({"UI_CLOUD_PARTLY_SAVED", "Not saved to the cloud: {0}"}, failed));
}

Routine PlayCloudDataManager::ConfirmLoad()
{
	if (!co_await EnsureSignedIn())
		co_return;
	// The task that reads the manifest is kept by the OK handler, which passes it to LoadFromCloud
	// to be awaited there.
	Show({.title = Localize({"UI_CLOUD_LOAD_TITLE", "Load Data From Cloud"}),
		  .description =
			  Localize({"UI_CLOUD_LOAD", "Are you sure to Load data from cloud? It will overwrite current data"}),
		  .showButtonCancel = true,
		  .onClickOkay = [self = Ref<PlayCloudDataManager>(this), manifest = ReadCloudFile(Manifest)]
		  {
			  if (self)
				  self->LoadFromCloud(manifest);
		  }});
}

Task<std::string> PlayCloudDataManager::ReadCloudFile(std::string name)
{
	isProcessing = true;
	const auto opened = co_await Services().Open(name);
	const auto read = opened == ServiceStatus::Success ? co_await Services().Read(name) : GameServices::Content{};
	isProcessing = false;
	// Callers test just the returned bytes, so each kind of failure gets its dialog here. Empty
	// content counts as one: SaveToCloud leaves empty files out, so an empty save file points to
	// an unfinished upload, and an empty manifest to a missing backup.
	if (opened != ServiceStatus::Success)
		Say(Localize({"UI_CLOUD_LOAD_OPEN_FAILED", "OnFileOpenToLoad"}), Localize({"UI_CLOUD_FAILED", "Fail"}));
	else if (read.status != ServiceStatus::Success)
		Say(Localize({"UI_CLOUD_LOAD_READ_FAILED", "OnGameLoad"}),
			Localize({"UI_CLOUD_STATUS", "{0}"}, StatusName(read.status)));
	else if (read.bytes.empty() && name == Manifest)
		SayNothingToLoad();
	else if (read.bytes.empty())
		SayIncomplete();
	co_return read.bytes;
}

void PlayCloudDataManager::SayNothingToLoad() const
{
	Say(Localize({"UI_CLOUD_LOAD_EMPTY_TITLE", "ProcessCloudData"}),
		Localize({"UI_CLOUD_LOAD_EMPTY", "No Data saved to the cloud"}));
}

void PlayCloudDataManager::SayIncomplete() const
{
	Say(Localize({"UI_CLOUD_LOAD_TITLE", "Load Data From Cloud"}),
		Localize(
			{"UI_CLOUD_INCOMPLETE", "The backup is incomplete: its upload was interrupted. Nothing was changed."}));
}

Routine PlayCloudDataManager::LoadFromCloud(Task<std::string> manifest)
{
	isCancelled = false;
	ShowProgress(Localize({"UI_CLOUD_LOAD_TITLE", "Load Data From Cloud"}),
				 Localize({"UI_CLOUD_PROCESSING", "Processing....."}));
	const std::string list = co_await manifest;
	// ReadCloudFile has already told the player why the list is empty.
	if (list.empty() || isCancelled)
		co_return;

	const auto [names, checksum] = ParseManifest(list);
	if (names.empty())
	{
		SayNothingToLoad();
		co_return;
	}
	// Everything is held in memory until the last file has arrived, so a sign-out or a failed read
	// halfway leaves the local files unchanged.
	std::vector<FileStore::File> files;
	for (std::size_t i = 0; i < names.size(); ++i)
	{
		// With three names, the first save file is shown as "2 of 4 files".
		Say(Localize({"UI_CLOUD_LOADING", "Loading........."}),
			Progress(i + 1, names.size() + 1)); // the manifest counts as the first file
		if (!isAuthenticated())
		{
			Login();
			Say(Localize({"UI_CLOUD_LOAD_SIGNED_OUT", "11 LoadFromCloud"}),
				Localize({"UI_CLOUD_SIGN_IN_FIRST", "Try again after finish Log-In"}));
			co_return;
		}
		std::string bytes = co_await ReadCloudFile(names[i]);
		if (bytes.empty())
			co_return;
		files.emplace_back(names[i], std::move(bytes));
	}

	// Replace atomically: mixing character and storage files from different saves would duplicate or lose items.
	auto &saves = App().Get<SaveFiles>();
	// An older backup without a checksum skips the comparison and goes straight to Replace.
	if (!checksum.empty() && checksum != ChecksumLine(files))
		SayIncomplete();
	else if (!saves.Replace(files))
		Say(Localize({"UI_CLOUD_LOAD_TITLE", "Load Data From Cloud"}),
			Localize({"UI_CLOUD_NOT_WRITTEN", "The files can't be written. Is the disk full?"}));
	else
	{
		// Must follow a successful Replace, or files would be lost without a restored state to
		// match. If the backup has "a.sav" but no "a_storage.sav", the local "a_storage.sav" is
		// removed, since its items may also be in the restored inventory.
		for (const std::string &name : saves.List())
			if (IsSupersededBy(names, name))
				saves.Remove(name);
		Say(Localize({"UI_CLOUD_FINISHED", "Finish"}), Localize({"UI_CLOUD_LOADED", "Finished to load all data"}));
	}
}

void PlayCloudDataManager::UpdateBestScores()
{
	std::vector<CharacterScore> scores;
	onCollectScores(scores);
	// Without any score the former values stay, which are 0 at first.
	if (!scores.empty())
	{
		// These are lower limits: levels 3 and 7 with amounts 80 and 90 give 7 and 100.
		mxLv = 1;
		mxDay = 100.0f;
		for (const CharacterScore &score : scores)
		{
			mxLv = std::max(mxLv, score.level);
			mxDay = std::max(mxDay, score.firstAttributeAmount);
		}
	}
	LogInfo("~~~~ mxLv = {}", mxLv);
	LogInfo("~~~~ mxDay = {}", mxDay);
	LogInfo("~~~~ mxDay = {}", static_cast<std::int64_t>(mxDay));
}

Routine PlayCloudDataManager::ReportScores()
{
	// Comes before the first await, so the scores are those at the time of the click.
	UpdateBestScores();
	if (!co_await EnsureSignedIn())
		co_return;
	co_await Services().ReportScore(dayBoard, static_cast<std::int64_t>(mxDay));
	co_await Services().ReportScore(levelBoard, mxLv);
	// Cuts off instead of rounding up: 1239 becomes 123.9, then 123, and is shown as 12.3 days.
	const double days = std::floor(static_cast<double>(Services().Score(dayBoard)) / 10.0) / 10.0; // from hundredths
	Say(Localize({"UI_LEADERBOARD", "Leaderboard"}),
		Localize({"UI_LEADERBOARD_SCORES", "Highest level: {0}\nDays survived: {1}"},
				 FormatNumber(Services().Score(levelBoard)), FormatNumber(days, 1)));
}

}
