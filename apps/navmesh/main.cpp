// Bakes the navmeshes of the scenes in content/ and stores each beside its scene. Up-to-date ones are skipped, so it is
// cheap to run before every start.
//
//   navmesh [--all] [SCENE...]      --all forces a rebake; without names, every scene is processed

#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/physics/navigation/Navigation.h"

using namespace Talvaro;

int main(int argc, char **argv)
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Error); // content warnings are reported by `check`

	Application::Settings settings;
	settings.seed = 1;
	Application app(settings);
	if (!app.content.Problems().empty())
		return 1;

	bool isForced = false;
	std::vector<std::string> scenes;
	for (int i = 1; i < argc; ++i)
		if (std::strcmp(argv[i], "--all") == 0)
			isForced = true;
		else
			scenes.emplace_back(argv[i]);
	if (scenes.empty())
		for (const auto &[key, file] : app.content.Files().Files())
			if (key.starts_with("scenes/"))
				scenes.push_back(key.substr(7));

	int failures = 0;
	for (const std::string &scene : scenes)
	{
		const auto start = std::chrono::steady_clock::now();
		const Navigation::Update result = Navigation::UpdateFile(app, scene, isForced);
		const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
		if (result == Navigation::Update::Built)
			std::printf("Navigation mesh of %s: built in %.1f s\n", scene.c_str(), time.count());
		else if (result == Navigation::Update::Failed)
		{
			std::fprintf(stderr, "Navigation mesh of %s: there is no such scene, or the file can't be written\n",
						 scene.c_str());
			++failures;
		}
	}
	return failures ? 1 : 0;
}
