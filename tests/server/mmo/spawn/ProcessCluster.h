#pragma once

#include <chrono>
#include <csignal>
#include <fstream>
#include <map>
#include <sstream>
#include <thread>

#include <fmt/format.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "apps/all_classes/AllClasses.h"
#include "character/records/PlayerCharacterData.h"
#include "character/social/ChatMessage.h"
#include "core/game/GameInstance.h"
#include "engine/platform/Processes.h"
#include "server/mmo/client/MMOClientInstance.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/manager/PlayerRegistry.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

// Holds a port that the system has picked, for UDP and TCP.
class TakenPort
{
public:
	TakenPort()
	{
		while (!TryBind())
			Release();
	}
	~TakenPort() { Release(); }
	TakenPort(const TakenPort &) = delete;

	int Number() const { return ntohs(address.sin_port); }

private:
	bool TryBind()
	{
		address = {.sin_family = AF_INET};
		auto *name = reinterpret_cast<sockaddr *>(&address);
		socklen_t size = sizeof address;
		udp = socket(AF_INET, SOCK_DGRAM, 0);
		tcp = socket(AF_INET, SOCK_STREAM, 0);
		return bind(tcp, name, size) == 0 && getsockname(tcp, name, &size) == 0 && bind(udp, name, size) == 0;
	}
	void Release() const
	{
		close(udp);
		close(tcp);
	}

	sockaddr_in address{};
	int udp = -1, tcp = -1;
};

// A player's game that logs in by itself, again and again until it is in the world. It registers first if it must.
class LoginBot : public TestPeer
{
public:
	static constexpr const char *password = "secret";

	LoginBot(Application::Settings settings, std::string username, int centralPort, bool useWebSocket)
		: TestPeer(std::move(settings)), name(std::move(username)), port(centralPort)
	{
		App().scenes.LoadNow("BotStart");
		GameInstance::Singleton()->defaultControllerPrefab = nullptr;
		Frames(5, 0.5);
		client = MMOClientInstance::Singleton();
		Map().useWebSocket = client->centralNetworkManager->useWebSocket = useWebSocket;
		Map().onClientReceiveChat.Add(client, [this](const ChatMessage &line) { heard.push_back(line.message); });
	}

	const std::string name;
	std::vector<std::string> heard;

	MapNetworkManager &Map() const { return *client->mapNetworkManager; }
	BasePlayerCharacterEntity *Player() const { return Map().PlayerCharacters().owningCharacter; }
	void Leave()
	{
		const PeerScope scope(App());
		client->StopMapClient();
	}

	void Update(double seconds)
	{
		const PeerScope scope(App());
		Frame(seconds);
		if (Map().IsClient() || isWaiting || App().clock.UnscaledTime() < retryTime)
			return;
		if (client->IsConnectedToCentralServer())
			Advance();
		else if (!client->centralNetworkManager->IsClient())
		{
			step = Step::LogIn;
			retryTime = App().clock.UnscaledTime() + 0.2;
			client->StartCentralClient("127.0.0.1", port);
		}
	}

private:
	enum class Step
	{
		LogIn,
		Register,
		List,
		Create,
		Select,
	};

	void Advance()
	{
		isWaiting = true;
		if (step == Step::LogIn)
			client->RequestUserLogin(name, password,
									 [this](AckResponseCode code, const ResponseUserLoginMessage &response)
									 {
										 using enum ResponseUserLoginMessage::Error;
										 if (response.error == InvalidUsernameOrPassword)
											 Continue(AckResponseCode::Success, Step::Register);
										 else
											 Continue(code, Step::List);
									 });
		else if (step == Step::Register)
			client->RequestUserRegister(name, password, [this](auto code, auto &) { Continue(code, Step::LogIn); });
		else if (step == Step::List)
			client->RequestCharacters(
				[this](AckResponseCode code, const ResponseCharactersMessage &response)
				{
					characterId = response.characters.empty() ? "" : response.characters.front()->id;
					Continue(code, characterId.empty() ? Step::Create : Step::Select);
				});
		else if (step == Step::Create)
		{
			PlayerCharacterData character = QuickStart::MakeCharacter(*QuickStart::DefaultPlayer(),
																	  *GameInstance::MapInfos().begin()->second, name);
			character.factionId = GameInstance::Factions().begin()->first;
			client->RequestCreateCharacter(character, [this](auto code, auto &) { Continue(code, Step::List); });
		}
		else
			client->RequestSelectCharacter(characterId,
										   [this](AckResponseCode code, const ResponseSelectCharacterMessage &response)
										   {
											   Continue(code, Step::Select);
											   if (code == AckResponseCode::Success)
												   client->StartMapClient(response.sceneName, response.networkAddress,
																		  response.networkPort);
										   });
	}
	// A step that failed is tried again a little later.
	void Continue(AckResponseCode code, Step next)
	{
		isWaiting = false;
		if (code == AckResponseCode::Success)
			step = next;
		else
			retryTime = App().clock.UnscaledTime() + 0.5;
	}

	Ref<MMOClientInstance> client;
	const int port;
	std::string characterId;
	Step step = Step::LogIn;
	bool isWaiting = false;
	double retryTime = 0.0;
};

// Real server processes in a working folder of their own, on free ports, and their players as peers of this process.
class ProcessCluster
{
public:
	// `settings`: more members of the configuration file, each followed by a comma.
	explicit ProcessCluster(const std::string &settings = {}, bool webSocket = false) : useWebSocket(webSocket)
	{
		RegisterAllClasses();
		UseContent({}, "");
		const TakenPort central, spawn, chat;
		centralPort = central.Number();
		Write("config/serverConfig.json",
			  fmt::format(R"({{{} "centralPort": {}, "mapSpawnPort": {}, "chatPort": {}, "spawnStartPort": {},
				"useWebSocket": {}}})",
						  settings, centralPort, spawn.Number(), chat.Number(), firstMapPort.Number(), useWebSocket));
	}
	~ProcessCluster()
	{
		bots.clear();
		for (const auto &[id, commandLine] : Running())
			kill(id, SIGKILL);
	}

	const TestFolder folder;
	const TakenPort firstMapPort; // the map-spawn server has to pass over it
	std::vector<std::unique_ptr<LoginBot>> bots;
	std::map<int, int> exitStatus; // by the id that Start returned
	std::function<void()> everyFrame;

	void Write(const std::string &name, const std::string &text) const
	{
		std::filesystem::create_directories((folder / name).parent_path());
		std::ofstream(folder / name) << text;
	}
	// Adds content for servers and bots. `gameOverrides`: R"("GameInstance.localChatDistance": 5)"
	void UseContent(TestPeer::Files files, const std::string &gameOverrides)
	{
		const std::string game = R"({"from": "GameInstance", "GameInstance.homeScene": "BotHome")" +
								 (gameOverrides.empty() ? "" : ", " + gameOverrides) + "}";
		files.emplace_back("scenes/BotHome.json", "{}");
		files.emplace_back("scenes/BotStart.json", R"({"children": {"Game": )" + game + R"(, "Client": "MmoClient"}})");
		content = TestPeer::GameContent(files);
		if (gameOverrides.empty())
			return;
		std::filesystem::copy(contentFolder, folder / "content", std::filesystem::copy_options::recursive);
		contentFolder = folder / "content";
		std::string scene = ReadText(folder / "content/scenes/Server.json");
		const std::string_view plainGame = R"("GameInstance")";
		files.emplace_back("scenes/Server.json", scene.replace(scene.find(plainGame), plainGame.size(), game));
		for (const auto &[name, text] : files)
			Write("content/" + name, text);
	}
	const Application::Settings &Content() const { return content; }
	int CentralPort() const { return centralPort; }

	// Starts the program `server` and returns its process id.
	int Start(const std::vector<std::string> &switches)
	{
		std::vector<std::string> arguments = {
			"env", "--chdir=" + folder.Path().string(), "TALVARO_DATA=logs",
			"TALVARO_CONTENT=" + contentFolder.string(),
			std::filesystem::read_symlink("/proc/self/exe").replace_filename("server")};
		arguments.insert(arguments.end(), switches.begin(), switches.end());
		const auto id = std::make_shared<int>();
		return *id =
				   *supervisor->Get<Processes>().Start(arguments, [this, id](int status) { exitStatus[*id] = status; });
	}
	// The command lines of all servers that work in the folder, by process id, whoever started them.
	std::map<int, std::string> Running() const
	{
		std::map<int, std::string> found;
		std::error_code error;
		for (const auto &entry : std::filesystem::directory_iterator("/proc"))
			if (std::filesystem::read_symlink(entry.path() / "cwd", error) == folder.Path())
				found[std::stoi(entry.path().filename())] = ReadText(entry.path() / "cmdline");
		return found;
	}
	// The first one with this text in its command line, or 0.
	int Find(const std::string &text) const
	{
		for (const auto &[id, commandLine] : Running())
			if (commandLine.find(text) != std::string::npos)
				return id;
		return 0;
	}
	// Of all log files.
	std::vector<std::string> LogLines(const std::string &containing) const
	{
		std::vector<std::string> lines;
		std::error_code error;
		for (const auto &entry : std::filesystem::directory_iterator(folder / "logs", error))
		{
			std::ifstream file(entry.path());
			for (std::string line; std::getline(file, line);)
				if (line.find(containing) != std::string::npos)
					lines.push_back(line);
		}
		return lines;
	}

	std::unique_ptr<LoginBot> MakeBot(const std::string &name) const
	{
		return std::make_unique<LoginBot>(content, name, centralPort, useWebSocket);
	}
	LoginBot &AddBot(const std::string &name) { return *bots.emplace_back(MakeBot(name)); }

	// Real seconds since the fixture was made.
	double Time() const { return std::chrono::duration<double>(std::chrono::steady_clock::now() - startTime).count(); }
	// Runs the bots in real time until the condition holds. Returns false on timeout.
	bool WaitUntil(const std::function<bool()> &condition, double seconds = 120.0)
	{
		for (const double end = Time() + seconds; !condition();)
		{
			if (Time() > end)
				return false;
			std::this_thread::sleep_for(std::chrono::milliseconds(30));
			const double now = Time(), delta = now - std::exchange(frameTime, now);
			supervisor.Frame(delta);
			for (const auto &bot : bots)
				bot->Update(delta);
			if (everyFrame)
				everyFrame();
		}
		return true;
	}
	// Sends a signal to a process of Start and returns its exit status, or -1 if it does not end. Signal 0 only waits.
	int End(int id, int signal)
	{
		if (!exitStatus.contains(id))
			kill(id, signal);
		return WaitUntil([&] { return exitStatus.contains(id); }) ? exitStatus[id] : -1;
	}

private:
	// Empty for a file of /proc whose process has just ended.
	static std::string ReadText(const std::filesystem::path &path)
	{
		std::ostringstream text;
		text << std::ifstream(path).rdbuf();
		return text.str();
	}

	const std::chrono::steady_clock::time_point startTime = std::chrono::steady_clock::now();
	const bool useWebSocket;
	int centralPort = 0;
	std::filesystem::path contentFolder = ContentFiles::DefaultFolder();
	Application::Settings content;
	TestPeer supervisor;
	double frameTime = 0.0;
};

}
