#include "engine/physics/navigation/Navigation.h"

#include <algorithm>
#include <cmath>

#include <DetourNode.h>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/content/SceneBuilder.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/physics/collision/MeshShape.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationImpl.h"
#include "engine/physics/navigation/NavigationSettings.h"

namespace Talvaro
{

namespace
{

constexpr int MaxPathPolygons = 4096; // polygons
constexpr int MaxPathCorners = 2048;
constexpr int TilesPerFrame = 4;       // tile rebuilds, about half a millisecond each
constexpr float MaxHeightError = 3.0f; // between the navmesh and the collision geometry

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

}

void NavigationSettings::Describe(ClassInfo<NavigationSettings> &c)
{
	c.Base<Component>();
	c.Field("agentRadius", &NavigationSettings::agentRadius);
	c.Field("agentHeight", &NavigationSettings::agentHeight);
	c.Field("maxSlope", &NavigationSettings::maxSlope);
	c.Field("maxStep", &NavigationSettings::maxStep);
	c.Field("cellSize", &NavigationSettings::cellSize);
	c.Field("ignoredLayers", &NavigationSettings::ignoredLayers);
}

// --- navmesh

Navigation::Impl::Impl(Application &value) : app(value)
{
	app.scenes.onChanged.Add(nullptr, [this](const std::string &scene) { LoadFor(scene); });
	app.AddFrameCallback(FramePhase::Update,
						 [this]
						 {
							 UpdateObstacles(false);
							 UpdateAgents(app.clock.DeltaTime());
						 });
	LoadFor(app.scenes.ActiveName());
}

Navigation::Impl::~Impl() = default;

void Navigation::Impl::LoadFor(const std::string &scene)
{
	const std::filesystem::path file = FileOf(app, scene);
	std::error_code error;
	const auto time = std::filesystem::last_write_time(file, error);
	if (mesh && !error && loaded == std::pair(file, time))
		return; // already loaded: the scene was reloaded, or one of its agents requested it early
	SetMesh(nullptr);
	hasWarned = false;
	if (scene.empty() || error)
		return;
	Result<std::unique_ptr<NavigationMesh>> found = NavigationMesh::Load(file);
	if (found)
	{
		SetMesh(std::move(*found));
		loaded = {file, time};
		return;
	}
	LogWarning("[Navigation] \"{}\" can't be used, {}: pathfinding is disabled in \"{}\"", file.string(),
			   found.Reason(), scene);
	hasWarned = true;
}

bool Navigation::Impl::RequireMesh()
{
	if (!mesh && !std::exchange(hasWarned, true))
		LogWarning(
			"[Navigation] \"{}\" has no navigation mesh, which the program navmesh builds: pathfinding is disabled",
			app.scenes.ActiveName());
	return mesh != nullptr;
}

void Navigation::Impl::SetMesh(std::unique_ptr<NavigationMesh> value)
{
	for (AgentState *state : agents)
		MakeIdle(*state);
	crowd = nullptr;
	slots.clear();
	mesh = std::move(value);
	loaded = {};
	++version;

	// Carve the existing obstacles into the new navmesh.
	boxes.clear();
	isRebuildingTiles = false;
	for (ObstacleState *state : obstacles)
	{
		state->boxes.clear();
		UpdateBoxes(*state);
	}
	for (AgentState *state : agents)
		if (state->WantsToMove())
			RequestPath(*state);
}

NavMeshInput Navigation::Impl::CollectInput(std::span<SceneObject *const> roots)
{
	const NavigationSettings defaults;
	const NavigationSettings *settings = &defaults;
	std::vector<const Collider *> colliders;
	for (const SceneObject *root : roots)
	{
		if (const auto *found = root->GetInChildren<NavigationSettings>(true))
			settings = found;
		for (const Collider *collider : root->GetAllInChildren<Collider>(true))
			colliders.push_back(collider);
	}
	LayerMask ignored = 0;
	for (const int layer : settings->ignoredLayers)
		ignored |= MaskOf(layer);

	NavMeshInput ground{{std::max(0.0f, settings->agentRadius), std::max(0.1f, settings->agentHeight),
						 settings->maxSlope, std::max(0.0f, settings->maxStep), std::max(0.05f, settings->cellSize)},
						{}};
	for (const Collider *collider : colliders)
	{
		bool isActive = collider->IsEnabled() && !collider->IsTrigger();
		for (const SceneObject *object = &collider->Self(); object && isActive; object = object->Parent())
			isActive = object->IsActiveSelf();
		if (!isActive || ignored >> collider->Self().Layer() & 1 || collider->GetInParents<RigidBody>() ||
			collider->GetInParents<NavigationAgent>() || collider->GetInParents<NavigationObstacle>())
			continue;
		const std::unique_ptr<ColliderState> state = ColliderSpace::Snapshot(*collider);
		if (const auto *shape = dynamic_cast<const ColliderState3D *>(state.get()))
			ground.shapes.push_back(shape->shape);
	}
	return ground;
}

Navigation::Navigation(Application &app) : impl(std::make_unique<Impl>(app)) {}
Navigation::~Navigation() = default;

bool Navigation::HasMesh() const
{
	return impl->mesh != nullptr;
}

bool Navigation::Build()
{
	std::unique_ptr<NavigationMesh> mesh = NavigationMesh::Build(Impl::CollectInput(impl->app.scenes.Roots()));
	if (!mesh)
	{
		LogWarning("[Navigation] \"{}\" has no walkable geometry: no navmesh is built", impl->app.scenes.ActiveName());
		return false;
	}
	impl->SetMesh(std::move(mesh));
	return true;
}

bool Navigation::IsUpToDate() const
{
	return impl->mesh && impl->mesh->Digest() == Impl::CollectInput(impl->app.scenes.Roots()).Digest();
}

Navigation::Update Navigation::UpdateFile(Application &app, const std::string &scene, bool isForced)
{
	const auto &files = app.content.Files().Files();
	const auto file = files.find("scenes/" + scene);
	if (file == files.end())
		return Update::Failed;
	SceneBuilder builder(app.content);
	const std::unique_ptr<SceneObject> whole(builder.Build(file->second));
	builder.Finish();
	const NavMeshInput ground = Impl::CollectInput(whole->Children());
	const std::filesystem::path path = FileOf(app, scene);
	if (!isForced && NavigationMesh::DigestOf(path) == ground.Digest())
		return Update::NotNeeded;
	const std::unique_ptr<NavigationMesh> mesh = NavigationMesh::Build(ground);
	std::error_code error;
	if (!mesh)
		return std::filesystem::remove(path, error), Update::NoGround;
	return mesh->Save(path) ? Update::Built : Update::Failed;
}

bool Navigation::Save(const std::filesystem::path &file) const
{
	return impl->mesh && impl->mesh->Save(file);
}

bool Navigation::Load(const std::filesystem::path &file)
{
	Result<std::unique_ptr<NavigationMesh>> loaded = NavigationMesh::Load(file);
	if (!loaded)
		LogWarning("[Navigation] \"{}\" can't be used, {}: pathfinding is disabled", file.string(), loaded.Reason());
	impl->SetMesh(loaded ? std::move(*loaded) : nullptr);
	return HasMesh();
}

std::filesystem::path Navigation::FileOf(const Application &app, const std::string &scene)
{
	return std::filesystem::path(app.content.Files().Folder()) / "scenes" / (scene + ".navmesh");
}

// --- points and paths

dtPolyRef Navigation::Impl::FindPolygon(Vector3 point, float maxDistance, Vector3 &nearest) const
{
	if (!mesh || !IsWithin(point, MaxPosition) || !(maxDistance >= 0.0f))
		return 0;
	const Vector3 halfExtents(maxDistance + 0.01f, maxDistance + MaxHeightError, maxDistance + 0.01f);
	dtPolyRef polygon = 0;
	mesh->Query().findNearestPoly(&point.x, &halfExtents.x, &filter, &polygon, &nearest.x);
	return polygon;
}

Vector3 Navigation::Impl::ProjectToGround(Vector3 point, Vector3 *normal) const
{
	// Pick the highest static surface within step height; lower ones are covered, like the ground under stairs. If
	// there is none, pick the lowest surface above. Rigid bodies are ignored.
	const PhysicsWorld::Impl &space = app.Get<PhysicsWorld>().GetImpl();
	const Aabb column{point - Up * MaxHeightError, point + Up * MaxHeightError};
	const float reach = point.y + (mesh ? mesh->Settings().maxStep : 0.0f) + 0.1f;
	Vector3 ground = point;
	bool isFound = false;
	const auto consider = [&](float height, Vector3 up)
	{
		const bool isBetter = height <= reach ? ground.y > reach || height > ground.y : height < ground.y;
		if (isFound && !isBetter)
			return;
		isFound = true;
		ground.y = height;
		if (normal)
			*normal = up;
	};
	space.QueryAabb(
		column, space.StaticLayers(), true, false,
		[&](ColliderState &state)
		{
			if (!state.isStatic)
				return;
			const WorldShape &shape = static_cast<ColliderState3D &>(state).shape;
			if (shape.kind != WorldShape::Kind::Mesh)
			{
				if (const auto hit = RaycastShape(shape, state.bounds, column.max, -Up, 2.0f * MaxHeightError))
					consider(hit->point.y, hit->normal);
				return;
			}
			VisitTriangles(shape, column,
						   [&](const Triangle &t)
						   {
							   const Vector3 up = glm::cross(t[1] - t[0], t[2] - t[0]);
							   bool isAbove = up.y > 0.0f;
							   for (std::size_t i = 0; i < 3 && isAbove; ++i)
							   {
								   const Vector3 side = t[(i + 1) % 3] - t[i], to = point - t[i];
								   isAbove = side.z * to.x - side.x * to.z >= -1.0e-4f;
							   }
							   if (isAbove)
								   consider(t[0].y - ((point.x - t[0].x) * up.x + (point.z - t[0].z) * up.z) / up.y,
											Normalized(up));
							   return true;
						   });
		});
	return ground;
}

void Navigation::Impl::FindPolygonPath(dtPolyRef from, Vector3 start, Vector3 goal, PolygonPath &found) const
{
	found.polygons.clear();
	found.start = start;
	found.status = PathStatus::None;
	found.isSearchComplete = true;
	dtPolyRef last = 0;
	bool isNear = true;
	for (float reach = 2.0f; !last && reach < 2.0f * MaxPosition; reach *= 8.0f)
	{
		last = FindPolygon(goal, reach, found.end);
		isNear = reach == 2.0f;
	}
	if (!last)
		return;

	const dtNavMeshQuery &query = mesh->Query();
	int count = 0;
	found.polygons.resize(MaxPathPolygons);
	const dtStatus status =
		query.findPath(from, last, &start.x, &found.end.x, &filter, found.polygons.data(), &count, MaxPathPolygons);
	found.polygons.resize(static_cast<std::size_t>(count));
	if (count == 0)
		return;
	found.status = isNear ? PathStatus::Complete : PathStatus::Partial;
	if (found.polygons.back() == last)
		return;

	found.status = PathStatus::Partial;
	const Vector3 wanted = found.end;
	if (dtStatusDetail(status, DT_OUT_OF_NODES) || dtStatusDetail(status, DT_BUFFER_TOO_SMALL))
	{
		found.isSearchComplete = false;
		query.closestPointOnPoly(found.polygons.back(), &wanted.x, &found.end.x, nullptr);
		return;
	}
	// A* exhausted the reachable polygons: end the path on the one closest to the goal.
	const dtNodePool &nodes = *query.getNodePool();
	const dtNode *best = nullptr;
	float bestDistance = InfiniteDistance;
	for (int i = 1; i <= nodes.getNodeCount(); ++i)
	{
		const dtNode *node = nodes.getNodeAtIdx(static_cast<unsigned>(i));
		Vector3 point;
		if (dtStatusFailed(query.closestPointOnPoly(node->id, &wanted.x, &point.x, nullptr)) ||
			glm::distance(point, wanted) >= bestDistance)
			continue;
		best = node;
		bestDistance = glm::distance(point, wanted);
		found.end = point;
	}
	found.polygons.clear();
	for (; best; best = nodes.getNodeAtIdx(best->pidx))
		found.polygons.push_back(best->id);
	std::reverse(found.polygons.begin(), found.polygons.end());
}

std::optional<Vector3> Navigation::NearestPoint(Vector3 position, float maxDistance) const
{
	Vector3 nearest = position;
	if (!impl->FindPolygon(position, maxDistance, nearest))
		return std::nullopt;
	impl->app.Get<PhysicsWorld>().GetImpl().Update();
	nearest = impl->ProjectToGround(nearest);
	if (glm::distance(nearest, position) > maxDistance)
		return std::nullopt;
	return nearest;
}

PathStatus Navigation::FindPath(Vector3 from, Vector3 to, std::vector<Vector3> &corners) const
{
	corners.clear();
	if (!impl->RequireMesh())
		return PathStatus::None;
	Vector3 start;
	const dtPolyRef first = impl->FindPolygon(from, 2.0f, start);
	if (!first)
		return PathStatus::None;
	Impl::PolygonPath &path = impl->path;
	impl->FindPolygonPath(first, start, to, path);
	if (path.status == PathStatus::None)
		return path.status;
	corners.resize(MaxPathCorners);
	int count = 0;
	impl->mesh->Query().findStraightPath(&start.x, &path.end.x, path.polygons.data(),
										 static_cast<int>(path.polygons.size()), &corners[0].x, nullptr, nullptr,
										 &count, MaxPathCorners);
	corners.resize(static_cast<std::size_t>(count));
	impl->app.Get<PhysicsWorld>().GetImpl().Update();
	for (Vector3 &corner : corners)
		corner = impl->ProjectToGround(corner);
	return path.status;
}

void Navigation::FlushObstacles()
{
	impl->UpdateObstacles(true);
}

// --- obstacles

void ObstacleState::ObjectChanged(SceneObject &, ObjectChange)
{
	if (!isChanged)
		navigation.changedObstacles.push_back(this);
	isChanged = true;
}

void Navigation::Impl::AddObstacle(ObstacleState &state)
{
	obstacles.push_back(&state);
	// Deferred to the next update, because its colliders may be set up after it.
	state.isChanged = true;
	changedObstacles.push_back(&state);
}

void Navigation::Impl::RemoveObstacle(ObstacleState &state)
{
	std::erase(obstacles, &state);
	std::erase(changedObstacles, &state);
	for (const auto &box : state.boxes)
	{
		box->isActive = false;
		boxes.push_back(box);
	}
	state.boxes.clear();
}

void Navigation::Impl::UpdateBoxes(ObstacleState &state)
{
	std::vector<ObstacleBox> wanted;
	const NavigationObstacle &obstacle = state.obstacle;
	const SceneObject &object = obstacle.Self();
	if (obstacle.size != Zero)
	{
		const Vector3 halfExtents = glm::abs(obstacle.size * object.Scale()) * 0.5f;
		wanted.push_back(ObstacleBoxOf(MakeBox(object.ToWorld(obstacle.center), halfExtents, object.Rotation())));
	}
	else
	{
		app.Get<PhysicsWorld>().GetImpl().Update();
		for (const Collider *collider : object.GetAllInChildren<Collider>())
			if (const ColliderState *shape = ColliderSpace::StateOf(*collider);
				shape && shape->isValid && !shape->isTrigger && shape->space == &app.Get<PhysicsWorld>().GetImpl())
				wanted.push_back(ObstacleBoxOf(static_cast<const ColliderState3D *>(shape)->shape));
	}

	// A tile cache obstacle may touch at most eight tiles, so long boxes are split.
	const float longest = mesh ? mesh->TileSize() * 0.5f : 5.0f;
	std::vector<ObstacleBox> parts;
	for (const ObstacleBox &whole : wanted)
	{
		if (!IsWithin(whole.center, MaxPosition) || !IsWithin(whole.halfExtents, 1000.0f))
			continue;
		const int across = std::max(1, static_cast<int>(std::ceil(whole.halfExtents.x / longest)));
		const int along = std::max(1, static_cast<int>(std::ceil(whole.halfExtents.z / longest)));
		const Quaternion turn = FromEuler({0.0f, whole.yaw, 0.0f});
		for (int x = 0; x < across; ++x)
			for (int z = 0; z < along; ++z)
			{
				ObstacleBox part = whole;
				part.halfExtents.x /= static_cast<float>(across);
				part.halfExtents.z /= static_cast<float>(along);
				part.center += turn * Vector3(part.halfExtents.x * static_cast<float>(2 * x - across + 1), 0.0f,
											  part.halfExtents.z * static_cast<float>(2 * z - along + 1));
				parts.push_back(part);
			}
	}

	const auto isSame = [](const ObstacleBox &a, const ObstacleBox &b)
	{
		return glm::distance(a.center, b.center) < 0.02f && glm::distance(a.halfExtents, b.halfExtents) < 0.02f &&
			   std::abs(DeltaAngle(a.yaw, b.yaw)) < 1.0f;
	};
	if (parts.size() == state.boxes.size() &&
		std::equal(parts.begin(), parts.end(), state.boxes.begin(),
				   [&](const ObstacleBox &a, const std::shared_ptr<ObstacleBox> &b) { return isSame(a, *b); }))
		return;
	for (const auto &box : state.boxes)
	{
		box->isActive = false;
		boxes.push_back(box);
	}
	state.boxes.clear();
	for (const ObstacleBox &part : parts)
	{
		state.boxes.push_back(std::make_shared<ObstacleBox>(part));
		boxes.push_back(state.boxes.back());
	}
}

void Navigation::Impl::UpdateObstacles(bool shouldFlush)
{
	for (ObstacleState *state : std::exchange(changedObstacles, {}))
	{
		state->isChanged = false;
		UpdateBoxes(*state);
	}
	if (!mesh)
	{
		boxes.clear();
		return;
	}
	if (boxes.empty() && !isRebuildingTiles)
		return;
	dtTileCache &tiles = mesh->Tiles();
	for (int iteration = 0; shouldFlush || iteration < TilesPerFrame; ++iteration)
	{
		// The tile cache queues only a few dozen requests at a time.
		while (!boxes.empty())
		{
			ObstacleBox &box = *boxes.front();
			dtStatus status = DT_SUCCESS;
			if (box.isActive && !box.reference)
			{
				// Inflate by the agent radius, and by the step height in case the ground lies below the box.
				const NavMeshInput::Settings &settings = mesh->Settings();
				const Vector3 halfExtents =
					box.halfExtents + Vector3(settings.agentRadius, settings.maxStep, settings.agentRadius);
				status = tiles.addBoxObstacle(&box.center.x, &halfExtents.x, glm::radians(box.yaw), &box.reference);
			}
			else if (!box.isActive && box.reference)
				status = tiles.removeObstacle(box.reference);
			if (dtStatusFailed(status) && dtStatusDetail(status, DT_BUFFER_TOO_SMALL))
				break;
			if (dtStatusFailed(status))
				LogWarning("[Navigation] Too many obstacles: agents ignore the one at {}, {}", box.center.x,
						   box.center.z);
			boxes.pop_front();
		}
		bool isDone = false;
		tiles.update(0.0f, &mesh->Polygons(), &isDone);
		isRebuildingTiles = !isDone;
		if (isDone && boxes.empty())
		{
			++version;
			return;
		}
	}
}

void NavigationObstacle::Describe(ClassInfo<NavigationObstacle> &c)
{
	c.Base<Component>();
	c.Field("center", &NavigationObstacle::center);
	c.Field("size", &NavigationObstacle::size);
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
