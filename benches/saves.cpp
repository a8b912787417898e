/*
 * Times the saving of a large game in two ratios: a complete save against plain synced writes of
 * the same bytes, and the part spent on the main thread against the complete save. One save is
 * made first and its files are read back, which gives the baseline its bytes. Writing goes on in
 * the background, so a save counts as complete only when listing the files returns.
 */
#include <cstdio>
#include <filesystem>
#include <vector>

#include <fcntl.h>
#include <unistd.h>

#include "benches/BenchReport.h"
#include "session/saves/DefaultGameSaveSystem.h"
#include "session/saves/SaveFiles.h"
#include "tests/session/saves/SavedGame.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// Baseline: as durable as a save, but not atomic across files.
void WriteAndSync(const std::filesystem::path &path, const std::string &bytes)
{
	const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
	if (write(file, bytes.data(), bytes.size()) != static_cast<ssize_t>(bytes.size()) || fsync(file) != 0)
		std::perror("saves");
	close(file);
}

}

int main()
{
	BenchReport report;
	const TestFolder folder;
	TestPeer peer({}, {.dataFolder = folder / "saves"});
	SaveFiles &files = peer->Get<SaveFiles>();
	auto &session = peer.Make<SavedSession>();
	DefaultGameSaveSystem saves;
	saves.PreSpawnEntities("host1", &session);
	peer.Frames(3);

	// A late-game inventory, village and set of chests.
	PlayerCharacterData character = FullCharacter("host1");
	// Clones entries 0 to 29 ten times over, so that each added item is an object of its own.
	for (int i = 0; i < 300; ++i)
		character.nonEquipItems.Add(character.nonEquipItems[i % 30]->Clone());
	for (int i = 0; i < 1000; ++i)
		session.Build("building" + std::to_string(i), 100);
	// Fills 100 chests with 30 items each: items 0 to 29 go to chest0, and item 2,999 to chest99.
	for (int i = 0; i < 3000; ++i)
		session.Store("chest" + std::to_string(i / 30), i);
	const auto snapshot = [&]
	{
		saves.SaveCharacter(character);
		saves.SaveWorld("host1", session);
		saves.SaveStorage("host1", session.storages);
	};

	snapshot();
	std::vector<std::string> bytes;
	for (const std::string &name : files.List())
		bytes.push_back(**files.Read(name));

	const auto save = [&]
	{
		snapshot();
		files.List(); // blocks until pending writes finish
	};
	const auto writeBare = [&]
	{
		for (std::size_t k = 0; k < bytes.size(); ++k)
			WriteAndSync(folder / std::to_string(k), bytes[k]);
	};
	report.CompareMedians(
		"save / write and fsync of the same bytes", 3.0, [&] { return Measure(save); },
		[&] { return Measure(writeBare); });
	report.CompareMedians(
		"main thread time / total save time", 0.5,
		[&]
		{
			const double time = Measure(
				[&]
				{
					snapshot();
					peer.Frame(0.0);
				});
			// Waits outside the measured part, so that the next sample does not start with this
			// one's writes still pending.
			files.List();
			return time;
		},
		[&] { return Measure(save); });
	return report.Status();
}
