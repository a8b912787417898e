#include "engine/physics/navigation/NavigationObstacle.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationImpl.h"

// A changed obstacle marks the tiles that it touches as dirty. A worker thread rebuilds them in batches, and the main
// loop swaps each batch in after a fixed time, so that a seeded run does not depend on the worker's speed.
namespace Talvaro
{

namespace
{

constexpr double rebuildTime = 0.1; // seconds
constexpr std::size_t tilesPerRebuild = 8;
constexpr float maxObstacleExtent = 1000.0f;

// The upright box that encloses a shape.
ObstacleBox ObstacleBoxOf(const WorldShape &shape)
{
	ObstacleBox box;
	if (shape.kind == WorldShape::Kind::Box && std::abs((shape.rotation * Up).y) > 0.99f)
	{
		const Vector3 forward = shape.rotation * Forward;
		box.center = shape.center;
		box.halfExtents = shape.halfExtents;
		box.yaw = glm::degrees(std::atan2(forward.x, forward.z));
		return box;
	}
	const Aabb bounds = ComputeAabb(shape);
	box.center = bounds.Center();
	box.halfExtents = bounds.Size() * 0.5f;
	return box;
}

bool IsSameBox(const ObstacleBox &a, const ObstacleBox &b)
{
	return glm::distance(a.center, b.center) < 0.02f && glm::distance(a.halfExtents, b.halfExtents) < 0.02f &&
		   std::abs(DeltaAngle(a.yaw, b.yaw)) < 1.0f && a.isWalkable == b.isWalkable;
}

}

void ObstacleState::ObjectChanged(SceneObject &, ObjectChange)
{
	if (!isChanged)
		navigation.changedObstacles.push_back(this);
	isChanged = true;
}

void Navigation::Impl::AddObstacle(ObstacleState &state)
{
	obstacles.insert(&state);
	// Deferred to the next update, because its colliders may be set up after it.
	state.isChanged = true;
	changedObstacles.push_back(&state);
}

void Navigation::Impl::RemoveObstacle(ObstacleState &state)
{
	obstacles.erase(&state);
	if (state.isChanged)
		std::erase(changedObstacles, &state);
	UnlinkFromTiles(state);
}

void Navigation::Impl::UpdateObstacles(bool shouldFlush)
{
	for (ObstacleState *state : std::exchange(changedObstacles, {}))
	{
		state->isChanged = false;
		UpdateBoxes(*state);
	}
	do
	{
		if (rebuild.valid() && (shouldFlush || app.clock.UnscaledTime() >= rebuildDueAt))
			FinishRebuild();
		if (!rebuild.valid() && !dirtyTiles.empty())
			StartRebuild();
	} while (shouldFlush && rebuild.valid());
}

void Navigation::Impl::UpdateBoxes(ObstacleState &state)
{
	std::vector<ObstacleBox> boxes;
	const NavigationObstacle &obstacle = state.obstacle;
	const SceneObject &object = obstacle.Self();
	if (obstacle.size != Zero)
	{
		const Vector3 halfExtents = glm::abs(obstacle.size * object.Scale()) * 0.5f;
		boxes.push_back(ObstacleBoxOf(MakeBox(object.ToWorld(obstacle.center), halfExtents, object.Rotation())));
	}
	else
	{
		app.Get<PhysicsWorld>().GetImpl().Update();
		for (const Collider *collider : object.GetAllInChildren<Collider>())
			if (const ColliderState *shape = ColliderSpace::StateOf(*collider);
				shape && shape->isValid && !shape->isTrigger && shape->space == &app.Get<PhysicsWorld>().GetImpl())
				boxes.push_back(ObstacleBoxOf(static_cast<const ColliderState3D *>(shape)->shape));
	}
	std::erase_if(boxes, [](const ObstacleBox &box)
				  { return !IsWithin(box.center, MaxPosition) || !IsWithin(box.halfExtents, maxObstacleExtent); });
	for (ObstacleBox &box : boxes)
		box.isWalkable = obstacle.isWalkable;
	if (std::ranges::equal(boxes, state.boxes, IsSameBox))
		return;
	UnlinkFromTiles(state);
	state.boxes = std::move(boxes);
	LinkToTiles(state);
}

void Navigation::Impl::LinkToTiles(ObstacleState &state)
{
	state.tiles.clear();
	if (!mesh)
		return;
	for (const ObstacleBox &box : state.boxes)
		for (const TileCoord &tile : mesh->TilesTouchedBy(box))
			if (std::ranges::find(state.tiles, tile) == state.tiles.end())
			{
				state.tiles.push_back(tile);
				obstaclesByTile[tile].push_back(&state);
				dirtyTiles.insert(tile);
			}
}

void Navigation::Impl::UnlinkFromTiles(ObstacleState &state)
{
	for (const TileCoord &tile : std::exchange(state.tiles, {}))
	{
		const auto entry = obstaclesByTile.find(tile);
		std::erase(entry->second, &state);
		if (entry->second.empty())
			obstaclesByTile.erase(entry);
		dirtyTiles.insert(tile);
	}
}

void Navigation::Impl::StartRebuild()
{
	std::vector<std::pair<TileCoord, std::vector<ObstacleBox>>> batch;
	bool hasFloor = false;
	while (!dirtyTiles.empty() && batch.size() < tilesPerRebuild)
	{
		auto &[tile, boxes] = batch.emplace_back(dirtyTiles.extract(dirtyTiles.begin()).value(), 0);
		if (const auto entry = obstaclesByTile.find(tile); entry != obstaclesByTile.end())
			for (const ObstacleState *state : entry->second)
				boxes.insert(boxes.end(), state->boxes.begin(), state->boxes.end());
		hasFloor |= std::ranges::any_of(boxes, &ObstacleBox::isWalkable);
	}
	if (hasFloor && !ground)
	{
		// What was instantiated at run time is not part of the baked navmesh either.
		std::vector<SceneObject *> roots = app.scenes.Roots();
		std::erase_if(roots, [](const SceneObject *root) { return root->Template() != nullptr; });
		ground = CollectInput(roots);
	}
	rebuildDueAt = app.clock.UnscaledTime() + rebuildTime;
	rebuild = std::async(std::launch::async,
						 [&source = *mesh, scene = ground ? &*ground : nullptr, batch = std::move(batch)]
						 {
							 std::vector<RebuiltTile> tiles;
							 for (const auto &[tile, boxes] : batch)
								 tiles.push_back(source.RebuildTile(tile, boxes, scene));
							 return tiles;
						 });
}

void Navigation::Impl::FinishRebuild()
{
	crowdJob.Wait();
	for (RebuiltTile &tile : rebuild.get())
		mesh->ReplaceTile(std::move(tile));
	++version;
}

void NavigationObstacle::Describe(ClassInfo<NavigationObstacle> &c)
{
	c.Base<Component>();
	c.Fields<&NavigationObstacle::center, &NavigationObstacle::size, &NavigationObstacle::isWalkable>();
}

NavigationObstacle::NavigationObstacle() = default;
NavigationObstacle::~NavigationObstacle() = default;

void NavigationObstacle::OnEnable()
{
	Navigation::Impl &navigation = App().Get<Navigation>().GetImpl();
	state = std::make_unique<ObstacleState>(*this, navigation);
	Self().Watch(*state);
	navigation.AddObstacle(*state);
}

void NavigationObstacle::OnDisable()
{
	if (!state)
		return;
	Self().Unwatch(*state);
	state->navigation.RemoveObstacle(*state);
	state = nullptr;
}

}
