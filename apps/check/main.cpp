// Reads all of content/, or the folder that is named, and lists every mistake in it: file, line, place inside the file,
// what is wrong and the nearest right name. Ends with 1 when there was one.

#include <cstdio>

#include "apps/all_classes/AllClasses.h"
#include "core/game/CheckGameData.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

using namespace Talvaro;

int main(int count, char **arguments)
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Warning);

	Application::Settings settings;
	settings.content = ContentFiles::Open(count > 1 ? arguments[1] : ContentFiles::DefaultFolder());
	settings.seed = 1;
	Application app(settings);
	app.content.LoadAll();
	CheckGameData(app);

	const std::size_t mistakes = app.content.Problems().size();
	std::printf("%zu content files, %zu mistakes\n", app.content.Files().Files().size(), mistakes);
	return mistakes ? 1 : 0;
}
