/*
 * Runs map servers as child processes by passing the calls on to the application's Processes
 * object, and tests their ports with a trial bind.
 */
#include "server/mmo/spawn/MapLauncher.h"

#include "engine/core/scene/Application.h"
#include "engine/platform/Processes.h"
#include "server/mmo/protocol/Ports.h"

namespace Talvaro::MMO
{

namespace
{

class ProcessLauncher final : public MapLauncher
{
public:
	explicit ProcessLauncher(Application &app) : processes(app.Get<Processes>())
	{
		// This changes the application's own object, not a copy, so the setting outlasts this
		// launcher.
		processes.gracePeriodSeconds = 30.0; // as long as a server may take to stop
	}

	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit) override
	{
		return processes.Start(arguments, std::move(onExit));
	}

	void Terminate(int id) override { processes.Terminate(id); }
	bool IsPortFree(int port, bool useWebSocket) override { return CanBindPort(port, useWebSocket); }

private:
	// Owned by the application, which must outlive the launcher.
	Processes &processes;
};

}

std::shared_ptr<MapLauncher> MakeProcessLauncher(Application &app)
{
	return std::make_shared<ProcessLauncher>(app);
}

}
