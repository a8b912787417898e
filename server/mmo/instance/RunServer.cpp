#include "server/mmo/instance/RunServer.h"

#include "engine/core/scene/Application.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Termination.h"
#include "server/mmo/instance/LogGUI.h"
#include "server/mmo/instance/MMOServerInstance.h"

namespace Talvaro::MMO
{

int RunServer(Application &app)
{
	app.Get<LogFolder>().path = DataFolder::Default();
	QuitOnSignals(app);
	if (!app.scenes.LoadNow("Server"))
		return 1;
	const MMOServerInstance &instance = *MMOServerInstance::Singleton();
	if (!instance.HasRole())
	{
		LogError("[Server] Name a role: -startCentralServer, -startMapSpawnServer, -startChatServer or -startMapServer "
				 "-mapId ID. See docs/operators.md");
		return 2;
	}
	app.Run();
	return instance.ExitStatus();
}

}
