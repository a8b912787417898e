// The game client. Without a display it runs as a headless server with no local player.
//   game [--scene NAME [--player TEMPLATE]] [--size WIDTHxHEIGHT] [--scale N] [--screenshot FILE [--after SECONDS]]
// --scale sets the number of display pixels per game pixel. With --screenshot the game exits after saving the image.

#include <algorithm>
#include <cstdio>
#include <string>

#include "apps/all_classes/AllClasses.h"
#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Termination.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "world/player/BasePlayerCharacterEntity.h"

using namespace Talvaro;

namespace
{

// Runs once the game data is loaded. Without a scene name, a player gets the home menu and a headless server the first
// map. Returns false on failure.
bool Launch(Application &app, const std::string &scene, const std::string &playerTemplate)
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
	return true;
}

}

int main(int argc, char **argv)
{
	RegisterAllClasses();
	Application::Settings settings;
	settings.arguments.assign(argv, argv + argc);
	settings.dataFolder = DataFolder::Default();
	settings.hasGraphics = true;
	const auto option = [&](std::string_view name, std::string value)
	{
		for (int i = 1; i + 1 < argc; ++i)
			if (argv[i] == name)
				value = argv[i + 1];
		return value;
	};

	Application app(settings);
	QuitOnSignals(app);
	Client::Settings clientSettings;
	const auto size = Split(option("--size", "1280x720"), 'x');
	double screenshotDelay = 1.0;
	const bool wantsHelp = std::find(argv + 1, argv + argc, std::string_view("--help")) != argv + argc;
	if (wantsHelp || size.size() != 2 || !ParseNumber(size[0], clientSettings.width) ||
		!ParseNumber(size[1], clientSettings.height) || !ParseNumber(option("--scale", "0"), clientSettings.scale) ||
		!ParseNumber(option("--after", "1"), screenshotDelay))
	{
		std::fprintf(stderr, "game [--scene NAME [--player TEMPLATE]] [--size 1280x720] [--scale 1] [--screenshot FILE "
							 "[--after SECONDS]]\n");
		return wantsHelp ? 0 : 2;
	}
	const std::string screenshotPath = option("--screenshot", "");
	Client client(app, clientSettings);
	app.settings.hasGraphics = client.HasWindow();
	if (!app.scenes.LoadNow("Start"))
		return 1;
	int status = 0;
	GameInstance::Singleton()->SetOnGameDataLoadedCallback(
		[&]
		{
			const std::string scene = option("--scene", "Start");
			if (Launch(app, scene == "Start" ? "" : scene, option("--player", "")))
				return;
			status = 1;
			app.Quit();
		});
	if (!screenshotPath.empty())
		app.AddFrameCallback(FramePhase::End,
							 [&]
							 {
								 if (app.clock.UnscaledTime() < screenshotDelay)
									 return;
								 const Client::FrameStats cost = client.Stats();
								 LogInfo("[Game] {:.1f} ms a frame, {} triangles, {} draw calls", cost.milliseconds,
										 cost.triangles, cost.drawCalls);
								 client.SaveScreenshot(screenshotPath);
								 app.Quit();
							 });
	app.Run();
	return status;
}
