#pragma once

#include <span>
#include <string>

#include "engine/client/window/Client.h"
#include "engine/core/text/Result.h"

namespace Talvaro
{

// The command line of the game; Usage explains each option.
struct GameOptions
{
	std::string scene = "Start";
	std::string playerTemplate; // empty: the first one
	Client::Settings window;
	std::string screenshotPath;
	double screenshotDelay = 1.0; // seconds
	bool isMobile = false;
	bool isInspected = false;
	bool wantsHelp = false;

	// `arguments` excludes the program name. A failure is one line that names the wrong argument.
	static Result<GameOptions> Parse(std::span<const std::string> arguments);
	static std::string Usage();
};

}
