// The game client. Without a display it runs as a headless server with no local player. --help lists the options.
// Exits with 1 if something failed, and with 2 for a wrong command line.

#include <cstdio>
#include <optional>
#include <string>

#include "apps/all_classes/AllClasses.h"
#include "apps/game/GameOptions.h"
#include "apps/game/Inspector.h"
#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Termination.h"
#include "server/database/sql/ConfigReader.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/instance/RunServer.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "world/player/BasePlayerCharacterEntity.h"

using namespace Talvaro;

namespace
{

// Runs once the game data is loaded. Without a scene name, a player gets the home menu and a headless server the first
// map. Returns false on failure. A later one sets `status`.
bool Launch(Application &app, const std::string &scene, const std::string &playerTemplate, int &status)
{
	BaseMapInfo *map = QuickStart::FindMap(scene);
	if (scene.empty() && !app.settings.hasGraphics && !GameInstance::MapInfos().IsEmpty())
		map = GameInstance::MapInfos().begin()->second;
	if (!map && scene.empty())
	{
		GameInstance::Singleton()->OnGameDataLoaded();
		return true;
	}
	if (!map)
		return app.scenes.LoadNow(scene);
	if (app.settings.hasGraphics)
	{
		if (playerTemplate.empty())
			return QuickStart::Play(*map);
		const auto *player = app.content.Template<BasePlayerCharacterEntity>(playerTemplate);
		if (!player)
			LogError("[Game] There is no player template \"{}\"", playerTemplate);
		return player && QuickStart::Play(*map, player);
	}

	LanRpgNetworkManager &session = *LanRpgNetworkManager::Singleton();
	if (!session.StartDedicatedServer(*map))
	{
		LogError("[Game] Port {} is in use: nobody can join", session.networkPort);
		return false;
	}
	LogInfo("[Game] There is no display: {} is open for others to join, on port {}", map->Title(), session.Port());
	app.AddFrameCallback(FramePhase::End,
						 [&]
						 {
							 if (session.IsServer())
								 return;
							 status = 1; // its saves are damaged
							 app.Quit();
						 });
	return true;
}

// Like the program `server`, but with a window that shows the log.
int RunAsClusterServer(Application::Settings settings)
{
	RegisterAllClasses();
	settings.hasGraphics = !MMO::ConfigReader::IsArgsProvided(settings.arguments, "-nographics");
	Application app(settings);
	std::optional<Client> client;
	if (settings.hasGraphics)
		app.settings.hasGraphics = client.emplace(app, Client::Settings{}).HasWindow();
	return MMO::RunServer(app);
}
}

int main(int argc, char **argv)
{
	Application::Settings settings;
	settings.arguments.assign(argv, argv + argc);
	if (MMO::MMOServerInstance::HasRoleSwitch(settings.arguments))
		return RunAsClusterServer(settings);
	const Result<GameOptions> options = GameOptions::Parse(std::span(settings.arguments).subspan(1));
	if (!options)
	{
		std::fprintf(stderr, "game: %s\n", options.Reason().c_str());
		return 2;
	}
	if (options->wantsHelp)
	{
		std::fputs(GameOptions::Usage().c_str(), stdout);
		return 0;
	}
	settings.dataFolder = DataFolder::Default();
	settings.hasGraphics = true;
	settings.isMobile = options->isMobile;

	RegisterAllClasses();
	int status = 0;
	Application app(settings);
	if (!app.content.Problems().empty()) // the next save would drop what players have of a missing asset
		return 1;
	QuitOnSignals(app);
	Client client(app, options->window);
	app.settings.hasGraphics = client.HasWindow();
	if (client.HasDisplay() && !client.HasWindow())
		return 1; // a player waits for the window: nobody wants a world hosted unseen
	if (!options->screenshotPath.empty() && !client.HasWindow())
	{
		LogError("[Game] There is no display: no screenshot can be taken");
		return 1;
	}
	std::optional<Inspector> inspector;
	if (options->isInspected)
		inspector.emplace(app);
	if (!app.scenes.LoadNow("Start"))
		return 1;
	GameInstance::Singleton()->SetOnGameDataLoadedCallback(
		[&]
		{
			if (Launch(app, options->scene == "Start" ? "" : options->scene, options->playerTemplate, status))
				return;
			status = 1;
			app.Quit();
		});
	if (!options->screenshotPath.empty())
		app.AddFrameCallback(FramePhase::End,
							 [&]
							 {
								 if (app.clock.UnscaledTime() < options->screenshotDelay)
									 return;
								 const Client::FrameStats cost = client.Stats();
								 LogInfo("[Game] {:.1f} ms a frame, {} triangles, {} draw calls", cost.milliseconds,
										 cost.triangles, cost.drawCalls);
								 if (!client.SaveScreenshot(options->screenshotPath))
									 status = 1;
								 app.Quit();
							 });
	app.Run();
	return status;
}
