/*
 * Loads, builds, saves and queries the navigation mesh of the active scene. A scene change leads
 * through LoadFor to SetMesh, the point where a navmesh is replaced and everything derived from
 * the old one is dropped. Builds start from CollectInput, which turns static scene colliders into
 * shapes whose digest tells whether a saved navmesh is still current. Path queries find a start
 * polygon, search a polygon corridor, pull it straight into corners and then move those from the
 * approximate navmesh surface onto the collision geometry. That last step reads the 3D collider
 * space of PhysicsWorld, so the queries update that space first.
 */
#include "engine/physics/navigation/Navigation.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <DetourNode.h>
#include <glm/geometric.hpp>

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

// Sizes an array on the stack in FindPolygonPath. A search that needs more ends with an incomplete
// path.
constexpr int maxPathPolygons = 4096; // polygons
constexpr int maxPathCorners = 2048;
constexpr float maxHeightError = 3.0f; // between the navmesh and the collision geometry
}

void NavigationSettings::Describe(ClassInfo<NavigationSettings> &c)
{
	c.Base<Component>();
	c.Fields<&NavigationSettings::agentRadius, &NavigationSettings::agentHeight, &NavigationSettings::maxSlope,
			 &NavigationSettings::maxStep, &NavigationSettings::cellSize, &NavigationSettings::ignoredLayers>();
}

// --- navmesh

Navigation::Impl::Impl(Application &value) : app(value)
{
	dryGround.setIncludeFlags(DryGround);
	app.scenes.onChanged.Add(nullptr, [this](const std::string &scene) { LoadFor(scene); });
	app.AddFrameCallback(FramePhase::Update,
						 [this]
						 {
							 UpdateObstacles(false);
							 UpdateAgents(app.clock.DeltaTime());
						 });
	// The callback above reports later changes only, so the scene that is already active is loaded
	// here.
	LoadFor(app.scenes.ActiveName());
}

Navigation::Impl::~Impl() = default;

void Navigation::Impl::LoadFor(const std::string &scene)
{
	const std::filesystem::path file = FileOf(app, scene);
	std::error_code error;
	const auto time = std::filesystem::last_write_time(file, error);
	// The write time is part of the key, so a navmesh file rebuilt on disk is read again although
	// its path is the same.
	if (mesh && !error && loaded == std::pair(file, time))
		return; // already loaded: the scene was reloaded, or one of its agents requested it early
	// Dropped before the file is checked, so that a scene without a navmesh doesn't keep the
	// previous scene's.
	SetMesh(nullptr);
	hasWarned = false;
	// A missing file sets the error and is not reported here. RequireMesh warns once something
	// needs a path.
	if (scene.empty() || error)
		return;
	Result<std::unique_ptr<NavigationMesh>> found = NavigationMesh::Load(file);
	if (found)
	{
		SetMesh(std::move(*found));
		// Must follow SetMesh, which clears this key.
		loaded = {file, time};
		return;
	}
	LogWarning("[Navigation] \"{}\" can't be used, {}: pathfinding is disabled in \"{}\"", file.string(),
			   found.Reason(), scene);
	// The cause has just been logged, so RequireMesh stays quiet for this scene.
	hasWarned = true;
}

bool Navigation::Impl::RequireMesh()
{
	// The exchange runs only without a navmesh, which limits the warning to one until LoadFor
	// resets the flag.
	if (!mesh && !std::exchange(hasWarned, true))
		LogWarning(
			"[Navigation] \"{}\" has no navigation mesh, which the program navmesh builds: pathfinding is disabled",
			app.scenes.ActiveName());
	return mesh != nullptr;
}

// Takes null to disable pathfinding. Clears the key of the loaded file as well, so a navmesh that
// was built or loaded by hand gives way to the scene's file at the next LoadFor.
void Navigation::Impl::SetMesh(std::unique_ptr<NavigationMesh> value)
{
	for (AgentState *state : agents)
		MakeIdle(*state);
	// The job must have ended before the crowd and its slots are destroyed below.
	crowdJob.Wait();
	releasedSlots.clear();
	usedSlots = 0;
	pendingCrowdTime = 0.0f;
	crowd = nullptr;
	slots.clear();
	rebuild = {}; // waits for the worker, which reads the old navmesh
	ground.reset();
	mesh = std::move(value);
	loaded = {};
	++version;

	// Carve the existing obstacles into the new navmesh.
	obstaclesByTile.clear();
	dirtyTiles.clear();
	for (ObstacleState *state : obstacles)
		LinkToTiles(*state);
	// Agents were made idle above, but those that still have somewhere to go ask again, now
	// against the new navmesh.
	for (AgentState *state : agents)
		if (state->WantsToMove())
			RequestPath(*state);
}

// Works on any object tree, whether it is the running scene or one built aside by UpdateFile. If
// several roots hold settings, the last one found wins; without any, the defaults apply.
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

	// Sizes are clamped to usable minimums: a cellSize of 0 becomes 0.05, for example. The slope
	// is passed on as it is.
	NavMeshInput ground{{std::max(0.0f, settings->agentRadius), std::max(0.1f, settings->agentHeight),
						 settings->maxSlope, std::max(0.0f, settings->maxStep), std::max(0.05f, settings->cellSize)},
						{},
						{}};
	for (const Collider *collider : colliders)
	{
		// Triggers are not ground, except that those on the water layer mark deep water.
		const bool isWater = collider->IsTrigger() && collider->Self().Layer() == Layers::Water;
		bool isActive = collider->IsEnabled() && (!collider->IsTrigger() || isWater);
		// Activity is checked by hand up to the root, since one inactive parent switches off
		// everything below it.
		for (const SceneObject *object = &collider->Self(); object && isActive; object = object->Parent())
			isActive = object->IsActiveSelf();
		// Anything on a rigid body, agent or obstacle can move, so it must not be baked into the
		// ground. The shift binds before the mask: with only layer 3 ignored, 8 >> 3 & 1 gives 1.
		if (!isActive || ignored >> collider->Self().Layer() & 1 || collider->GetInParents<RigidBody>() ||
			collider->GetInParents<NavigationAgent>() || collider->GetInParents<NavigationObstacle>())
			continue;
		const std::unique_ptr<ColliderState> state = ColliderSpace::Snapshot(*collider);
		// Null for a collider that has no 3D state, which is then skipped.
		const auto *shape = dynamic_cast<const ColliderState3D *>(state.get());
		if (shape && isWater)
		{
			ground.deepWater.push_back(ComputeAabb(shape->shape));
			// Lowering the top leaves ground that is less than WadingDepth under the surface
			// outside the deep box.
			ground.deepWater.back().max.y -= WadingDepth;
		}
		else if (shape)
			ground.shapes.push_back(shape->shape);
	}
	return ground;
}

Navigation::Navigation(Application &app) : impl(std::make_unique<Impl>(app)) {}
// Defined here because unique_ptr needs the complete Impl to delete it.
Navigation::~Navigation() = default;

bool Navigation::HasMesh() const
{
	return impl->mesh != nullptr;
}

bool Navigation::Build()
{
	// The result has two ways to fail: an error, or success with a null navmesh when nothing is
	// walkable. Either way the current navmesh stays in use.
	Result<std::unique_ptr<NavigationMesh>> built = NavigationMesh::Build(Impl::CollectInput(impl->app.scenes.Roots()));
	if (!built || !*built)
	{
		LogWarning("[Navigation] \"{}\" gets no navigation mesh: {}", impl->app.scenes.ActiveName(),
				   built ? "it has no walkable geometry" : built.Reason());
		return false;
	}
	impl->SetMesh(std::move(*built));
	return true;
}

bool Navigation::IsUpToDate() const
{
	// Collects the input of the whole scene again to compare digests, so it is too costly to call
	// every frame.
	return impl->mesh && impl->mesh->Digest() == Impl::CollectInput(impl->app.scenes.Roots()).Digest();
}

// Builds the scene's objects aside, without touching the active scene or its navmesh, and writes
// the result to the file that LoadFor reads.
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
	// The digest stored in the file stands for the input it was built from, so equal digests make
	// a rebuild pointless.
	if (!isForced && NavigationMesh::DigestOf(path) == ground.Digest())
		return Update::NotNeeded;
	const Result<std::unique_ptr<NavigationMesh>> built = NavigationMesh::Build(ground);
	if (!built)
		LogError("[Navigation] \"{}\" gets no navigation mesh: {}", scene, built.Reason());
	std::error_code error;
	// The old file goes, or the scene would load a navmesh that no longer matches its ground. The
	// error argument keeps remove from throwing.
	if (!built || !*built)
		return std::filesystem::remove(path, error), Update::NoGround;
	return (*built)->Save(path) ? Update::Built : Update::Failed;
}

bool Navigation::Save(const std::filesystem::path &file) const
{
	return impl->mesh && impl->mesh->Save(file);
}

// A file that can't be read also removes the navmesh in use, unlike a failed Build.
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
	// A scene "town" maps to scenes/town.navmesh in the content folder.
	return std::filesystem::path(app.content.Files().Folder()) / "scenes" / (scene + ".navmesh");
}

// --- points and paths

dtPolyRef Navigation::Impl::FindPolygon(Vector3 point, float maxDistance, Vector3 &nearest,
										const dtQueryFilter &filter) const
{
	// Written as a negation so that a NaN distance is rejected too. Callers can rely on 0 when
	// there is no navmesh.
	if (!mesh || !IsWithin(point, MaxPosition) || !(maxDistance >= 0.0f))
		return 0;
	// The height gets extra room because the navmesh only approximates the ground. A distance of 2
	// searches 2.01 to each side and 5 up and down, so a hit may be farther away than maxDistance.
	const Vector3 halfExtents(maxDistance + 0.01f, maxDistance + maxHeightError, maxDistance + 0.01f);
	dtPolyRef polygon = 0;
	mesh->Query().findNearestPoly(&point.x, &halfExtents.x, &filter, &polygon, &nearest.x);
	return polygon;
}

Vector3 Navigation::Impl::ProjectToGround(Vector3 point, Vector3 *normal) const
{
	// Pick the highest static surface within step height; lower ones are covered, like the ground under stairs. If
	// there is none, pick the lowest surface above. Rigid bodies are ignored.
	const PhysicsWorld::Impl &space = app.Get<PhysicsWorld>().GetImpl();
	// A vertical line through the point, 6 units long.
	const Aabb column{point - Up * maxHeightError, point + Up * maxHeightError};
	const float reach = point.y + (mesh ? mesh->Settings().maxStep : 0.0f) + 0.1f;
	// Returned unchanged if no surface is found; the normal is then not written.
	Vector3 ground = point;
	bool isFound = false;
	const auto consider = [&](float height, Vector3 up)
	{
		// With the point at height 10 and a step of 0.4, reach is 10.5. Of surfaces at 12, 9 and
		// 10.3, the one at 10.3 wins in whatever order they come; of 12 and 11 alone, 11 does.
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
				// Cast down from the top of the column, so it meets the upper side of the shape
				// first.
				if (const auto hit = RaycastShape(shape, state.bounds, column.max, -Up, 2.0f * maxHeightError))
					consider(hit->point.y, hit->normal);
				return;
			}
			VisitTriangles(shape, column,
						   [&](const Triangle &t)
						   {
							   const Vector3 up = glm::cross(t[1] - t[0], t[2] - t[0]);
							   // Skips triangles that face down or stand upright, which also keeps
							   // the division by up.y below from being one by zero.
							   bool isAbove = up.y > 0.0f;
							   for (std::size_t i = 0; i < 3 && isAbove; ++i)
							   {
								   const Vector3 side = t[(i + 1) % 3] - t[i], to = point - t[i];
								   // Tests in the horizontal plane that the point is on the inner
								   // side of each edge. The small tolerance keeps a point on a
								   // shared edge from slipping between both triangles.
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

// The caller passes a start polygon found with the same filter. Status stays None if no polygon is
// found near the goal or the search yields nothing.
void Navigation::Impl::FindPolygonPath(dtPolyRef from, Vector3 start, Vector3 goal, PolygonPath &found,
									   const dtQueryFilter &filter) const
{
	found.polygons.clear();
	found.start = start;
	found.status = PathStatus::None;
	found.isSearchComplete = true;
	dtPolyRef last = 0;
	bool isNear = true;
	// Widens the search for the goal from 2 to 16, 128 and so on. A goal found only after the
	// first try lies off the navmesh, so the path to it counts as Partial.
	for (float reach = 2.0f; !last && reach < 2.0f * MaxPosition; reach *= 8.0f)
	{
		last = FindPolygon(goal, reach, found.end, filter);
		isNear = reach == 2.0f;
	}
	// Also covers a missing navmesh, for which FindPolygon returns 0, before the query is used
	// below.
	if (!last)
		return;

	const dtNavMeshQuery &query = mesh->Query();
	int count = 0;
	std::array<dtPolyRef, maxPathPolygons> polygons; // not a vector, which would clear them all for every path
	const dtStatus status =
		query.findPath(from, last, &start.x, &found.end.x, &filter, polygons.data(), &count, maxPathPolygons);
	found.polygons.assign(polygons.begin(), polygons.begin() + count);
	if (count == 0)
		return;
	found.status = isNear ? PathStatus::Complete : PathStatus::Partial;
	if (found.polygons.back() == last)
		return;

	found.status = PathStatus::Partial;
	const Vector3 wanted = found.end;
	if (dtStatusDetail(status, DT_OUT_OF_NODES) || dtStatusDetail(status, DT_BUFFER_TOO_SMALL))
	{
		// The search hit a limit, so the goal may still be reachable. The path ends at the point
		// of its last polygon that is closest to the goal.
		found.isSearchComplete = false;
		query.closestPointOnPoly(found.polygons.back(), &wanted.x, &found.end.x, nullptr);
		return;
	}
	// A* exhausted the reachable polygons: end the path on the one closest to the goal.
	const dtNodePool &nodes = *query.getNodePool();
	const dtNode *best = nullptr;
	float bestDistance = InfiniteDistance;
	// The pool still holds the nodes visited by the findPath call above, so no other search may
	// run on this query in between. Its indices start at 1.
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
	// Follows the parent links back to the start, whose parent index 0 yields null, and so
	// collects the path in reverse.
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
	// The polygon search uses a box with extra height and the projection moves the point again, so
	// the real distance is checked last.
	if (glm::distance(nearest, position) > maxDistance)
		return std::nullopt;
	return nearest;
}

PathStatus Navigation::FindPath(Vector3 from, Vector3 to, std::vector<Vector3> &corners, bool entersDeepWater) const
{
	corners.clear();
	if (!impl->RequireMesh())
		return PathStatus::None;
	const dtQueryFilter &filter = impl->Filter(entersDeepWater);
	Vector3 start;
	const dtPolyRef first = impl->FindPolygon(from, 2.0f, start, filter);
	if (!first)
		return PathStatus::None;
	// A buffer shared between calls to save allocations; its content lasts only until the next
	// path is searched.
	Impl::PolygonPath &path = impl->path;
	impl->FindPolygonPath(first, start, to, path, filter);
	if (path.status == PathStatus::None)
		return path.status;
	// Detour writes plain floats into the vector, so it needs its full size beforehand and is cut
	// to the real count afterwards.
	corners.resize(maxPathCorners);
	int count = 0;
	impl->mesh->Query().findStraightPath(&start.x, &path.end.x, path.polygons.data(),
										 static_cast<int>(path.polygons.size()), &corners[0].x, nullptr, nullptr,
										 &count, maxPathCorners);
	corners.resize(static_cast<std::size_t>(count));
	impl->app.Get<PhysicsWorld>().GetImpl().Update();
	// The corners lie on the navmesh, which can float above or sink below the visible ground.
	for (Vector3 &corner : corners)
		corner = impl->ProjectToGround(corner);
	return path.status;
}

bool Navigation::IsWayStraight(Vector3 from, Vector3 to) const
{
	Vector3 start, normal;
	// Returns 0 without a navmesh, and the && below then skips the query.
	const dtPolyRef polygon = impl->FindPolygon(from, 2.0f, start);
	float wall = 0.0f; // the fraction of the way at which one stops it
	return polygon &&
		   dtStatusSucceed(impl->mesh->Query().raycast(polygon, &start.x, &to.x, &impl->anyGround, &wall, &normal.x,
													   nullptr, nullptr, 0)) &&
		   wall > 1.0f;
}

void Navigation::FlushObstacles()
{
	// The frame callback makes the same call with false.
	impl->UpdateObstacles(true);
}
}
