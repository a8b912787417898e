// Content validator. Loads content/, or the folder given as the argument, and prints each error with its file, line,
// JSON path and the closest valid name. Exits with 1 if there are errors or no files.

#include <cstdio>
#include <string>

#include "apps/all_classes/AllClasses.h"
#include "core/game/CheckGameData.h"
#include "core/language/CheckTexts.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/LogLimit.h"
#include "model/base/CheckModels.h"
#include "world/npcs/CheckNpcs.h"
#include "world/spawning/CheckScenes.h"

using namespace Talvaro;

int main(int argc, char **argv)
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Warning);
	LiftLogLimit();

	const std::string folder = argc > 1 ? argv[1] : ContentFiles::DefaultFolder();
	Application::Settings settings;
	settings.content = ContentFiles::Open(folder);
	if (settings.content->Files().empty())
	{
		std::fprintf(stderr, "check: no content file could be read from \"%s\"\n", folder.c_str());
		return 1;
	}
	settings.seed = 1;
	Application app(settings);
	if (app.content.Problems().empty())
	{
		app.content.LoadAll();
		CheckGameData(app);
		CheckModels(app);
		CheckNpcs(app);
		CheckTexts(app);
		CheckScenes(app);
	}

	const std::size_t errors = app.content.Problems().size();
	std::printf("%zu content files, %zu errors\n", app.content.Files().Files().size(), errors);
	return errors ? 1 : 0;
}
