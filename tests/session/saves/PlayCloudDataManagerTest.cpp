/*
 * Drives cloud backup and restore the way a player would, by clicking through dialogs and letting
 * frames pass, and then compares save files byte by byte. A Device bundles a peer, its save
 * folder, its game services and the manager under test, and it records each dialog shown. Devices
 * given the same FileStore act as two machines on one account. Most tests first make a good
 * backup, then break or change one side, and check both the reported text and that local files are
 * either fully replaced or left alone.
 */
#include "session/saves/PlayCloudDataManager.h"

#include <gtest/gtest.h>

#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"
#include "engine/platform/GameServices.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveRecords.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

namespace
{

using Names = std::vector<std::string>;

// A device with its save files and dialogs. Several devices can share a cloud account.
struct Device
{
	// Without an account the device keeps the cloud store that its services came with.
	explicit Device(std::shared_ptr<FileStore> account = nullptr, const std::filesystem::path &folder = {})
		: peer({}, {.dataFolder = folder})
	{
		if (account)
			services.cloud = std::move(account);
		// The handler captures this, so a Device must stay where it was built. Progress texts also
		// arrive as dialogs, which is why last changes during a transfer while titles and texts
		// keep the whole sequence.
		peer->Get<UiServices>().showMessageDialog = [this](MessageDialog dialog)
		{
			last = std::move(dialog);
			titles.push_back(last.title);
			texts += last.description + "\n";
		};
	}
	void Write(const std::vector<FileStore::File> &files) { EXPECT_TRUE(peer->Get<SaveFiles>().Replace(files)); }
	std::map<std::string, std::string> Files()
	{
		std::map<std::string, std::string> files;
		// Both layers of the result are dereferenced unchecked, which relies on a listed file
		// being readable.
		for (const std::string &name : peer->Get<SaveFiles>().List())
			files[name] = **peer->Get<SaveFiles>().Read(name);
		return files;
	}
	void Save()
	{
		manager.OnClickSaveToCloud();
		peer.Frames(3);
		// No question comes when an earlier step fails, for example the sign-in. The exchange
		// takes the callback out first, because calling it may show a dialog that overwrites last.
		if (last.onClickYes)
			std::exchange(last.onClickYes, nullptr)();
		peer.Frames(40);
	}
	void Load()
	{
		manager.OnClickLoadFromCloud();
		// The frame limit ends the wait when a failed step brings no dialog to confirm.
		while (!last.onClickOkay && peer->clock.FrameCount() < 100)
			peer.Frame();
		if (last.onClickOkay)
			std::exchange(last.onClickOkay, nullptr)(); // before the manifest has arrived
		peer.Frames(40);
	}

	TestPeer peer;
	GameServices &services = peer->Get<GameServices>();
	PlayCloudDataManager &manager = peer.Make<PlayCloudDataManager>();
	MessageDialog last;
	Names titles;
	std::string texts;
};

// Save files that the game can load, each with this text in it.
std::string SavedCharacter(const std::string &name)
{
	PlayerCharacterData character;
	character.characterName = name;
	// Tests call these helpers again to compare bytes, so equal input has to give equal output.
	return SaveWriter::Write(character);
}
std::string SavedStorage(const std::string &owner)
{
	StorageSaveData storage;
	storage.storageItems.emplace_back().storageOwnerId = owner;
	return SaveWriter::Write(storage);
}
std::string SavedWorld(const std::string &building)
{
	WorldSaveData world;
	world.buildings.emplace_back().id = building;
	return SaveWriter::Write(world);
}

// One character with a storage and a world. A backup counts 4 files: these three and dataList.dat,
// which names them.
const std::vector<FileStore::File> saves = {{"bo.sav", SavedCharacter("new")},
											{"bo_storage.sav", SavedStorage("chest")},
											{"bo_world_Cave.sav", SavedWorld("hut")}};
}

TEST(PlayCloudDataManager, TransfersSavesBetweenDevices)
{
	const TestFolder phoneFolder, deskFolder;
	Device phone(nullptr, phoneFolder);
	phone.Write(saves);
	phone.Save();
	EXPECT_EQ(phone.last.title, "Finish");
	EXPECT_EQ(phone.last.description, "Finished to backup all data");
	EXPECT_NE(phone.texts.find("1 of 4 files\n2 of 4 files\n3 of 4 files\n4 of 4 files"), std::string::npos);
	LanguageManager::Languages()["ENG"] = {{"UI_CLOUD_SAVED", "In {0}"}};
	LanguageManager::ChangeLanguage("ENG");
	phone.Save();
	EXPECT_EQ(phone.last.description, "In " + (phoneFolder / "cloud").string());

	Device desk(phone.services.cloud, deskFolder);
	// A device without characters must not replace the backup with nothing; the restore below
	// still finds all of it.
	desk.Save(); // instead of restoring
	EXPECT_EQ(desk.last.description, "You have no character yet.");
	// The old bo.sav is longer than the new one, so a leftover tail would show. The Moon world
	// belongs to bo but is not in the backup, so it goes. The names bo_storage_key and eve do not
	// belong to bo's data and stay, although the first begins like bo's storage.
	desk.Write({{"bo.sav", "much longer and old"},
				{"bo_storage_key.sav", "stays"},
				{"bo_world_Moon.sav", "goes"},
				{"eve.sav", "stays"}});
	desk.Load();
	EXPECT_EQ(desk.last.description, "Finished to load all data");
	std::map<std::string, std::string> expected(saves.begin(), saves.end());
	expected["bo_storage_key.sav"] = expected["eve.sav"] = "stays";
	EXPECT_EQ(desk.Files(), expected);
}

TEST(PlayCloudDataManager, ReportsTheFailedStepAndKeepsLocalFiles)
{
	const struct
	{
		ServiceRequest step;
		// A step that the direction does not depend on leaves it at "Finish": loading commits
		// nothing, and saving survives a failing read.
		const char *saving, *loading; // dialog titles
	} cases[] = {
		{ServiceRequest::SignIn, "Login Fail", "Login Fail"},
		{ServiceRequest::Open, "2 OnFileOpenToSave", "OnFileOpenToLoad"},
		{ServiceRequest::Commit, "bo.sav", "Finish"},
		{ServiceRequest::Read, "Finish", "OnGameLoad"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.saving);
		Device device;
		device.Write(saves);
		// This backup gives the later load something to fetch, so that it can get as far as the
		// failing step.
		device.Save();
		const auto before = device.Files();
		// The failure stays in force for both the save and the load below.
		device.services.SimulateFailure(c.step, ServiceStatus::NoConnection);

		device.titles.clear();
		device.Save();
		EXPECT_EQ(std::count(device.titles.begin(), device.titles.end(), c.saving), 1);
		EXPECT_EQ(device.last.description.starts_with("Finished"), c.step == ServiceRequest::Read);
		device.titles.clear();
		device.Load();
		EXPECT_EQ(std::count(device.titles.begin(), device.titles.end(), c.loading), 1);
		// Failed loads change nothing. In the Commit case the load succeeds, but the earlier
		// backup equals the local files.
		EXPECT_EQ(device.Files(), before);
	}
}

TEST(PlayCloudDataManager, CancelStopsATransfer)
{
	Device device;
	device.Write(saves);
	device.Save();
	const auto cancelWhen = [&](const char *progress)
	{
		// Progress is recognized by its dialog text. If it does not appear within the limit, the
		// loop ends and the assertion usually fails instead of hanging.
		while (device.last.description != progress && device.peer->clock.FrameCount() < 200)
			device.peer.Frame();
		ASSERT_TRUE(device.last.onClickCancel);
		std::exchange(device.last.onClickCancel, nullptr)();
		device.peer.Frames(40);
	};
	device.Write({{"bo.sav", SavedCharacter("newer")}, {"bo_storage.sav", SavedStorage("fuller chest")}});
	device.manager.OnClickSaveToCloud();
	device.peer.Frames(3);
	std::exchange(device.last.onClickYes, nullptr)();
	// At this text bo.sav has been sent and bo_storage.sav has not, so the cloud holds a mixture
	// of new and old.
	cancelWhen("2 of 4 files");
	EXPECT_EQ(device.last.description, "Canceled. The backup in the cloud is incomplete.");
	EXPECT_EQ(device.services.cloud->Read("bo.sav"), SavedCharacter("newer"));
	EXPECT_EQ(device.services.cloud->Read("bo_storage.sav"), SavedStorage("chest"));

	// Completes the backup again, since an incomplete one would be refused before the load could
	// be canceled.
	device.Save();
	const auto before = device.Files();
	device.Write({{"bo.sav", "newest"}});
	device.manager.OnClickLoadFromCloud();
	while (!device.last.onClickOkay && device.peer->clock.FrameCount() < 300)
		device.peer.Frame();
	std::exchange(device.last.onClickOkay, nullptr)();
	cancelWhen("Processing.....");
	// A finished load would have brought back the saved bo.sav; the local "newest" must have
	// survived.
	EXPECT_NE(device.Files(), before);
}

TEST(PlayCloudDataManager, RestoresOnlySaveFilesAtomically)
{
	const auto account = std::make_shared<FileStore>();
	ASSERT_TRUE(account->WriteAtomically({{"bo.sav", "new"}, {"preferences.json", "{}"}}));
	// The list is untrusted input: mixed line ends, a repeated name, paths that leave the folder,
	// a file that is no save, a bare extension and an empty line. Of all these just bo.sav may be
	// restored, once.
	ASSERT_TRUE(account->Write("dataList.dat",
							   "dataList.dat\r\nbo.sav\r\nbo.sav\n../bo.sav\n/tmp/x.sav\npreferences.json\n.sav\n\n"));
	Device device(account);
	device.Load();
	EXPECT_EQ(device.Files(), (std::map<std::string, std::string>{{"bo.sav", "new"}}));
	EXPECT_FALSE(device.peer->Get<DataFolder>().Has("preferences.json"));

	ASSERT_TRUE(account->Write("bo.sav", "newer"));
	// The list names lost.sav, which the cloud lacks. The newer bo.sav is available but must not
	// be written alone.
	ASSERT_TRUE(account->Write("dataList.dat", "dataList.dat\nbo.sav\nlost.sav\n"));
	device.Load();
	EXPECT_TRUE(device.last.description.starts_with("The backup is incomplete"));
	EXPECT_EQ(device.Files(), (std::map<std::string, std::string>{{"bo.sav", "new"}}));

	ASSERT_TRUE(account->Write("dataList.dat", "dataList.dat\n"));
	device.Write({{SaveFiles::CashFile, "7"}});
	device.Load();
	EXPECT_EQ(device.last.description, "No Data saved to the cloud");
	EXPECT_EQ(device.Files(), (std::map<std::string, std::string>{{SaveFiles::CashFile, "7"}, {"bo.sav", "new"}}));
}

TEST(PlayCloudDataManager, KeepsTheLastGoodCopyOfADamagedFile)
{
	Device device;
	device.Write(saves);
	device.Write({{"eve.sav", SavedCharacter("Eve")}, {SaveFiles::CashFile, "7"}});
	device.Save();
	const auto before = device.Files();
	// Half a file is unreadable, so these must not overwrite their good copies in the cloud.
	for (const auto &[name, bytes] : saves)
		device.Write({{name, bytes.substr(0, bytes.size() / 2)}});
	device.Write(
		{{"bo_storage_guests.sav", "torn"}, {"bo_storage_saveid.sav", ""}, {"bo_storage_visitors.sav", "torn"}});
	device.Save();
	EXPECT_EQ(device.last.description, "Not saved to the cloud: bo.sav, bo_storage.sav, bo_storage_guests.sav, "
									   "bo_storage_saveid.sav, bo_storage_visitors.sav, bo_world_Cave.sav");
	device.Load();
	EXPECT_EQ(device.last.description, "Finished to load all data");
	// The old copies are back, and the three damaged files that were not in the backup are gone.
	EXPECT_EQ(device.Files(), before);

	// Without any intact character, the backup also keeps those that only it has.
	device.peer->Get<SaveFiles>().Remove("eve.sav");
	device.Write({{"bo.sav", "torn"}});
	device.Save();
	EXPECT_EQ(device.last.description, "Not saved to the cloud: bo.sav");
	Device other(device.services.cloud);
	other.Load();
	// The backup still has eve.sav, which the saving device had removed, and the intact bo.sav.
	EXPECT_EQ(other.Files(), before);
}

TEST(PlayCloudDataManager, RefusesTheBackupOfAnInterruptedUpload)
{
	Device device;
	device.Write(saves);
	device.Save();
	device.Write({{"bo.sav", SavedCharacter("newer")}, {"bo_storage.sav", SavedStorage("fuller chest")}});
	device.Save();
	// As if the upload had stopped before it.
	ASSERT_TRUE(device.services.cloud->Write("bo_storage.sav", SavedStorage("chest")));
	const auto before = device.Files();
	device.Load();
	EXPECT_TRUE(device.last.description.starts_with("The backup is incomplete"));
	EXPECT_EQ(device.Files(), before);
}

TEST(PlayCloudDataManager, ReportsTheBestLevelAndAge)
{
	Device device;
	device.manager.onCollectScores.Add(&device.manager,
									   [](std::vector<CharacterScore> &scores) {
										   // Level and age are evaluated over all characters. The
										   // age is cut, not rounded: 250.9 gives 250.
										   scores = {{3, 40.0f}, {7, 250.9f}};
									   });
	device.manager.ShowLeaderBoard();
	device.peer.Frames(10);
	EXPECT_EQ(device.services.Score("days"), 250);
	EXPECT_EQ(device.services.Score("levels"), 7);
}

}
