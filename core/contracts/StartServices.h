#pragma once

#include <functional>
#include <string>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

// What the start of the game asks of the windows, one for each peer: App().Get<StartServices>(). They fill it in before
// the first scene is loaded; without them, on servers for example, messages are left out and scenes loaded plainly.
struct StartServices
{
	// Opens a scene behind the loading overlay and ends when the overlay is gone.
	std::function<Routine(std::string sceneName)> loadScene;
};

}
