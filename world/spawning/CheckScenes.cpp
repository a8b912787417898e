#include "world/spawning/CheckScenes.h"

#include <memory>

#include "core/game/GameInstance.h"
#include "engine/core/content/SceneBuilder.h"
#include "engine/core/scene/Application.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

namespace
{

bool HasSpawnAreas(Content &content, const ContentFiles::File &scene)
{
	SceneBuilder builder(content);
	const std::unique_ptr<SceneObject> root(builder.Build(scene));
	builder.Finish();
	return root->GetInChildren<GameArea>(true) != nullptr;
}

void ReportArea(Content &content, const GameArea &area, const char *message)
{
	if (const Json *definition = area.Definition())
		for (const auto &[key, file] : content.Files().Files())
			if (std::string path = file.json.PathOf(*definition); !path.empty())
				return content.AddProblem({key + ".json", definition->Line(), std::move(path), message});
	content.AddProblem({.file = area.Self().Name(), .message = message});
}

}

void CheckScenes(Application &app)
{
	app.MakeCurrent();
	// A scene's entities need the game's settings.
	if (const auto games = app.content.TemplatesWith<GameInstance>(); !games.empty() && !GameInstance::Singleton())
		Instantiate(*games.front());
	for (const auto &[key, file] : app.content.Files().Files())
	{
		if (!key.starts_with("scenes/") || !HasSpawnAreas(app.content, file) || !app.scenes.LoadNow(file.name))
			continue;
		for (const GameArea *area : app.scenes.All<GameArea>())
		{
			if (area->NeedsLand() && !area->HasPlace(false))
				ReportArea(app.content, *area, "lies over nothing but water: what needs dry land will stand in it");
			if (area->NeedsWater() && !area->HasPlace(true))
				ReportArea(app.content, *area, "lies over no water: its fish will lie on land");
		}
		app.scenes.Unload();
	}
}

}
