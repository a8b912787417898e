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
#include "engine/physics/navigation/NavigationInner.h"
#include "engine/physics/navigation/NavigationSettings.h"

namespace Talvaro
{

namespace
{

constexpr int LongestWay = 4096; // polygons
constexpr int MostCorners = 2048;
constexpr int TilesPerFrame = 4;      // cut anew: each takes about half a millisecond
constexpr float FlatnessError = 3.0f; // between the mesh and the ground

// The box around a solid that stands upright.
Barrier BarrierOf(const Solid &solid)
{
	Barrier barrier;
	if (solid.kind == Solid::Kind::Box && std::abs((solid.rotation * Up).y) > 0.99f)
	{
		const Vector3 forward = solid.rotation * Forward;
		barrier.center = solid.center;
		barrier.half = solid.half;
		barrier.yaw = glm::degrees(std::atan2(forward.x, forward.z));
		return barrier;
	}
	const Bounds bounds = BoundsOf(solid);
	barrier.center = bounds.Center();
	barrier.half = bounds.Size() * 0.5f;
	return barrier;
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

// --- the mesh

Navigation::Inner::Inner(Application &value) : app(value)
{
	app.scenes.onChanged.Add(nullptr, [this](const std::string &scene) { LoadFor(scene); });
	app.AddWork(FramePart::Frame,
				[this]
				{
					UpdateBlocks(false);
					UpdateAgents(app.clock.DeltaTime());
				});
	LoadFor(app.scenes.ActiveName());
}

Navigation::Inner::~Inner() = default;

void Navigation::Inner::LoadFor(const std::string &scene)
{
	const std::filesystem::path file = FileOf(app, scene);
	std::error_code error;
	const auto time = std::filesystem::last_write_time(file, error);
	if (mesh && !error && loaded == std::pair(file, time))
		return; // the same scene again, or an agent of it asked before it was complete
	Take(nullptr);
	hasWarned = false;
	if (scene.empty() || error)
		return;
	Result<std::unique_ptr<NavigationMesh>> found = NavigationMesh::Load(file);
	if (found)
	{
		Take(std::move(*found));
		loaded = {file, time};
		return;
	}
	LogWarning("[Navigation] \"{}\" can't be used, {}: nobody finds a way in \"{}\"", file.string(), found.Reason(),
			   scene);
	hasWarned = true;
}

bool Navigation::Inner::NeedsMesh()
{
	if (!mesh && !std::exchange(hasWarned, true))
		LogWarning("[Navigation] \"{}\" has no navigation mesh, which the program navmesh builds: nobody finds a way",
				   app.scenes.ActiveName());
	return mesh != nullptr;
}

void Navigation::Inner::Take(std::unique_ptr<NavigationMesh> value)
{
	for (AgentState *state : agents)
		Rest(*state);
	crowd = nullptr;
	places.clear();
	mesh = std::move(value);
	loaded = {};
	++version;

	// What is blocked is blocked in the new mesh, too.
	barriers.clear();
	isCutting = false;
	for (BlockState *state : blocks)
	{
		state->barriers.clear();
		MakeBarriers(*state);
	}
	for (AgentState *state : agents)
		if (state->WantsToWalk())
			Ask(*state);
}

NavigationGround Navigation::Inner::ReadGround(std::span<SceneObject *const> roots)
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

	NavigationGround ground{{std::max(0.0f, settings->agentRadius), std::max(0.1f, settings->agentHeight),
							 settings->maxSlope, std::max(0.0f, settings->maxStep),
							 std::max(0.05f, settings->cellSize)},
							{}};
	for (const Collider *collider : colliders)
	{
		bool isActive = collider->IsEnabled() && !collider->IsTrigger();
		for (const SceneObject *object = &collider->Self(); object && isActive; object = object->Parent())
			isActive = object->IsActiveSelf();
		if (!isActive || ignored >> collider->Self().Layer() & 1 || collider->GetInParents<RigidBody>() ||
			collider->GetInParents<NavigationAgent>() || collider->GetInParents<NavigationBlock>())
			continue;
		const std::unique_ptr<ColliderState> state = ColliderSpace::Read(*collider);
		if (const auto *solid = dynamic_cast<const SolidState *>(state.get()))
			ground.solids.push_back(solid->solid);
	}
	return ground;
}

Navigation::Navigation(Application &app) : inner(std::make_unique<Inner>(app)) {}
Navigation::~Navigation() = default;

bool Navigation::HasMesh() const
{
	return inner->mesh != nullptr;
}

bool Navigation::Build()
{
	std::unique_ptr<NavigationMesh> mesh = NavigationMesh::Build(Inner::ReadGround(inner->app.scenes.Roots()));
	if (!mesh)
	{
		LogWarning("[Navigation] \"{}\" has no ground to walk on: it gets no navigation mesh",
				   inner->app.scenes.ActiveName());
		return false;
	}
	inner->Take(std::move(mesh));
	return true;
}

bool Navigation::IsUpToDate() const
{
	return inner->mesh && inner->mesh->Digest() == Inner::ReadGround(inner->app.scenes.Roots()).Digest();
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
	const NavigationGround ground = Inner::ReadGround(whole->Children());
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
	return inner->mesh && inner->mesh->Save(file);
}

bool Navigation::Load(const std::filesystem::path &file)
{
	Result<std::unique_ptr<NavigationMesh>> loaded = NavigationMesh::Load(file);
	if (!loaded)
		LogWarning("[Navigation] \"{}\" can't be used, {}: nobody finds a way", file.string(), loaded.Reason());
	inner->Take(loaded ? std::move(*loaded) : nullptr);
	return HasMesh();
}

std::filesystem::path Navigation::FileOf(const Application &app, const std::string &scene)
{
	return app.content.Files().Folder() / "scenes" / (scene + ".navmesh");
}

// --- points and paths

dtPolyRef Navigation::Inner::FindPolygon(Vector3 point, float reach, Vector3 &nearest) const
{
	if (!mesh || !IsWithin(point, LargestPosition) || !(reach >= 0.0f))
		return 0;
	const Vector3 half(reach + 0.01f, reach + FlatnessError, reach + 0.01f);
	dtPolyRef polygon = 0;
	mesh->Query().findNearestPoly(&point.x, &half.x, &filter, &polygon, &nearest.x);
	return polygon;
}

Vector3 Navigation::Inner::OnGround(Vector3 point, Vector3 *normal) const
{
	// The highest upper side of a standing collider that a step leads up to: what lies below it is buried, such as the
	// ground under stairs. Where there is none, the lowest one above. Bodies are no ground.
	const PhysicsWorld::Inner &space = app.Get<PhysicsWorld>().GetInner();
	const Bounds column{point - Up * FlatnessError, point + Up * FlatnessError};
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
	space.Visit(column, space.GroundLayers(), true, false,
				[&](ColliderState &state)
				{
					if (!state.isGround)
						return;
					const Solid &solid = static_cast<SolidState &>(state).solid;
					if (solid.kind != Solid::Kind::Mesh)
					{
						if (const auto hit = RayAgainst(solid, state.bounds, column.max, -Up, 2.0f * FlatnessError))
							consider(hit->point.y, hit->normal);
						return;
					}
					VisitTriangles(solid, column,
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
										   consider(t[0].y -
														((point.x - t[0].x) * up.x + (point.z - t[0].z) * up.z) / up.y,
													Normalized(up));
									   return true;
								   });
				});
	return ground;
}

void Navigation::Inner::FindWay(dtPolyRef from, Vector3 start, Vector3 goal, Way &found) const
{
	found.polygons.clear();
	found.start = start;
	found.to = PathEnd::None;
	found.isWhole = true;
	dtPolyRef last = 0;
	bool isNear = true;
	for (float reach = 2.0f; !last && reach < 2.0f * LargestPosition; reach *= 8.0f)
	{
		last = FindPolygon(goal, reach, found.end);
		isNear = reach == 2.0f;
	}
	if (!last)
		return;

	const dtNavMeshQuery &query = mesh->Query();
	int count = 0;
	found.polygons.resize(LongestWay);
	const dtStatus status =
		query.findPath(from, last, &start.x, &found.end.x, &filter, found.polygons.data(), &count, LongestWay);
	found.polygons.resize(static_cast<std::size_t>(count));
	if (count == 0)
		return;
	found.to = isNear ? PathEnd::Destination : PathEnd::Nearest;
	if (found.polygons.back() == last)
		return;

	found.to = PathEnd::Nearest;
	const Vector3 wanted = found.end;
	if (dtStatusDetail(status, DT_OUT_OF_NODES) || dtStatusDetail(status, DT_BUFFER_TOO_SMALL))
	{
		found.isWhole = false;
		query.closestPointOnPoly(found.polygons.back(), &wanted.x, &found.end.x, nullptr);
		return;
	}
	// The search has seen all that can be reached: the nearest of it is the end.
	const dtNodePool &nodes = *query.getNodePool();
	const dtNode *best = nullptr;
	float bestDistance = AnyDistance;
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
	if (!inner->FindPolygon(position, maxDistance, nearest))
		return std::nullopt;
	inner->app.Get<PhysicsWorld>().GetInner().Update();
	nearest = inner->OnGround(nearest);
	if (glm::distance(nearest, position) > maxDistance)
		return std::nullopt;
	return nearest;
}

PathEnd Navigation::FindPath(Vector3 from, Vector3 to, std::vector<Vector3> &corners) const
{
	corners.clear();
	if (!inner->NeedsMesh())
		return PathEnd::None;
	Vector3 start;
	const dtPolyRef first = inner->FindPolygon(from, 2.0f, start);
	if (!first)
		return PathEnd::None;
	Inner::Way &way = inner->way;
	inner->FindWay(first, start, to, way);
	if (way.to == PathEnd::None)
		return way.to;
	corners.resize(MostCorners);
	int count = 0;
	inner->mesh->Query().findStraightPath(&start.x, &way.end.x, way.polygons.data(),
										  static_cast<int>(way.polygons.size()), &corners[0].x, nullptr, nullptr,
										  &count, MostCorners);
	corners.resize(static_cast<std::size_t>(count));
	inner->app.Get<PhysicsWorld>().GetInner().Update();
	for (Vector3 &corner : corners)
		corner = inner->OnGround(corner);
	return way.to;
}

void Navigation::FinishBlocks()
{
	inner->UpdateBlocks(true);
}

// --- blocks

void BlockState::ObjectChanged(SceneObject &, ObjectChange)
{
	if (!isChanged)
		navigation.changedBlocks.push_back(this);
	isChanged = true;
}

void Navigation::Inner::AddBlock(BlockState &state)
{
	blocks.push_back(&state);
	// Its colliders may be set up after it: they count from the next frame on.
	state.isChanged = true;
	changedBlocks.push_back(&state);
}

void Navigation::Inner::RemoveBlock(BlockState &state)
{
	std::erase(blocks, &state);
	std::erase(changedBlocks, &state);
	for (const auto &barrier : state.barriers)
	{
		barrier->isWanted = false;
		barriers.push_back(barrier);
	}
	state.barriers.clear();
}

void Navigation::Inner::MakeBarriers(BlockState &state)
{
	std::vector<Barrier> wanted;
	const NavigationBlock &block = state.block;
	const SceneObject &object = block.Self();
	if (block.size != Zero)
	{
		const Vector3 half = glm::abs(block.size * object.Scale()) * 0.5f;
		wanted.push_back(BarrierOf(MakeBox(object.ToWorld(block.center), half, object.Rotation())));
	}
	else
	{
		app.Get<PhysicsWorld>().GetInner().Update();
		for (const Collider *collider : object.GetAllInChildren<Collider>())
			if (const ColliderState *solid = ColliderSpace::StateOf(*collider);
				solid && solid->isSound && !solid->isTrigger && solid->space == &app.Get<PhysicsWorld>().GetInner())
				wanted.push_back(BarrierOf(static_cast<const SolidState *>(solid)->solid));
	}

	// A box may reach into eight tiles at most: long ones are cut.
	const float longest = mesh ? mesh->TileSize() * 0.5f : 5.0f;
	std::vector<Barrier> parts;
	for (const Barrier &whole : wanted)
	{
		if (!IsWithin(whole.center, LargestPosition) || !IsWithin(whole.half, 1000.0f))
			continue;
		const int across = std::max(1, static_cast<int>(std::ceil(whole.half.x / longest)));
		const int along = std::max(1, static_cast<int>(std::ceil(whole.half.z / longest)));
		const Quaternion turn = FromEuler({0.0f, whole.yaw, 0.0f});
		for (int x = 0; x < across; ++x)
			for (int z = 0; z < along; ++z)
			{
				Barrier part = whole;
				part.half.x /= static_cast<float>(across);
				part.half.z /= static_cast<float>(along);
				part.center += turn * Vector3(part.half.x * static_cast<float>(2 * x - across + 1), 0.0f,
											  part.half.z * static_cast<float>(2 * z - along + 1));
				parts.push_back(part);
			}
	}

	const auto isSame = [](const Barrier &a, const Barrier &b)
	{
		return glm::distance(a.center, b.center) < 0.02f && glm::distance(a.half, b.half) < 0.02f &&
			   std::abs(DeltaAngle(a.yaw, b.yaw)) < 1.0f;
	};
	if (parts.size() == state.barriers.size() &&
		std::equal(parts.begin(), parts.end(), state.barriers.begin(),
				   [&](const Barrier &a, const std::shared_ptr<Barrier> &b) { return isSame(a, *b); }))
		return;
	for (const auto &barrier : state.barriers)
	{
		barrier->isWanted = false;
		barriers.push_back(barrier);
	}
	state.barriers.clear();
	for (const Barrier &part : parts)
	{
		state.barriers.push_back(std::make_shared<Barrier>(part));
		barriers.push_back(state.barriers.back());
	}
}

void Navigation::Inner::UpdateBlocks(bool isAll)
{
	for (BlockState *state : std::exchange(changedBlocks, {}))
	{
		state->isChanged = false;
		MakeBarriers(*state);
	}
	if (!mesh)
	{
		barriers.clear();
		return;
	}
	if (barriers.empty() && !isCutting)
		return;
	dtTileCache &tiles = mesh->Tiles();
	for (int round = 0; isAll || round < TilesPerFrame; ++round)
	{
		// The cache takes a few dozen wishes at a time.
		while (!barriers.empty())
		{
			Barrier &barrier = *barriers.front();
			dtStatus status = DT_SUCCESS;
			if (barrier.isWanted && !barrier.reference)
			{
				// The mesh is for the middle of a walker; the ground may lie a little below the wall's foot.
				const NavigationGround::Settings &settings = mesh->Settings();
				const Vector3 half =
					barrier.half + Vector3(settings.agentRadius, settings.maxStep, settings.agentRadius);
				status =
					tiles.addBoxObstacle(&barrier.center.x, &half.x, glm::radians(barrier.yaw), &barrier.reference);
			}
			else if (!barrier.isWanted && barrier.reference)
				status = tiles.removeObstacle(barrier.reference);
			if (dtStatusFailed(status) && dtStatusDetail(status, DT_BUFFER_TOO_SMALL))
				break;
			if (dtStatusFailed(status))
				LogWarning("[Navigation] There are too many blocks: walkers go through one at {}, {}", barrier.center.x,
						   barrier.center.z);
			barriers.pop_front();
		}
		bool isDone = false;
		tiles.update(0.0f, &mesh->Polygons(), &isDone);
		isCutting = !isDone;
		if (isDone && barriers.empty())
		{
			++version;
			return;
		}
	}
}

void NavigationBlock::Describe(ClassInfo<NavigationBlock> &c)
{
	c.Base<Component>();
	c.Field("center", &NavigationBlock::center);
	c.Field("size", &NavigationBlock::size);
}

NavigationBlock::NavigationBlock() = default;
NavigationBlock::~NavigationBlock() = default;

void NavigationBlock::OnEnable()
{
	Navigation::Inner &navigation = App().Get<Navigation>().GetInner();
	state = std::make_unique<BlockState>(*this, navigation);
	Self().Watch(*state);
	navigation.AddBlock(*state);
}

void NavigationBlock::OnDisable()
{
	if (!state)
		return;
	Self().Unwatch(*state);
	state->navigation.RemoveBlock(*state);
	state = nullptr;
}

}
