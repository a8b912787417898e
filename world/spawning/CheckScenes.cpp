/*
 * Loads scenes one at a time and turns misplaced spawn points into content problems, tied where
 * possible to the JSON node that defines the object. CheckScenes picks the scenes; CheckAreas then
 * samples each area through GameArea::HasPlace, while the start, villager and monster checks all
 * rest on GroundHeight, which casts rays into the loaded scene's physics. The checks therefore
 * have to run between LoadNow and Unload. GroundHeight also dereferences the GameInstance
 * singleton, so one must exist before it is called.
 */
#include "world/spawning/CheckScenes.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include <fmt/core.h>

#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/NpcDatabase.h"
#include "engine/core/content/SceneBuilder.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/navigation/Navigation.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

namespace
{

// Builds the scene's objects apart from app.scenes, only to look for a GameArea among them. The
// unique_ptr discards the tree on return.
bool HasSpawnAreas(Content &content, const ContentFiles::File &scene)
{
	SceneBuilder builder(content);
	const std::unique_ptr<SceneObject> root(builder.Build(scene));
	builder.Finish();
	return root->GetInChildren<GameArea>(true) != nullptr;
}

// `at` must be a node of `file.json`: the problem takes its line from the node but its path from a
// lookup in that file.
void Report(Content &content, const ContentFiles::File &file, const Json &at, std::string message)
{
	content.AddProblem({file.key + ".json", at.Line(), file.json.PathOf(at), std::move(message)});
}

// An area knows its JSON node but not the file around it, so the files are searched for one that
// has a path to the node. If none has, the problem carries the object's name in place of a file.
void ReportArea(Content &content, const GameArea &area, const char *message)
{
	if (const Json *definition = area.Definition())
		for (const auto &[key, file] : content.Files().Files())
			if (!file.json.PathOf(*definition).empty())
				return Report(content, file, *definition, message);
	content.AddProblem({.file = area.Self().Name(), .message = message});
}

void CheckAreas(Application &app)
{
	for (const GameArea *area : app.scenes.All<GameArea>())
	{
		// HasPlace draws random points, so a report means that no draw hit, not that no such place
		// exists. If 1% of an area is land, all 100 draws miss it with a chance of about 37%.
		if (area->NeedsLand() && !area->HasPlace(false))
			ReportArea(app.content, *area, "lies over nothing but water: what needs dry land will stand in it");
		if (area->NeedsWater() && !area->HasPlace(true))
			ReportArea(app.content, *area, "lies over no water: its fish will lie on land");
	}
}

// The height of the ground below these feet or, if they are buried, above them. None off the land.
std::optional<float> GroundHeight(Application &app, Vector3 feet)
{
	// Starting above the feet finds the ground even if they are slightly sunk: with feet at y =
	// 4.8 and ground at 5, the ray starts at 5.8 and hits at 5.
	constexpr float waistHeight = 1.0f;
	const auto ground =
		static_cast<LayerMask>(GameInstance::Singleton()->GetHarvestableSpawnGroundDetectionLayerMask());
	auto &physics = app.Get<PhysicsWorld>();
	auto hit = physics.Raycast(feet + Up * waistHeight, -Up, InfiniteDistance, ground, Triggers::Ignore);
	// Tried only if nothing lies below, so a lower surface wins over one overhead.
	if (!hit)
		hit = physics.Raycast(feet, Up, InfiniteDistance, ground, Triggers::Ignore);
	return hit ? std::optional(hit->point.y) : std::nullopt;
}

void CheckStart(Application &app, const BaseMapInfo &map)
{
	const ContentFiles::File &file = app.content.Files().Files().at(map.Key());
	const Json *position = file.json.Find("startPosition");
	// A map file without `startPosition` is reported at its root, as there is no narrower node to
	// point to.
	const auto report = [&](std::string message)
	{ Report(app.content, file, position ? *position : file.json, std::move(message)); };
	const std::optional<float> ground = GroundHeight(app, map.StartPosition());
	// The lower of start and ground counts, because a character placed in the air falls. A start
	// at y = 12 over ground at -3 is reported if deadY is 0, since min(12, -3) = -3. Reaching
	// deadY exactly is reported too.
	if (!ground)
		report("new characters arrive off the land: choose another place");
	else if (std::min(map.StartPosition().y, *ground) <= map.DeadY())
		report(fmt::format("new characters die below deadY: the ground here is at y = {:.2f}", *ground));
}

// Why nobody can stand here who doesn't swim, or empty.
std::string FindFault(Application &app, Vector3 feet)
{
	constexpr float tolerance = 0.3f;
	const std::optional<float> ground = GroundHeight(app, feet);
	if (!ground)
		return "is off the land: choose another place";
	// Over ground at y = 5, feet at 5.2 pass, feet at 5.4 hang in the air and feet at 4.6 are
	// buried.
	if (std::abs(feet.y - *ground) > tolerance)
		return fmt::format("{}: the ground here is at y = {:.2f}", feet.y > *ground ? "hangs in the air" : "is buried",
						   *ground);
	QueryHit water[1];
	// The tiny sphere works as a point probe at wading depth above the feet, so water that ends
	// below it passes. One slot in `water` is enough, since only a count above zero matters.
	const bool isDeep = app.Get<PhysicsWorld>().OverlapSphere(feet + Up * Navigation::WadingDepth, 0.01f, water,
															  MaskOf(Layers::Water)) > 0;
	return isDeep ? "stands in deep water: choose another place" : "";
}

// Signposts may hang: they have no collider.
void CheckVillagers(Application &app, const BaseMapInfo &map)
{
	// The map test sits in the innermost loop's condition, so entries of other maps are passed
	// over while i and j remain plain indices. The report uses the same indices on the JSON
	// arrays, so the loaded vectors must keep the file's order.
	for (const NpcDatabase *database : app.content.All<NpcDatabase>())
		for (std::size_t i = 0; i < database->maps.size(); ++i)
			for (std::size_t j = 0; database->maps[i].mapInfo == &map && j < database->maps[i].npcs.size(); ++j)
			{
				const Npc &npc = database->maps[i].npcs[j];
				// The cast also gives null for a template that is not an NpcEntity, and such
				// entries are skipped as well.
				const auto *prefab = dynamic_cast<const NpcEntity *>(npc.entityPrefab.Get());
				if (!prefab || !prefab->Self().GetInChildren<Collider>(true))
					continue;
				const ContentFiles::File &file = app.content.Files().Files().at(database->Key());
				if (const std::string fault = FindFault(app, npc.position); !fault.empty())
					Report(app.content, file, file.json.Find("maps")->Items()[i].Find("npcs")->Items()[j],
						   npc.title + ' ' + fault);
			}
}

// What the scene's file says of an object or, if that is part of a template, of the template.
const Json &DefinitionOf(const SceneObject &object, const Json &scene)
{
	// The recursion climbs to the topmost object, then descends by name through one `children`
	// level at a time. A name that the file lacks yields the nearest ancestor found: for Eye below
	// Wolf, with only Wolf in the file, the result is Wolf's node.
	const Json &parent = object.Parent() ? DefinitionOf(*object.Parent(), scene) : scene;
	const Json *children = parent.Find("children"), *own = children ? children->Find(object.Name()) : nullptr;
	return own ? *own : parent;
}

void CheckMonsters(Application &app, const ContentFiles::File &scene)
{
	// Fish are exempt because FindFault would report the deep water they belong in.
	for (const BaseMonsterCharacterEntity *monster : app.scenes.All<BaseMonsterCharacterEntity>())
		if (const std::string fault = monster->IsFish() ? "" : FindFault(app, monster->Position()); !fault.empty())
			Report(app.content, scene, DefinitionOf(monster->Self(), scene.json), monster->Self().Name() + ' ' + fault);
}
}

void CheckScenes(Application &app)
{
	app.MakeCurrent();
	// A scene's entities need the game's settings.
	if (const auto games = app.content.TemplatesWith<GameInstance>(); !games.empty() && !GameInstance::Singleton())
		Instantiate(*games.front());
	const GameInstance *game = GameInstance::Singleton();
	// The checks that use GroundHeight run only with a game instance and in 3D; the areas are
	// checked regardless.
	const bool hasGround = game && game->GetDimensionType() == DimensionType::Dimension3D;
	for (const auto &[key, file] : app.content.Files().Files())
	{
		if (!key.starts_with("scenes/"))
			continue;
		std::vector<BaseMapInfo *> maps = app.content.All<BaseMapInfo>();
		// Several maps may share a scene. All that remain here are checked against the same load.
		std::erase_if(maps, [&](const BaseMapInfo *map) { return map->scene.sceneName != file.name; });
		// The order saves work: the scene is built for a look at its areas only if no map uses it,
		// and LoadNow comes last so that an unwanted scene is never loaded.
		if ((maps.empty() && !HasSpawnAreas(app.content, file)) || !app.scenes.LoadNow(file.name))
			continue;
		CheckAreas(app);
		if (hasGround && !maps.empty())
		{
			CheckMonsters(app, file);
			for (const BaseMapInfo *map : maps)
			{
				CheckStart(app, *map);
				CheckVillagers(app, *map);
			}
		}
		app.scenes.Unload();
	}
}

}
