#include <cstdio>
#include <filesystem>
#include <vector>

#include <fcntl.h>
#include <unistd.h>

#include "benches/Figures.h"
#include "session/saves/DefaultGameSaveSystem.h"
#include "session/saves/SaveFiles.h"
#include "tests/session/saves/SavedGame.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// As safe against a power cut as a save is, without the promise that the files belong together.
void WritePlainly(const std::filesystem::path &path, const std::string &bytes)
{
	const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
	if (write(file, bytes.data(), bytes.size()) != static_cast<ssize_t>(bytes.size()) || fsync(file) != 0)
		std::perror("saves");
	close(file);
}

}

int main()
{
	Figures figures;
	const TestFolder folder;
	TestPeer peer({}, {.dataFolder = folder / "saves"});
	SaveFiles &files = peer->Get<SaveFiles>();
	auto &session = peer.Make<SavedSession>();
	DefaultGameSaveSystem saves;
	saves.PreSpawnEntities("host1", &session);
	peer.Frames(3);

	// A bag, a village and chests as after many evenings.
	PlayerCharacterData character = FullCharacter("host1");
	for (int i = 0; i < 300; ++i)
		character.nonEquipItems.Add(character.nonEquipItems[i % 30]->Clone());
	for (int i = 0; i < 1000; ++i)
		session.Build("building" + std::to_string(i), 100);
	for (int i = 0; i < 3000; ++i)
		session.Store("chest" + std::to_string(i / 30), i);
	const auto copy = [&]
	{
		saves.SaveCharacter(character);
		saves.SaveWorld("host1", session);
		saves.SaveStorage("host1", session.storages);
	};

	copy();
	std::vector<std::string> bytes;
	for (const std::string &name : files.List())
		bytes.push_back(**files.Read(name));

	const auto save = [&]
	{
		copy();
		files.List(); // waits until all is written
	};
	// A disk answers now sooner, now later: sums, not the best of each.
	double whole = 0.0, plain = 0.0, loop = 0.0;
	for (int i = 0; i < 40; ++i)
	{
		whole += Measure(save, 1);
		plain += Measure(
			[&]
			{
				for (std::size_t k = 0; k < bytes.size(); ++k)
					WritePlainly(folder / std::to_string(k), bytes[k]);
			},
			1);
		// What a frame of the game waits for.
		loop += Measure(
			[&]
			{
				copy();
				peer.Frame(0.0);
			},
			1);
		files.List();
	}
	figures.Add("saving, to writing the same bytes", whole / plain, 3.0);
	figures.Add("the main loop's part of saving, to all of it", loop / whole, 0.5);
	return figures.Status();
}
