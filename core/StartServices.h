#pragma once

#include <functional>
#include <string>

#include "engine/core/Routine.h"

namespace Talvaro
{

// What the start of the game asks of others, one for each peer: App().Get<StartServices>(). Each fills in its part
// before the first scene is loaded; what is missing is done without.
struct StartServices
{
	// Signs the local player in to the platform's game services; tells later whether that worked.
	std::function<void(std::function<void(bool hasSignedIn)> onResult)> signIn;
	// A message with an OK button.
	std::function<void(const std::string &title, const std::string &description)> showMessage;
	// Opens a scene behind the loading overlay and ends when the overlay is gone.
	std::function<Routine(std::string sceneName)> loadScene;
	// Whether touch controls are shown although there may be no touch screen.
	std::function<void(bool isOn)> useMobileInput;
};

}
