// The game in a window. Without a display it opens the world to others and has no player of its own.
//   game [--scene NAME] [--size WIDTHxHEIGHT] [--scale N] [--screenshot FILE [--after SECONDS]]
// --scale gives the pixels of the display for one of the game. With --screenshot it ends once the picture is saved.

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

void OpenWorldWithoutPlayer(Application &app)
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

int main(int count, char **words)
{
	RegisterAllClasses();
	Application::Settings settings;
	settings.arguments.assign(words, words + count);
	settings.dataFolder = DataFolder::Default();
	settings.hasGraphics = true;
	const auto option = [&](std::string_view name, std::string other)
	{
		for (int i = 1; i + 1 < count; ++i)
			if (words[i] == name)
				other = words[i + 1];
		return other;
	};

	Application app(settings);
	QuitOnSignals(app);
	Client::Settings look;
	const auto size = Split(option("--size", "1280x720"), 'x');
	double after = 1.0;
	const bool asksForHelp = std::find(words + 1, words + count, std::string_view("--help")) != words + count;
	if (asksForHelp || size.size() != 2 || !ParseNumber(size[0], look.width) || !ParseNumber(size[1], look.height) ||
		!ParseNumber(option("--scale", "0"), look.scale) || !ParseNumber(option("--after", "1"), after))
	{
		std::fprintf(stderr,
					 "game [--scene NAME] [--size 1280x720] [--scale 1] [--screenshot FILE [--after SECONDS]]\n");
		return asksForHelp ? 0 : 2;
	}
	const std::string picture = option("--screenshot", "");
	Client client(app, look);
	app.settings.hasGraphics = client.HasWindow();
	if (!app.scenes.LoadNow(option("--scene", "Start")))
		return 1;
	if (!client.HasWindow())
		OpenWorldWithoutPlayer(app);
	if (!picture.empty())
		app.AddWork(FramePart::End,
					[&]
					{
						if (app.clock.UnscaledTime() < after)
							return;
						const Client::Cost cost = client.Drawing();
						LogInfo("[Game] {:.1f} ms a frame, {} triangles, {} draw calls", cost.milliseconds,
								cost.triangles, cost.drawCalls);
						client.SavePicture(picture);
						app.Quit();
					});
	app.Run();
}
