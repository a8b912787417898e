/*
 * Tests the save system from characters, worlds and storages in memory down to the files on disk.
 * Host wraps a peer, the save system and a SavedSession that stands for the running world; Load
 * starts the server and reads the world, Save hands both world and storage over and runs a frame.
 * Writes are collected and reach the disk later, at a frame, a Flush or a List, which matters
 * wherever a test looks at the folder. Besides round trips, the tests cover damaged files,
 * timestamps that wrap, failing disks and a process killed in the middle of saving.
 */
#include "session/saves/DefaultGameSaveSystem.h"

#include <csignal>

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/RegisterCore.h"
#include "core/contracts/UiServices.h"
#include "core/game/GameInstance.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "session/RegisterSession.h"
#include "session/saves/PersistentCharacterData.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveRecords.h"
#include "tests/session/saves/SavedGame.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

namespace
{

// A peer with a host, whose world has been loaded.
struct Host
{
	// Just the latest dialog text is kept, so tests clear message before they expect a new one or
	// none.
	explicit Host(const std::filesystem::path &folder = {}) : peer({}, {.dataFolder = folder})
	{
		peer->Get<UiServices>().showMessageDialog = [this](const MessageDialog &dialog)
		{ message = dialog.description; };
		session = &peer.Make<SavedSession>();
		Load();
	}
	void Load(const std::string &id = "host1")
	{
		// The order matters: OnServerStart closes saving until PreSpawnEntities has read the
		// world, and the frames let that finish.
		saves.OnServerStart();
		saves.PreSpawnEntities(id, session);
		peer.Frames(3);
	}
	void Save(const std::string &id = "host1")
	{
		saves.SaveWorld(id, *session);
		saves.SaveStorage(id, session->storages);
		peer.Frame();
	}
	SaveFiles &Files() { return peer->Get<SaveFiles>(); }

	TestPeer peer;
	DefaultGameSaveSystem saves;
	SavedSession *session = nullptr;
	std::string message;
};

// Serializes a character without its varying timestamp.
std::string Bytes(PlayerCharacterData character)
{
	// The character is a copy, so the caller's timestamp stays.
	character.lastUpdate = 0;
	return SaveWriter::Write(character);
}

}

TEST(SaveSystem, RoundTripsCharactersWorldsAndStorages)
{
	Host host;
	PlayerCharacterData bo = FullCharacter("host1"), other = FullCharacter("guest2");
	// `lastUpdate` wraps in between.
	host.peer->clock.SetNow(std::chrono::system_clock::time_point(std::chrono::hours(499'190)));
	host.saves.SaveCharacter(bo);
	host.peer->clock.SetNow(std::chrono::system_clock::time_point(std::chrono::hours(499'220)));
	host.saves.SaveCharacter(other);
	host.session->Build("hut", 50);
	// A building without hit points counts as destroyed and must not come back.
	host.session->Build("ruin", 0);
	host.session->Store("chest", 5);
	host.session->Store("chest", 6);
	host.session->Store("barrel", 7);
	host.Save();
	// The second save creates another world file for the same host, which the deletion at the end
	// has to find as well.
	host.session->map = "Cave";
	host.Save();

	const auto characters = host.saves.LoadCharacters();
	ASSERT_EQ(characters.size(), 2u);
	EXPECT_EQ(characters[0].id, "guest2") << "the latest first";
	EXPECT_EQ(characters[1].characterName, "보니 \"B\"");
	EXPECT_EQ(characters[1].currentPosition, bo.currentPosition);
	EXPECT_EQ(characters[1].quests[0]->killedMonsters, bo.quests[0]->killedMonsters);
	EXPECT_EQ(characters[1].selectableEquipWeapons[1]->leftHand->sockets, (std::vector{4, 0, -6}));
	EXPECT_EQ(Bytes(characters[1]), Bytes(bo));
	// The stamps are 32-bit milliseconds. 30 hours are 108,000,000, minus 4,294,967,296 for the
	// wrap gives -4,186,967,296: the later stamp is the smaller number, and the order above must
	// still be right. Widening comes first because this difference does not fit into 32 bits.
	EXPECT_EQ(std::int64_t{characters[0].lastUpdate} - characters[1].lastUpdate, 30 * 3'600'000 - (1LL << 32));

	const auto before = host.session->buildings;
	host.session->buildings.clear();
	host.session->storages.clear();
	host.Load();
	ASSERT_EQ(host.session->buildings.size(), 1u) << "what was destroyed is gone";
	EXPECT_EQ(host.session->buildings[0], before[0]);
	ASSERT_EQ(host.session->storages.size(), 2u);
	const auto &chest = host.session->storages[{StorageType::Building, "chest"}];
	ASSERT_EQ(chest.size(), 2u);
	EXPECT_EQ(chest[1]->dataId, 6);
	// Stored items come back without an id.
	EXPECT_EQ(chest[1]->id, "");

	DeletePersistentCharacterData("host1");
	EXPECT_EQ(host.Files().List(), std::vector<std::string>{"guest2.sav"});
}

TEST(BuildingSaveData, SerializesRotationAsEulerAngles)
{
	BuildingSaveData hut;
	hut.id = "hut";
	hut.isLocked = true;
	hut.position = {1, 2, 3};
	hut.rotation = FromEuler({0, 90, 0});
	hut.farmData = "wheat";
	NetWriter writer;
	hut.Serialize(writer);
	// The rotation takes three floats, 12 bytes, where a quaternion would need 16.
	EXPECT_EQ(writer.Size(), 7 * 4 + 3 + 5 + 4 + 4 + 1 + 12 + 12 + 4);

	NetReader reader(writer.Bytes());
	BuildingSaveData read;
	read.Deserialize(reader);
	EXPECT_GT(glm::dot(read.rotation, hut.rotation), 0.9999f);
	// The way through angles is not exact to the last bit, so the rotation is compared by its
	// near-1 dot product and then replaced, which lets the other members be compared exactly.
	read.rotation = hut.rotation;
	EXPECT_EQ(read, hut);
}

TEST(SaveSystem, SavesNoWorldBeforeItIsLoaded)
{
	Host host;
	host.session->Build("hut", 50);
	host.Save();
	// The server starts anew, but its world has not been read yet. The save below would otherwise
	// replace the hut with an empty world.
	host.saves.OnServerStart();
	host.session->buildings.clear();
	host.Save();
	host.Load();
	EXPECT_EQ(host.session->buildings.size(), 1u);
}

TEST(SaveSystem, StopsTheHostOfADamagedWorldAndLeavesTheFile)
{
	for (const char *name : {"host1_world_Meadow.sav", "host1_storage.sav"})
	{
		Host host;
		const std::string damaged = "\1 damaged";
		ASSERT_TRUE(host.Files().Replace({{name, damaged}}));
		host.Load();
		EXPECT_TRUE(host.session->isStopped);
		EXPECT_NE(host.message.find(name), std::string::npos) << host.message;
		// Saving after the failed load must not overwrite the file that the player may still want
		// to rescue.
		host.Save();
		EXPECT_EQ(**host.Files().Read(name), damaged);
	}
}

TEST(SaveSystem, ListsAndDeletesByNameOnly)
{
	// The folder's own path must not matter.
	const TestFolder folder;
	// The folder's name contains the same markers as storage and world files, which would confuse
	// a search through the full path.
	Host host(folder / "my_storage_world_");
	PlayerCharacterData bo = FullCharacter("sav");
	host.saves.SaveCharacter(bo);
	bo.id = "s";
	host.saves.SaveCharacter(bo);
	// None of these ids may become a file: they are empty, leave the folder, look like a storage
	// or contain a space.
	for (const char *id : {"", "../x", "s_storage", "a b"})
	{
		bo.id = id;
		host.saves.SaveCharacter(bo);
	}
	std::string liar = SaveWriter::Write(bo); // the id inside the file is "a b"
	const std::string copy = **host.Files().Read("s.sav");
	ASSERT_TRUE(host.Files().Replace({{"liar.sav", liar}, {"broken.sav", liar.substr(0, 99)}, {"empty.sav", ""}}));
	// Both copies hold the valid id s under another file name. They are neither listed as
	// characters nor reported as damaged.
	ASSERT_TRUE(host.Files().Replace({{"copy.sav", copy}, {"s (conflicted copy).sav", copy}}));

	// Damaged files are reported by the first call and not again. HasSubstr("") matches any text,
	// so for the later calls the check for an empty message decides.
	for (const char *damaged : {"broken.sav, empty.sav, liar.sav", "", ""})
	{
		host.message.clear();
		EXPECT_EQ(host.saves.LoadCharacters().size(), 2u);
		EXPECT_THAT(host.message, testing::HasSubstr(damaged));
		EXPECT_EQ(host.message.empty(), *damaged == '\0');
	}
	// Deletes sav.sav alone, although every other name here contains "sav" too.
	DeletePersistentCharacterData("sav");
	EXPECT_EQ(host.Files().List(), (std::vector<std::string>{"broken.sav", "copy.sav", "empty.sav", "liar.sav",
															 "s (conflicted copy).sav", "s.sav"}));
	// The id "../x" would have ended up here, one level above the data folder.
	EXPECT_FALSE(std::filesystem::exists(folder / "x.sav"));
}

TEST(SaveSystem, ReadsFilesOfEarlierVersions)
{
	// The current format without the members that were added later.
	PlayerCharacterData old = FullCharacter("old");
	std::string file = SaveWriter::Write(old);
	// Changing one letter keeps the length, so the file stays well formed while the reader meets
	// an unknown name and misses the expected one.
	for (const char *name : {"userGold", "equipWeaponSet", "factionId", "mountDataId"})
		file[file.find(name)] = 'X';
	SaveReader reader(file);
	PlayerCharacterData read;
	reader.ReadRoot(read);
	EXPECT_EQ(reader.Failure(), "");
	EXPECT_EQ(read.userGold, 0);
	EXPECT_EQ(read.userCash, 0) << "goes with userGold";
	EXPECT_EQ(read.mountDataId, 0);
	// Without equipWeaponSet the file counts as one from before there were several weapon sets, so
	// a single set is built from the equipped weapons.
	ASSERT_EQ(read.selectableEquipWeapons.Count(), 1);
	EXPECT_EQ(read.selectableEquipWeapons[0]->rightHand->dataId, 71);
	EXPECT_EQ(read.equipWeaponSet, 0);

	old.nonEquipItems[0]->id.clear();
	SaveReader again(SaveWriter::Write(old));
	again.ReadRoot(read);
	EXPECT_EQ(read.nonEquipItems[0]->id.size(), 8u) << "an item without an id gets one";
}

TEST(SaveSystem, RoundTripsExtensionData)
{
	// The hooks are global and this test does not remove its handlers, so the values they refer to
	// must outlive it.
	static Color hair{0.1f, 0.2f, 0.3f, 0.4f}, readHair;
	static glm::ivec2 home{-7, 8}, readHome;
	CharacterSaveHooks::GetObjectData.Add(
		[](PlayerCharacterData &, SaveWriter::Members &info)
		{
			info.Value("hair", hair);
			info.Value("home", home);
		});
	CharacterSaveHooks::SetObjectData.Add(
		[](PlayerCharacterData &, SaveReader::Members &info)
		{
			info.TryValue("hair", readHair);
			info.TryValue("home", readHome);
		});
	PlayerCharacterData bo = FullCharacter("bo");
	SaveReader reader(SaveWriter::Write(bo));
	reader.ReadRoot(bo);
	EXPECT_EQ(reader.Failure(), "");
	EXPECT_EQ(readHair, hair);
	EXPECT_EQ(readHome, home);
}

TEST(SaveSystem, ReadsSharedObjectsButLimitsExpansion)
{
	// Equal strings are written once.
	WorldSaveData village;
	// Repetition as such is legitimate: 300 * 5,000 characters are 1.5 million after reading and
	// must be accepted.
	village.buildings.resize(300);
	for (BuildingSaveData &building : village.buildings)
		building.farmData = std::string(5000, 'x');
	SaveReader reader(SaveWriter::Write(village));
	WorldSaveData read;
	reader.ReadRoot(read);
	EXPECT_EQ(reader.Failure(), "");
	EXPECT_TRUE(read.buildings == village.buildings);

	// So is a shared item that fills the inventory: this small file would expand to 400 million integers.
	PlayerCharacterData bomb = FullCharacter("bomb");
	bomb.nonEquipItems[0]->sockets.resize(20'000);
	// All 20,000 places share one item with 20,000 sockets, and 20,000 * 20,000 is 400 million.
	// The reader has to stop by counting what it expands, because the file size gives no hint.
	bomb.nonEquipItems.Assign(std::vector(20'000, bomb.nonEquipItems[0]));
	SaveReader hostile(SaveWriter::Write(bomb));
	hostile.ReadRoot(bomb);
	EXPECT_EQ(hostile.Failure(), "it refers to the same objects again and again");
}

TEST(SaveSystem, TakesTheCashOfTheLatestCharacter)
{
	RegisterCore();
	RegisterSession();
	Host host;
	auto &game = host.peer.Make<GameInstance>();
	host.peer.Frame();
	GameInstance::PlayerCharacters()[0];
	GameInstance::PlayerCharacterEntities()[0];
	game.SetCash(100);
	// Stores a character with its own cash at a chosen hour, so that the tests decide which save
	// is the latest.
	const auto save = [&](const char *id, int cash, int hour)
	{
		PlayerCharacterData character;
		character.id = id;
		character.userCash = cash;
		host.peer->clock.SetNow(std::chrono::system_clock::time_point(std::chrono::hours(500'000 + hour)));
		host.saves.SaveCharacter(character);
		host.peer.Frame();
	};
	save("early", 500, 1);
	save("late", 0, 2);
	host.Files().isCashLoaded = false; // as after a restart
	game.SetCash(0);
	// The latest save wins, not the largest amount: early still has 500 in its file, but late had
	// spent it. The second round shows that loading does not bring it back either.
	for (int i = 0; i < 2; ++i)
		for (const auto &character : host.saves.LoadCharacters())
			EXPECT_EQ(character.userCash, 0) << "it was spent";
	game.SetCash(7);
	// Cash belongs to the player, so the older character shows the current amount as well.
	EXPECT_EQ(host.saves.LoadCharacters()[1].userCash, 7);

	// Spent cash stays spent when the timestamp has wrapped (after 25 days it is smaller), or the spender is deleted.
	save("late", 3, 2 + 25 * 24);
	for (const bool isDeleted : {false, true})
	{
		if (isDeleted)
			DeletePersistentCharacterData("late");
		host.Files().isCashLoaded = false;
		// After the deletion early is the one left. It must show 3 and not the 500 from its own
		// file.
		EXPECT_EQ(host.saves.LoadCharacters()[0].userCash, 3);
	}

	// It goes with the last character, and the next one begins as a new player does.
	EXPECT_TRUE(IsLastPersistentCharacter("early"));
	DeletePersistentCharacterData("early");
	EXPECT_EQ(game.Cash(), 100);
	// The list includes the cash file when there is one, so that has been removed too.
	EXPECT_TRUE(host.Files().List().empty());
}

TEST(SaveSystem, FailsWhenAnExtensionThrows)
{
	CharacterSaveHooks::GetObjectData.Add(
		[](PlayerCharacterData &character, SaveWriter::Members &)
		{
			// The handler stays registered after this test, so it reacts to this id alone.
			if (character.id == "thrower")
				throw std::runtime_error("on purpose");
		});
	Host host;
	PlayerCharacterData character = FullCharacter("thrower");
	host.saves.SaveCharacter(character);
	// Anything still waiting is written now, so an empty folder proves that no partial character
	// was queued.
	host.Files().Flush();
	EXPECT_TRUE(host.peer->Get<DataFolder>().List().empty());
	host.peer.Frames(2);
	EXPECT_FALSE(host.message.empty());
}

TEST(SaveSystem, ReportsAFullDiskEveryMinuteAndWritesWhenThereIsRoom)
{
	const TestFolder folder;
	Host host(folder / "data");
	// Without its folder each write fails, which stands in for a full disk.
	std::filesystem::remove_all(folder / "data");
	PlayerCharacterData character = FullCharacter("host1");
	host.saves.SaveCharacter(character);
	for (const bool isReported : {true, false, false, true, false})
	{
		host.message.clear();
		host.Save();
		host.Files().List();
		// Two frames of 11 seconds make 22 seconds a round. The fourth round comes 66 seconds
		// after the first, so the minute has passed and the next report is due.
		host.peer.Frames(2, 11.0);
		EXPECT_EQ(host.message.find(character.characterName) != std::string::npos, isReported);
	}
	EXPECT_TRUE(host.Files().IsFailing());
	// What could not be written is still served from memory.
	EXPECT_TRUE(host.Files().Read("host1_storage.sav")->has_value());

	std::filesystem::create_directory(folder / "data");
	// Switching to another host must not drop the files of host1 that are still waiting; the count
	// below includes them.
	host.Load("host2");
	host.Save("host2");
	host.Files().Flush();
	EXPECT_FALSE(host.Files().IsFailing());
	EXPECT_EQ(host.peer->Get<DataFolder>().List().size(), 5u) << "a character, two worlds and their storages";
}

// Repeatedly kills a host that is saving continuously.
TEST(SaveSystem, SavesAreAtomicWhenKilled)
{
	const TestFolder folder;
	// The mapping is shared across fork, so the parent sees what the child stores. Anonymous
	// memory starts as zeros, which serves as the counter's first value.
	auto &written = *static_cast<std::atomic<int> *>(
		mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
	for (int i = 0; i < 200; ++i)
	{
		const pid_t game = fork();
		if (game == 0)
		{
			Host host(folder);
			PlayerCharacterData bo = FullCharacter("host1");
			// The child does not leave this loop; the kill ends it. The same n goes into
			// character, building and storage, so that a mixture of two saves can be recognized.
			for (int n = written + 1;; ++n)
			{
				host.session->buildings.clear();
				host.session->storages.clear();
				host.session->Build("hut", n);
				host.session->Store("chest", 5, n);
				bo.exp = n;
				host.saves.SaveCharacter(bo);
				host.Save();
				host.Files().List(); // flushes
				// Set after the flush, so everything up to this number is already on disk.
				written = n;
			}
		}
		// Waits for at least one complete save by this child.
		for (const int before = written; written == before;)
			usleep(100);
		// Spreads the kill over 0 to 11,999 microseconds to hit different moments of a save: round
		// 1 waits 7,919, round 2 waits 15,838 % 12,000 = 3,838.
		usleep(static_cast<useconds_t>(i * 7919 % 12'000));
		kill(game, SIGKILL);
		// The child must be gone before its folder is opened here.
		waitpid(game, nullptr, 0);

		Host host(folder);
		const auto characters = host.saves.LoadCharacters();
		const int saved = characters.empty() ? 0 : characters[0].exp;
		EXPECT_GE(saved, written);
		// A kill between the flush and the counter leaves one more save on disk than was counted.
		EXPECT_LE(saved, written + 1);
		if (saved == 0)
			continue;
		ASSERT_EQ(host.session->buildings.size(), 1u);
		// The files must come from the same save, since they are replaced together or not at all.
		EXPECT_EQ(host.session->buildings[0].currentHp, saved);
		EXPECT_EQ((host.session->storages[{StorageType::Building, "chest"}][0]->exp), saved);
		// Takes over a save that was not counted, so the next child continues above what is on
		// disk.
		written = saved;
	}
	munmap(&written, sizeof written);
}

}
