#include "session/saves/SaveFiles.h"

#include <algorithm>

#include "core/contracts/MessageDialogs.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/platform/DataFolder.h"

namespace Talvaro
{

SaveFiles &SaveFiles::Current()
{
	return Application::Current().Get<SaveFiles>();
}

SaveFiles::SaveFiles(Application &peer) : app(peer), folder(peer.Get<DataFolder>())
{
	app.AddWork(FramePart::End, [this] { Commit(); });
}

SaveFiles::~SaveFiles()
{
	Settled();
}

void SaveFiles::Write(const std::string &name, MakeBytes makeBytes)
{
	current[name] = std::move(makeBytes);
}

void SaveFiles::Commit()
{
	if (current.empty())
		return;
	{
		// On a slow disk a save that is still waiting gives way to one that has all of its files anew.
		const std::scoped_lock guard(lock);
		const auto hasAnew = [this](const auto &file) { return current.contains(file.first); };
		if (!next.empty() && std::all_of(next.back().begin(), next.back().end(), hasAnew))
		{
			next.back() = std::exchange(current, {});
			return;
		}
		next.push_back(std::exchange(current, {}));
	}
	folder.Later([this] { WriteNext(); });
}

void SaveFiles::WriteNext()
{
	Batch batch;
	{
		const std::scoped_lock guard(lock);
		batch = std::move(next.front());
		next.pop_front();
	}
	std::vector<std::string> names;
	for (const auto &[name, makeBytes] : batch)
		names.push_back(name);
	const bool isWritten = folder.WriteTogether(names, [&](std::size_t i) { return batch[names[i]](writer); });
	app.Post([this, isWritten, name = names.front()] { Report(isWritten, name); });
}

void SaveFiles::Report(bool isWritten, const std::string &name)
{
	// Every two seconds is too often to say it.
	if (!isWritten && !hasFailed)
	{
		LogError("[SaveFiles] The game is not being saved: {} can't be written", name);
		app.Get<MessageDialogs>().Say("Saving failed", name + " can't be written. Is the disk full?");
	}
	hasFailed = !isWritten;
}

DataFolder &SaveFiles::Settled()
{
	Commit();
	folder.Finish();
	return folder;
}

std::vector<std::string> SaveFiles::List()
{
	return Settled().List(".sav");
}

Result<std::optional<std::string>> SaveFiles::Read(const std::string &name)
{
	auto bytes = Settled().Read(name);
	if (!bytes && folder.Has(name))
		return Failure{"it can't be opened"};
	return bytes;
}

void SaveFiles::Remove(const std::string &name)
{
	Settled().Remove(name);
}

bool SaveFiles::Replace(const std::vector<std::pair<std::string, std::string>> &files)
{
	if (!Settled().WriteTogether(files))
		return false;
	isCashKnown = false;
	return true;
}

bool SaveFiles::IsId(std::string_view id)
{
	return !id.empty() &&
		   std::all_of(id.begin(), id.end(),
					   [](char c)
					   { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
}

}
