#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/text/Result.h"

namespace Talvaro
{

class Application;

}

namespace Talvaro::MMO
{

// How a map-spawn server runs its map servers: as child processes or, in tests, as peers of this process.
class MapLauncher
{
public:
	virtual ~MapLauncher() = default;

	// Starts a program, which is the first argument, and returns its process id. `onExit` runs in a later frame of the
	// map-spawn server's peer.
	virtual Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit) = 0;
	// Asks it to end, and kills it if it has not done so after 30 s.
	virtual void Terminate(int id) = 0;
	virtual bool IsPortFree(int port, bool useWebSocket) = 0;
};

// Starts children of the peer's process. They end when it does.
std::shared_ptr<MapLauncher> MakeProcessLauncher(Application &app);

}
