// The real programs, played with mouse and keys. They run on a copy of the game's content, in which the way is short
// and nothing is left to luck.

#include <algorithm>
#include <array>
#include <csignal>
#include <fstream>
#include <iostream>
#include <sstream>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <nlohmann/json.hpp>
#include <unistd.h>

#include "tests/apps/GameDriver.h"
#include "tests/support/TestFolder.h"

namespace Talvaro
{

namespace
{

namespace fs = std::filesystem;
using Document = nlohmann::ordered_json;
using testing::Contains;
using testing::HasSubstr;

fs::path ProgramPath(const std::string &name)
{
	return fs::read_symlink("/proc/self/exe").replace_filename(name);
}

std::string ReadFile(const fs::path &file)
{
	std::ostringstream text;
	text << std::ifstream(file).rdbuf();
	return text.str();
}

// Free UDP ports, below the range from which the system hands them to other tests. A TCP socket on the first number
// reserves them against another run of this test.
class PortBlock
{
public:
	static constexpr int Size = 16;

	PortBlock()
	{
		for (; (lock = Bind(SOCK_STREAM, first)) < 0 || !AreFree(); first += Size)
		{
			close(lock);
			if (first > 32000)
				throw std::runtime_error("There are no free ports");
		}
	}
	~PortBlock() { close(lock); }

	int operator[](int index) const { return first + index; }

private:
	static int Bind(int type, int port)
	{
		const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port)};
		const int handle = socket(AF_INET, type | SOCK_CLOEXEC, 0);
		if (bind(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0)
			return handle;
		close(handle);
		return -1;
	}
	bool AreFree() const
	{
		for (int port = first; port < first + Size; ++port)
			if (close(Bind(SOCK_DGRAM, port)) != 0)
				return false;
		return true;
	}

	int first = 21000;
	int lock = -1;
};

class Play : public testing::Test
{
protected:
	Play()
	{
		for (const char *name : {"content", "config"})
			fs::copy(name, folder / name, fs::copy_options::recursive);
	}

	void TearDown() override
	{
		for (const char *log : {"game.log", "cluster.log"})
		{
			std::ifstream file(folder / log);
			for (std::string line; std::getline(file, line);)
				EXPECT_THAT(line, testing::Not(testing::ContainsRegex("^[0-9:.]+ E |Sanitizer|runtime error"))) << log;
		}
		if (!HasFailure())
			return;
		const fs::path screenshot =
			ProgramPath(fmt::format("Play.{}.ppm", testing::UnitTest::GetInstance()->current_test_info()->name()));
		display.SaveScreenshot(screenshot);
		for (const char *log : {"game.log", "cluster.log"})
			std::cout << "--- " << log << "\n" << ReadFile(folder / log);
		std::cout << "--- Screenshot: " << screenshot.string() << std::endl;
		if (game)
			std::cout << "--- On the screen: " << Document(game->Texts("Canvas")) << std::endl;
	}

	Document Read(const std::string &file) const { return Document::parse(ReadFile(folder / file)); }
	// JSON merge patch: null removes a member.
	void Patch(const std::string &file, const Document &changes) const
	{
		Document document = fs::exists(folder / file) ? Read(file) : Document();
		document.merge_patch(changes);
		std::ofstream(folder / file) << document;
	}
	void StartNewCharactersAt(const std::string &place) const
	{
		const Document places = Read("content/scenes/Map01.json").at("children").at("Places").at("children");
		Patch("content/maps/Bellbrook.json", {{"startPosition", places.at(place).at("position")}});
	}

	void StartGame() { game.emplace(display, ProgramPath("game"), folder); }
	void CreateCharacter()
	{
		game->Click("CharacterListWindow/NewCharacter");
		game->Fill("CreateWindow/NameInput", "Ada");
		game->Click("CreateWindow/Create");
	}
	void EnterWorld()
	{
		game->WaitFor("CharacterListWindow/CharacterListContent", "Ada");
		game->Click("CharacterListWindow/Start");
		game->WaitFor("Own/Name", "Ada");
	}
	void OpenBag()
	{
		game->Open("BagWindow", "i");
		if (game->Find("BagWindow/HeadSlot").empty()) // a narrow window starts without the equipment
			game->Click("BagWindow/ShowWorn");
		game->WaitFor("BagWindow/HeadSlot");
	}
	void QuitGame()
	{
		game->Open("Menu/Resume", "Escape");
		game->Click("Menu/Quit");
		EXPECT_EQ(game->WaitForExit(), 0);
		game.reset();
	}

	const TestFolder folder;
	VirtualDisplay display{folder};
	std::optional<GameDriver> game;
};

}

// They would take the missing assets for removed ones, and their next save would lose what players have of them.
TEST(Programs, EndWhenContentCantBeRead)
{
	const TestFolder folder;
	std::ofstream(folder / "Shield.json") << "{}";
	std::ofstream(folder / "Sword.json") << "{\"class\": \"WeaponItem\"\n\"maxHp\": 1}";
	for (const std::vector<std::string> &command : {std::vector<std::string>{"check"},
													{"navmesh"},
													{"game"},
													{"server", "-startMapServer", "-mapId", "Bellbrook"}})
	{
		SCOPED_TRACE(command[0]);
		std::vector<std::string> arguments = {"TALVARO_CONTENT=.", "TALVARO_DATA=data", ProgramPath(command[0])};
		arguments.insert(arguments.end(), command.begin() + 1, command.end());
		EXPECT_EQ(ChildProcess(arguments, folder, folder / command[0]).Wait(), 1);
		EXPECT_THAT(ReadFile(folder / command[0]), HasSubstr("[Content] Sword.json:2: "));
	}
}

TEST_F(Play, Alone)
{
	// Boars that stand still, lose for certain, and always drop two helmets of a kind that no new character has.
	StartNewCharactersAt("Pasture");
	Patch("content/items/armor/Trophy.json", Read("content/items/armor/Helmet.json"));
	Patch("content/items/armor/Trophy.json", {{"title", "Trophy"}, {"requirement", nullptr}});
	Patch("content/monsters/Boar.json", Document::parse(R"({
		"characteristic": "Normal", "stats": {"baseStats": {"hp": 20}},
		"damageAmount": {"amount": {"baseAmount": {"min": 1, "max": 1}}},
		"itemDropTable": null, "maxDropItems": 2,
		"randomItems": [{"item": "Trophy", "amount": 1, "dropRate": 1}, {"item": "Trophy", "amount": 1, "dropRate": 1}]
	})"));
	Patch("content/entities/monsters/BoarEntity.json", Document::parse(R"({
		"MonsterCharacterEntity": {"destroyDelay": 900}, "MonsterActivityComponent": {"randomWanderDistance": 0}
	})"));

	StartGame();
	game->Click("Sidebar/Alone");
	CreateCharacter();
	EnterWorld();

	// A click selects a boar, and Q fights it to the end. A click that misses only starts a walk.
	WaitUntil("a boar to be selected",
			  [&]
			  {
				  const std::vector<ScreenElement> boars = game->Find("BoarEntity");
				  if (const auto boar = std::ranges::find_if(boars, &ScreenElement::isClickable); boar != boars.end())
				  {
					  game->StopWalking();
					  display.Click(boar->x, boar->y);
					  return game->Appears("TargetCharacter");
				  }
				  if (!boars.empty())
					  game->WalkTowards(boars.front());
				  return false;
			  });
	display.Press("q");
	WaitUntil("the boar to die", [&] { return std::ranges::any_of(game->Find("BoarEntity"), &ScreenElement::isDead); });

	// G walks up to the corpse, then opens its loot. That window closes again if the character has not come to a halt.
	OpenBag();
	WaitUntil("the loot to be in the bag",
			  [&]
			  {
				  if (const auto button = game->Find("LootWindow/TakeAll"); button.empty())
					  display.Press("g");
				  else if (button.front().isClickable)
					  display.Click(button.front().x, button.front().y);
				  return game->WaitFor("BagWindow/Slots").Shows("Trophy");
			  });
	game->Click("BagWindow/Slots/UICharacterItem", "Trophy");
	game->Click("BagDetails/Equip");
	game->WaitFor("BagWindow/HeadSlot", "Trophy");
	const auto belongings = [&] {
		return std::array{game->Texts("BagWindow/Slots"), game->Texts("BagWindow/Armour"),
						  game->Texts("BagWindow/Gold")};
	};
	const auto before = belongings();
	EXPECT_THAT(before[0], Contains(HasSubstr("Trophy")));
	const float distanceToElder = game->WaitFor("Elder").Distance();
	QuitGame();

	StartGame();
	game->Click("Sidebar/Alone");
	EnterWorld();
	OpenBag();
	game->WaitFor("BagWindow/HeadSlot", "Trophy");
	EXPECT_EQ(belongings(), before);
	EXPECT_NEAR(game->WaitFor("Elder").Distance(), distanceToElder, 2.0f); // a new boar may push it aside

	// A release and a click that fall into one frame hide the map and show it again.
	game->Click("OpenMap");
	game->WaitFor("BigMap");
	const ScreenElement button = game->WaitFor("OpenMap");
	display.SetButton(true);
	game->WaitFor("OpenMap");
	display.SetButton(false);
	display.Click(button.x, button.y);
	game->WaitFor("BigMap");
	QuitGame();
}

TEST_F(Play, Online)
{
	const PortBlock ports;
	StartNewCharactersAt("MeadowArrival");
	Patch("content/settings/LocalServer.json", {{"networkPort", ports[0]}});
	fs::remove(folder / "config/serverConfig.json"); // an operator may have pointed these at a real world
	fs::remove(folder / "config/sqliteConfig.json");
	Patch("config/serverConfig.json", {{"centralPort", ports[0]},
									   {"mapSpawnPort", ports[1]},
									   {"chatPort", ports[2]},
									   {"spawnStartPort", ports[3]},
									   {"spawnMaps", {"Bellbrook", "LarkMeadows"}}});

	// As ./run cluster starts it. The map servers inherit its standard error.
	ChildProcess cluster({"TALVARO_CONTENT=content", "TALVARO_DATA=server", ProgramPath("server"),
						  "-startCentralServer", "-startMapSpawnServer", "-startChatServer", "-tableScript",
						  "config/mySqlTables.sql"},
						 folder, folder / "cluster.log");
	StartGame();
	game->Click("Sidebar/Online");
	const auto waitForLog = [&](const std::string &log, const std::string &text)
	{
		WaitUntil(text + " in " + log,
				  [&]
				  {
					  if (cluster.HasEnded())
						  throw std::runtime_error("The cluster has ended");
					  return ReadFile(folder / log).find(text) != std::string::npos;
				  });
	};
	waitForLog("cluster.log", "Register map server: Bellbrook");
	waitForLog("cluster.log", "Register map server: LarkMeadows");

	game->Click("ServerWindow/Connect");
	game->Click("LoginWindow/NewAccount");
	game->Fill("RegisterWindow/Username", "ada");
	game->Fill("RegisterWindow/Password", "lovelace1");
	game->Fill("RegisterWindow/Confirmation", "lovelace1");
	game->Click("RegisterWindow/Register");
	game->WaitFor("LoginWindow/Registered");
	game->Fill("LoginWindow/Password", "lovelace1");
	game->Click("LoginWindow/LogIn");
	CreateCharacter();
	EnterWorld();
	EXPECT_EQ(game->Scene(), "Map01");

	WaitUntil("the portal to lead away",
			  [&]
			  {
				  const std::vector<ScreenElement> portals = game->Find("WarpPortalEntity");
				  if (game->Scene() == "Map01" && !portals.empty())
					  game->WalkTowards(portals.front());
				  return game->Scene() != "Map01";
			  });
	game->StopWalking();
	game->WaitFor("Own/Name", "Ada");
	EXPECT_EQ(game->Scene(), "Map02");
	QuitGame();

	cluster.Signal(SIGINT);
	EXPECT_EQ(cluster.Wait(), 0); // not if a character could not be saved
	EXPECT_TRUE(cluster.IsGroupEmpty());
}

// A player waits for the window: the game must not host a world instead, as it does without any display.
TEST_F(Play, WithoutWindow)
{
	const struct
	{
		const char *reason;
		std::vector<std::string> environment;
	} cases[] = {
		{"OpenGL 3.3 is missing",
		 {"DISPLAY=" + display.Name(), "LIBGL_ALWAYS_SOFTWARE=1", "MESA_GL_VERSION_OVERRIDE=3.2"}},
		{"Xwayland is missing", {"DISPLAY=", "WAYLAND_DISPLAY=wayland-0"}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.reason);
		std::vector<std::string> command = c.environment;
		command.insert(command.end(), {"ASAN_OPTIONS=detect_leaks=0", "TALVARO_CONTENT=content", "TALVARO_DATA=player",
									   ProgramPath("game")});
		EXPECT_EQ(ChildProcess(command, folder, folder / "game.log").Wait(), 1);
		EXPECT_THAT(ReadFile(folder / "game.log"), HasSubstr(c.reason));
	}
}

}
