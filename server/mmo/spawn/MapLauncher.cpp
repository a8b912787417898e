#include "server/mmo/spawn/MapLauncher.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/core/scene/Application.h"
#include "engine/platform/Processes.h"

namespace Talvaro::MMO
{

namespace
{

class ProcessLauncher final : public MapLauncher
{
public:
	explicit ProcessLauncher(Application &app) : processes(app.Get<Processes>()) {}

	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int status)> onExit) override
	{
		return processes.Start(arguments, std::move(onExit));
	}

	void Terminate(int id) override { processes.Terminate(id); }

	// Binds the port as the transport will.
	bool IsPortFree(int port, bool useWebSocket) override
	{
		const int probe = socket(AF_INET, (useWebSocket ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
		if (probe < 0)
			return false;
		const int reusesAddress = useWebSocket;
		setsockopt(probe, SOL_SOCKET, SO_REUSEADDR, &reusesAddress, sizeof reusesAddress);
		const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(port))};
		const bool isFree = bind(probe, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0;
		close(probe);
		return isFree;
	}

private:
	Processes &processes;
};

}

std::shared_ptr<MapLauncher> MakeProcessLauncher(Application &app)
{
	return std::make_shared<ProcessLauncher>(app);
}

}
