// A dedicated server of the cluster, without a window. docs/operators.md lists its switches.
// Exits with 1 if it cannot start or go on, and with 2 if it has no role.

#include <cstdio>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/scene/Application.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Termination.h"
#include "server/mmo/instance/MMOServerInstance.h"

using namespace Talvaro;

int main(int argc, char **argv)
{
	RegisterAllClasses();
	Application app({.name = "Server", .dataFolder = DataFolder::Default(), .arguments = {argv, argv + argc}});
	QuitOnSignals(app);
	if (!app.scenes.LoadNow("Server"))
		return 1;
	const MMO::MMOServerInstance &instance = *MMO::MMOServerInstance::Singleton();
	if (!instance.HasRole())
	{
		std::fputs("server: name a role: -startCentralServer, -startMapSpawnServer, -startChatServer or "
				   "-startMapServer -mapId ID; see docs/operators.md\n",
				   stderr);
		return 2;
	}
	app.Run();
	return instance.ExitStatus();
}
