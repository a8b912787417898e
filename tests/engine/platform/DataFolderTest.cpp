/*
 * Exercises file storage on three levels: FileStore directly, the job queue of DataFolder, and the
 * preferences that end up in the same folder. Crashes are produced either by killing a forked
 * writer or by laying out by hand the files that an interrupted commit leaves behind. The tests
 * with a peer call Flush before they look at the disk, since it returns only after the queued jobs
 * have run, and they leave the peer's scope to check what shutdown still writes.
 */
#include "engine/platform/DataFolder.h"

#include <csignal>
#include <fstream>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/platform/Preferences.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

using Names = std::vector<std::string>;

TEST(FileStore, StoresFilesAndRejectsInvalidNames)
{
	const TestFolder folder;
	// The second round gives the store an empty path, and the same expectations must hold there.
	for (const std::filesystem::path &path : {folder / "saves", std::filesystem::path()})
	{
		SCOPED_TRACE(path.string());
		FileStore files(path);
		// The explicit length keeps the zero byte; a plain literal would end after "a".
		EXPECT_TRUE(files.Write("b.sav", std::string("a\0b", 3)));
		EXPECT_TRUE(files.WriteAtomically({{"a.sav", "long before"}, {"list.dat", ""}}));
		// The new text is shorter than the old one, so remains of "long before" would show in the
		// read below.
		EXPECT_TRUE(files.Write("a.sav", "short"));

		EXPECT_EQ(files.List(".sav"), (Names{"a.sav", "b.sav"}));
		EXPECT_EQ(files.Read("a.sav"), "short");
		EXPECT_EQ(files.Read("b.sav"), std::string("a\0b", 3));
		EXPECT_EQ(files.Read("c.sav"), std::nullopt);

		// A valid file comes first in each batch, so a bad name must also keep c.sav from being
		// written. The names .commit and *.new are those of the store's own journal and pending
		// files, and a line break would split a name in the journal, which holds one per line.
		for (const char *name : {"../x.sav", "/tmp/x.sav", "", ".", "..", ".commit", "a.sav.new", "a\nb"})
			EXPECT_FALSE(files.WriteAtomically({{"c.sav", "no"}, {name, "no"}})) << name;
		EXPECT_FALSE(files.Has("c.sav"));

		EXPECT_TRUE(files.Remove("a.sav"));
		// Removing a file that is already gone counts as success.
		EXPECT_TRUE(files.Remove("a.sav"));
		EXPECT_EQ(files.List(), (Names{"b.sav", "list.dat"}));
	}
	// A failed read must give no value, not an empty string.
	EXPECT_EQ(FileStore("/sys/class/net/lo").Read("speed"), std::nullopt) << "the kernel answers with an error";
}

TEST(FileStore, ChangesNothingWhenOneOfManyFilesFails)
{
	Names names;
	for (int i = 10; i < 50; ++i)
		names.push_back(std::to_string(i));
	const TestFolder folder;
	for (const std::filesystem::path &path : {folder / "saves", std::filesystem::path()})
	{
		SCOPED_TRACE(path.string());
		FileStore files(path);
		std::string bytes; // one buffer reused for every file
		// An empty "failing" matches no name, so every file succeeds. The returned view points
		// into the shared buffer and is valid only until the next call, so the store has to be
		// done with one file's bytes before it asks for the next.
		const auto write = [&](const char *text, const char *failing)
		{
			return files.WriteAtomically(names,
										 [&](std::size_t i) -> std::string_view
										 {
											 if (names[i] == failing)
												 throw std::runtime_error("can't be made");
											 return bytes = text + names[i];
										 });
		};
		ASSERT_TRUE(write("old", ""));
		EXPECT_FALSE(write("new", "40"));
		if (!path.empty())
		{
			// The directory occupies the name of the last file's pending copy, so the failure
			// comes when the other 39 may already have been prepared.
			std::filesystem::create_directory(path / "49.new");
			EXPECT_FALSE(write("new", "")) << "the last one can't be written";
			std::filesystem::remove(path / "49.new");
			// The 40 files and the lock make 41; a forgotten pending file would raise the count.
			EXPECT_EQ(std::distance(std::filesystem::directory_iterator(path), {}), 41) << "only the lock is left over";
		}
		for (const std::string &name : names)
			EXPECT_EQ(files.Read(name), "old" + name);
	}
}

TEST(FileStore, WritesOnlyTheFilesThatChange)
{
	for (std::size_t changes = 0; changes <= 3; ++changes)
	{
		SCOPED_TRACE(changes);
		const TestFolder folder;
		FileStore files(folder);
		std::vector<FileStore::File> written = {{"bag", "old"}, {"chest", "old"}, {"hut", "old"}};
		ASSERT_TRUE(files.WriteAtomically(written));
		// A second link shows whether a file was replaced: a renamed new file has a link count of
		// 1, while an untouched one still shares its data with the " before" name and has 2. With
		// one change, bag has 1 and chest and hut have 2.
		for (const auto &[name, bytes] : written)
			std::filesystem::create_hard_link(folder / name, folder / (name + " before"));
		for (std::size_t i = 0; i < changes; ++i)
			written[i].second = "new";
		EXPECT_TRUE(files.WriteAtomically(written));
		for (const auto &[name, bytes] : written)
		{
			EXPECT_EQ(files.Read(name), bytes);
			EXPECT_EQ(std::filesystem::hard_link_count(folder / name), bytes == "old" ? 2u : 1u) << name;
		}
	}
}

// The writer is killed repeatedly in the middle of a write.
TEST(FileStore, WritesAreAtomicAcrossCrashes)
{
	const TestFolder folder;
	// The long tail gives the kill more time to hit a write, and its absence reveals a truncated
	// file.
	const std::string end(20'000, 'x');
	ASSERT_TRUE(FileStore(folder).WriteAtomically({{"bag", end}, {"chest", end}}));
	for (int i = 0; i < 40; ++i)
	{
		const pid_t writer = fork();
		if (writer == 0)
		{
			FileStore files(folder);
			for (int n = 0;; ++n)
			{
				// Round and counter make each text unique, so files from two different writes
				// can't compare equal.
				const std::string text = std::to_string(i) + ":" + std::to_string(n) + end;
				if (!files.WriteAtomically({{"bag", text}, {"chest", text}}))
					_exit(1);
			}
		}
		// The delay varies from 2,000 to under 13,000 microseconds, for example 2,977 in round 1,
		// so the kills hit different stages of a write.
		usleep(static_cast<useconds_t>(2'000 + i * 977 % 11'000));
		kill(writer, SIGKILL);
		waitpid(writer, nullptr, 0);

		// A fresh store has to recover from whatever the killed writer left, and must not list
		// journals or pending files.
		const FileStore files(folder);
		EXPECT_EQ(files.Read("bag"), files.Read("chest"));
		for (const std::string &name : files.List())
			EXPECT_TRUE(name == "bag" || name == "chest") << name;
		EXPECT_TRUE(files.Read("bag").value_or("").ends_with(end));
	}
}

// Two processes share a folder and one crashes between its renames.
TEST(FileStore, ReplaysTheJournalOfACrashedProcess)
{
	const TestFolder folder;
	FileStore files(folder);
	ASSERT_TRUE(files.WriteAtomically({{"bag", "old"}, {"chest", "old"}}));
	// Lays out the state after the first of two renames: bag is in place, chest.new still waits,
	// and the journal names both. The replay must therefore accept that bag has no pending file
	// any more.
	const auto stopHalfway = [&]
	{
		for (const auto &[name, text] : {std::pair("bag", "new"), {"chest.new", "new"}, {".commit", "bag\nchest\n"}})
			std::ofstream(folder / name) << text;
	};
	stopHalfway();
	// Writing unrelated files has to finish the pending commit first, which is why chest turns
	// new.
	EXPECT_TRUE(files.WriteAtomically({{"other bag", "a"}, {"other chest", "a"}}));
	EXPECT_EQ(files.Read("chest"), "new");

	stopHalfway();
	// If the journal and chest.new survived the removal, the next store would rename the file back
	// into place.
	EXPECT_TRUE(files.Remove("chest"));
	EXPECT_FALSE(FileStore(folder).Has("chest")) << "the next start doesn't bring it back";
}

TEST(DataFolder, RunsJobsInOrderAndDrainsOnShutdown)
{
	const TestFolder folder;
	// Declared outside the peer's scope because the last job still appends to it while the peer is
	// being destroyed.
	std::string order;
	{
		TestPeer peer({}, {.dataFolder = folder.Path()});
		auto &data = peer->Get<DataFolder>();
		for (char c = 'a'; c <= 'e'; ++c)
			data.Enqueue(
				[&order, c]
				{
					usleep(1000);
					order += c;
				});
		// An exception in one job must not stop the queue: the job that adds 'f' still has to run.
		data.Enqueue([] { throw std::runtime_error("disk on fire"); });
		data.Flush();
		EXPECT_EQ(order, "abcde");
		data.Enqueue([&order] { order += 'f'; });
	}
	EXPECT_EQ(order, "abcdef");
}

TEST(Preferences, FlushChangesPeriodicallyAndOnShutdown)
{
	const TestFolder folder;
	// Gives an empty string when the file is missing, so "" below means that nothing was written.
	const auto written = [&]
	{
		std::ifstream file(folder / "preferences.json");
		return std::string(std::istreambuf_iterator(file), {});
	};
	{
		TestPeer peer({}, {.dataFolder = folder.Path()});
		auto &preferences = peer->Get<Preferences>();
		preferences.SetString("USER_LANG", "한국어");
		preferences.SetInt("SOUND", 1);
		preferences.Save();
		peer->Get<DataFolder>().Flush();
		const std::string first = written();
		EXPECT_NE(first, "");

		// With the file gone, any further write would make it reappear, even one with the same
		// content.
		std::filesystem::remove(folder / "preferences.json");
		for (int i = 0; i < 600; ++i) // ten seconds
		{
			preferences.SetInt("SOUND", 1);
			peer.Frame();
		}
		peer->Get<DataFolder>().Flush();
		EXPECT_EQ(written(), "") << "nothing had changed";

		preferences.SetFloat("ZOOM", 0.1f);
		peer.Run(1.0);
		peer->Get<DataFolder>().Flush();
		EXPECT_EQ(written(), "") << "too early";
		peer.Run(6.0);
		peer->Get<DataFolder>().Flush();
		EXPECT_NE(written(), "");
		// No frame or flush follows, so only the shutdown can save this value.
		preferences.SetFloat("PITCH", 2.0f);
	}
	TestPeer peer({}, {.dataFolder = folder.Path()});
	const auto &preferences = peer->Get<Preferences>();
	EXPECT_EQ(preferences.GetString("USER_LANG"), "한국어");
	EXPECT_EQ(preferences.GetInt("SOUND", 7), 1);
	// The exact comparison requires that a float survives the trip through the file unchanged.
	EXPECT_EQ(preferences.GetFloat("ZOOM"), 0.1f);
	EXPECT_EQ(preferences.GetFloat("PITCH"), 2.0f);
	EXPECT_EQ(preferences.GetInt("USER_LANG", 7), 7) << "of another kind";
	EXPECT_FALSE(preferences.Has("LEVEL"));
}

TEST(Preferences, UseDefaultsWhenTheFileIsCorrupt)
{
	const TestFolder folder;
	std::ofstream(folder / "preferences.json") << "{\"SOUND\": ";
	TestPeer peer({}, {.dataFolder = folder.Path()});
	EXPECT_EQ(peer->Get<Preferences>().GetInt("SOUND", 3), 3);
}

}
