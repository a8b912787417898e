// The game client. Without a display it runs as a headless server with no local player.
//   game [--scene NAME] [--size WIDTHxHEIGHT] [--scale N] [--screenshot FILE [--after SECONDS]]
// --scale sets the number of display pixels per game pixel. With --screenshot the game exits after saving the image.

#include <algorithm>
#include <cstdio>
#include <string>

#include "apps/all_classes/AllClasses.h"
#include "core/game/GameInstance.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Termination.h"
#include "session/lan/WalkSession.h"

using namespace Talvaro;

namespace
{

void StartHeadlessServer(Application &app)
{
	GameInstance *instance = GameInstance::Singleton();
	if (!instance)
		return;
	instance->SetOnGameDataLoadedCallback(
		[&app]
		{
			WalkSession &session = WalkSession::Of(app);
			if (session.OpenWorld(false))
				LogInfo("[Game] There is no display: \"{}\" is open for others to join, on port {}", session.worldName,
						session.Port());
			else
			{
				LogError("[Game] Port {} is in use: nobody can join", session.networkPort);
				app.Quit();
			}
		});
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
		std::fprintf(stderr,
					 "game [--scene NAME] [--size 1280x720] [--scale 1] [--screenshot FILE [--after SECONDS]]\n");
		return wantsHelp ? 0 : 2;
	}
	const std::string screenshotPath = option("--screenshot", "");
	Client client(app, clientSettings);
	app.settings.hasGraphics = client.HasWindow();
	if (!app.scenes.LoadNow(option("--scene", "Start")))
		return 1;
	if (!client.HasWindow())
		StartHeadlessServer(app);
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
}
