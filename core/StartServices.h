#pragma once

#include <functional>
#include <string>

#include "engine/core/Routine.h"

namespace Talvaro
{

// What the start of the game asks of the windows, one for each peer: App().Get<StartServices>(). They fill it in before
// the first scene is loaded; without them, on servers for example, messages are left out and scenes loaded plainly.
struct StartServices
{
	// A message with an OK button.
	std::function<void(const std::string &title, const std::string &description)> showMessage;
	// Opens a scene behind the loading overlay and ends when the overlay is gone.
	std::function<Routine(std::string sceneName)> loadScene;
};

}
