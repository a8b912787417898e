/*
 * Gathers the writes of a frame into one batch and hands it to the data folder's I/O thread, which
 * serializes the files and writes them atomically. Commit moves the batch to a queue guarded by
 * the mutex, WriteNext takes one from it, and the outcome is posted back to the main loop. A
 * failed batch stays in memory and joins the next one. Reading, listing, removing and replacing
 * flush first, because only then may the main loop touch what the I/O thread uses.
 */
#include "session/saves/SaveFiles.h"

#include <algorithm>
#include <iterator>

#include "core/contracts/UiServices.h"
#include "core/language/LanguageManager.h"
#include "core/language/TextKeys.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/platform/DataFolder.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

SaveFiles &SaveFiles::Current()
{
	return Application::Current().Get<SaveFiles>();
}

SaveFiles::SaveFiles(Application &peer) : app(peer), folder(peer.Get<DataFolder>())
{
	app.AddFrameCallback(FramePhase::End, [this] { Commit(); });
}

SaveFiles::~SaveFiles()
{
	Retry();
}

void SaveFiles::Write(const std::string &name, Serializer serialize)
{
	// A second write of the same file in a frame replaces the first. The captured lock keeps the
	// character reserved until its data is written.
	frameBatch.files[name] = [held = characterLock, serialize = std::move(serialize)](SaveWriter &saveWriter)
	{ return serialize(saveWriter); };
}

void SaveFiles::WhenWritten(std::function<void(bool)> callback)
{
	frameBatch.callbacks.push_back(std::move(callback));
}

void SaveFiles::Commit()
{
	// Emptied before the callbacks run, so a write they queue goes into a new batch.
	Batch batch = std::exchange(frameBatch, {});
	if (batch.files.empty())
	{
		for (const auto &callback : batch.callbacks)
			callback(true);
		return;
	}
	{
		// Coalesce on a slow disk: a queued batch is replaced if the new one rewrites all of its files.
		const std::scoped_lock guard(mutex);
		const auto isSuperseded = [&batch](const auto &file) { return batch.files.contains(file.first); };
		// A queued batch of a and b may give way to one of a, b and c, but not to one of a alone,
		// which would lose b.
		if (!pendingBatches.empty() && std::ranges::all_of(pendingBatches.back().files, isSuperseded))
		{
			pendingBatches.back().files = std::move(batch.files);
			std::ranges::move(batch.callbacks, std::back_inserter(pendingBatches.back().callbacks));
			// The replaced batch already has its WriteNext; another would find the queue empty.
			return;
		}
		pendingBatches.push_back(std::move(batch));
	}
	folder.Enqueue([this] { WriteNext(); });
}

void SaveFiles::WriteNext()
{
	Batch batch;
	{
		const std::scoped_lock guard(mutex);
		batch = std::move(pendingBatches.front());
		pendingBatches.pop_front();
	}
	// Merging keeps the entries already in the batch, so newer data wins over what failed before.
	batch.files.merge(unwritten);
	std::vector<std::string> names;
	for (const auto &[name, serialize] : batch.files)
		names.push_back(name);
	const bool isWritten = folder.WriteAtomically(names, [&](std::size_t i) { return batch.files[names[i]](writer); });
	unwritten = isWritten ? Files() : std::move(batch.files);
	isFailing = !isWritten;
	app.Post(
		[this, isWritten, name = names.front(), callbacks = std::move(batch.callbacks)]
		{
			ReportWriteResult(isWritten, name);
			for (const auto &callback : callbacks)
				callback(isWritten);
		});
}

void SaveFiles::ReportWriteResult(bool isWritten, const std::string &name)
{
	if (isWritten)
		nextReportTime = 0.0;
	else
		ReportFailure(Localize({"UI_SAVE_FAILED", "{0} can't be saved. Is the disk full?"},
							   EscapeTags(characterName.empty() ? name : characterName)));
}

void SaveFiles::ReportFailure(const std::string &reason)
{
	constexpr double interval = 60.0; // seconds
	const double now = app.clock.UnscaledTime();
	if (now < nextReportTime)
		return;
	// After a failure at 100 s, those before 160 s are neither logged nor shown.
	nextReportTime = now + interval;
	LogError("[SaveFiles] Saving failed: {}", reason);
	app.Get<UiServices>().ShowMessage(Localize({"UI_SAVE_FAILED_TITLE", "Saving failed"}), reason);
}

DataFolder &SaveFiles::Flush()
{
	// Ends the current batch, so files that must change together need to be queued without a flush
	// between them.
	Commit();
	folder.Flush();
	return folder;
}

bool SaveFiles::Retry()
{
	Flush();
	nextReportTime = 0.0;
	if (!unwritten.empty())
	{
		// WriteNext takes a batch from the queue, so it gets an empty one to merge the unwritten
		// files into.
		pendingBatches.emplace_back();
		WriteNext();
	}
	return !isFailing;
}

std::vector<std::string> SaveFiles::List()
{
	std::vector<std::string> names = Flush().List(".sav");
	for (const auto &[name, serialize] : unwritten)
		if (!std::ranges::count(names, name))
			names.push_back(name);
	std::ranges::sort(names);
	return names;
}

Result<std::optional<std::string>> SaveFiles::Read(const std::string &name)
try
{
	Flush();
	if (const auto kept = unwritten.find(name); kept != unwritten.end())
		return std::optional(std::string(kept->second(writer)));
	auto bytes = folder.Read(name);
	// A missing file and one that can't be opened both read as nothing; Has tells them apart.
	if (!bytes && folder.Has(name))
		return Failure{"it can't be opened"};
	return bytes;
}
catch (const std::exception &error) // from an extension's serializer
{
	return Failure{error.what()};
}

void SaveFiles::Remove(const std::string &name)
{
	Flush();
	// Otherwise the next write would bring the file back.
	unwritten.erase(name);
	if (!folder.Remove(name))
		ReportFailure(Localize({"UI_DELETE_FAILED", "{0} can't be deleted."}, name));
}

bool SaveFiles::Replace(const std::vector<std::pair<std::string, std::string>> &files)
{
	if (!Flush().WriteAtomically(files))
		return false;
	// A later retry would overwrite the replaced files with older data.
	for (const auto &[name, bytes] : files)
		unwritten.erase(name);
	isCashLoaded = false;
	return true;
}

void SaveFiles::ReportDamage(const std::string &names) const
{
	app.Get<UiServices>().ShowMessage(Localize({"UI_SAVE_DAMAGED", "Damaged save file"}), DamageText(names));
}

std::string SaveFiles::DamageText(const std::string &names)
{
	return Localize({"UI_SAVE_DAMAGED_FILE", "{0} is damaged. The file was left as it is."}, names);
}

bool SaveFiles::IsValidId(std::string_view id)
{
	return !id.empty() && id.size() <= MaxIdLength &&
		   std::all_of(id.begin(), id.end(),
					   [](char c)
					   { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
}

std::shared_ptr<void> SaveFiles::LockCharacter(const std::string &id) const
{
	auto held = folder.TryLock(id + LockSuffix);
	if (!held)
		app.Get<UiServices>().ShowMessage(
			LanguageManager::GetText("UI_LABEL_ERROR"),
			Localize({"UI_CHARACTER_PLAYED_ELSEWHERE",
					  "This character is being played in another window or on another machine. Quit there first."}));
	return held;
}
}
