#include "engine/platform/Termination.h"

#include <atomic>
#include <csignal>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

std::atomic<int> received = 0; // the last signal; shared by all peers
static_assert(std::atomic<int>::is_always_lock_free);

}

void QuitOnSignals(Application &app)
{
	struct sigaction action = {};
	action.sa_handler = [](int signal) { received = signal; };
	sigemptyset(&action.sa_mask);
	action.sa_flags = SA_RESTART;
	for (const int signal : {SIGTERM, SIGINT})
		sigaction(signal, &action, nullptr);
	std::signal(SIGPIPE, SIG_IGN); // Ctrl+C also ends whoever reads the log, such as tee
	// nohup has it ignored, so that a program outlives its terminal.
	struct sigaction former = {};
	if (sigaction(SIGHUP, nullptr, &former); former.sa_handler != SIG_IGN)
		sigaction(SIGHUP, &action, nullptr);

	app.AddFrameCallback(FramePhase::Network,
						 [&app]
						 {
							 if (received == 0 || app.IsQuitting())
								 return;
							 LogInfo("[Application] {} quits on signal {}", app.settings.name, received.load());
							 app.Quit();
						 });
}

}
