#include "server/mmo/instance/RunServer.h"

#include <unistd.h>

#include <sys/resource.h>

#include "engine/core/scene/Application.h"
#include "engine/core/text/LogPrefix.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Processes.h"
#include "engine/platform/Termination.h"
#include "server/database/sql/ConfigReader.h"
#include "server/mmo/instance/LogGUI.h"
#include "server/mmo/instance/MMOServerInstance.h"

namespace Talvaro::MMO
{

int RunServer(Application &app)
{
	if (!app.content.Problems().empty()) // the next save would drop what players have of a missing asset
		return 1;
	app.Get<LogFolder>().path = DataFolder::Default();
	QuitOnSignals(app);
	// Map servers share the standard error of the map-spawn server.
	const std::vector<std::string> &arguments = app.settings.arguments;
	std::string mapId, instanceId;
	ConfigReader::ReadArgs(arguments, MMOServerInstance::ARG_INSTANCE_ID, instanceId);
	if (ConfigReader::ReadArgs(arguments, MMOServerInstance::ARG_MAP_ID, mapId))
		SetLogPrefix(fmt::format("[{}{}{}] ", mapId, instanceId.empty() ? "" : " ", instanceId));
	// A WebSocket connection takes a file descriptor, and the usual soft limit is below the connection limit.
	if (rlimit files{}; getrlimit(RLIMIT_NOFILE, &files) == 0)
	{
		files.rlim_cur = files.rlim_max;
		setrlimit(RLIMIT_NOFILE, &files);
	}
	if (!app.scenes.LoadNow("Server"))
		return 1;
	MMOServerInstance &instance = *MMOServerInstance::Singleton();
	if (instance.ExitStatus() != 0)
		return instance.ExitStatus();
	if (!instance.HasRole())
	{
		LogError("[Server] Name a role: -startCentralServer, -startMapSpawnServer, -startChatServer or -startMapServer "
				 "-mapId ID. See docs/operators.md");
		return 2;
	}
	app.Run();
	// A database that hangs must not keep the process, and nobody kills a map server whose parent is gone. A save that
	// is cut off rolls back. What follows the shutdown waits for nobody, but may take long on a busy machine.
	constexpr unsigned shutdownSeconds = 30;
	alarm(shutdownSeconds);
	instance.Shutdown();
	alarm(0);
	const bool haveMapsEndedWell = app.Get<Processes>().EndAll();
	return haveMapsEndedWell ? instance.ExitStatus() : 1;
}

}
