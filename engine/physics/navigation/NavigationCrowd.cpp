/*
 * Moves agents along the navmesh with a Detour crowd and keeps their objects in step with it. A
 * destination puts an agent into a request queue; PlanPaths turns requests into path corridors
 * within a node budget, the crowd is stepped, and SyncFromCrowd writes the outcome to the object
 * and detects arrival. Idle agents wait in a spatial hash and join the crowd while a moving agent
 * is near. With many moving agents the step runs on a worker and its results are applied in the
 * next update, so the crowd may be touched only after crowdJob.Wait(). UpdateAgents fixes the
 * order of these stages.
 */
#include <algorithm>
#include <cmath>

#include <DetourCommon.h>
#include <DetourNode.h>
#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/object/Prefetch.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationImpl.h"

namespace Talvaro
{

namespace
{

constexpr int initialCrowdCapacity = 256;
constexpr float crowdRadius = 1.0f;              // the dtCrowd finds neighbours in a grid of three times this
constexpr int nodesPerFrame = 8000;              // A* node budget: about two milliseconds
constexpr std::size_t maxCorridorPolygons = 255; // polygons in a crowd agent's path corridor
constexpr unsigned char dryGroundFilter = 1;     // index in the crowd
constexpr float maxCrowdStep = 0.1f;             // seconds per crowd update
constexpr std::size_t largeCrowd = 128;          // moving agents, from which on a worker updates them
constexpr float arrivalDistance = 0.1f;          // from the destination
constexpr float maxStallTime = 1.0f;             // seconds without progress near a crowded destination

constexpr float cellSize = 4.0f; // of the spatial hash of idle agents
// In frames. It must stay below idleCrowdFrames, or idle neighbours would drop out of the crowd
// between two scans.
constexpr std::uint32_t neighbourScanInterval = 8;
constexpr std::uint32_t groundSampleInterval = 3;
constexpr std::uint32_t idleCrowdFrames = 60;

// Packs both cell indices into one key. The cast of z to unsigned keeps a negative z from
// spreading its sign bits over x: (1, -1) gives 0x00000001FFFFFFFF.
std::int64_t CellOf(int x, int z)
{
	return static_cast<std::int64_t>(x) << 32 | static_cast<std::uint32_t>(z);
}

int CellAt(float coordinate)
{
	return static_cast<int>(std::floor(coordinate / cellSize));
}

// Copies what SyncFromCrowd needs out of the Detour agent, so that the main thread needn't read
// the crowd. The remaining distance is set only if the corners reach the end of the path and the
// corridor ends at the target polygon; otherwise the known corners are just a part of the way.
CrowdResult ResultOf(const dtCrowdAgent &agent)
{
	CrowdResult result{{agent.npos[0], agent.npos[1], agent.npos[2]},
					   {agent.vel[0], agent.vel[1], agent.vel[2]},
					   std::nullopt,
					   agent.state == DT_CROWDAGENT_STATE_WALKING,
					   agent.targetState == DT_CROWDAGENT_TARGET_VALID,
					   agent.nneis == 0};
	const bool isEndVisible = agent.ncorners == 0 || agent.cornerFlags[agent.ncorners - 1] & DT_STRAIGHTPATH_END;
	if (!isEndVisible || agent.corridor.getLastPoly() != agent.targetRef)
		return result;
	// Sums the legs in the ground plane: corners after 3 m and another 2 m give 5 m. No corners
	// means 0.
	result.remaining = 0.0f;
	const float *from = agent.npos;
	for (int i = 0; i < agent.ncorners; ++i)
	{
		*result.remaining += dtVdist2D(from, agent.cornerVerts + i * 3);
		from = agent.cornerVerts + i * 3;
	}
	return result;
}
}

// Notes that something else moved the object, for ReplanMovedAgents. The agent's own writes are
// ignored through isWritingPose, and wasMoved keeps the agent from being listed twice.
void AgentState::ObjectChanged(SceneObject &, ObjectChange change)
{
	if (change != ObjectChange::Transform || isWritingPose || wasMoved)
		return;
	wasMoved = true;
	navigation.moved.push_back(this);
}

// --- idle agents

void Navigation::Impl::SetIdle(AgentState &state, bool value)
{
	// Calling this with true for an agent that is already idle moves it to the cell of its current
	// position. Positions beyond MaxPosition stay out of the hash.
	const Vector3 position = state.object.Position();
	const bool isIdle = value && IsWithin(position, MaxPosition);
	const std::int64_t cell = isIdle ? CellOf(CellAt(position.x), CellAt(position.z)) : state.cell;
	if (state.isIdle == isIdle && state.cell == cell)
		return;
	if (state.isIdle)
	{
		// state.cell still names the old cell here, so it must not be overwritten before the
		// removal. Emptied cells are erased to keep the map from growing as agents wander.
		auto &list = idleAgents[state.cell];
		std::erase(list, &state);
		if (list.empty())
			idleAgents.erase(state.cell);
	}
	if (isIdle)
		idleAgents[cell].push_back(&state);
	state.isIdle = isIdle;
	state.cell = cell;
}

// Brings idle agents around a moving one into the crowd, so that it steers around them. With 4 m
// cells, a position of x = 5 searches cells 0 to 2, from 0 to 12 m.
void Navigation::Impl::AddIdleNeighbours(const AgentState &state)
{
	const Vector3 position = state.agent.Position();
	for (int x = CellAt(position.x - cellSize); x <= CellAt(position.x + cellSize); ++x)
		for (int z = CellAt(position.z - cellSize); z <= CellAt(position.z + cellSize); ++z)
		{
			const auto found = idleAgents.find(CellOf(x, z));
			if (found == idleAgents.end())
				continue;
			for (AgentState *other : found->second)
			{
				// Renewed at each scan, also for those already in the crowd; ApplyCrowdStep
				// removes them once this has passed.
				other->inCrowdUntil = frame + idleCrowdFrames;
				Vector3 nearest;
				if (other->slot >= 0)
					continue;
				if (const dtPolyRef polygon = FindPolygon(other->agent.Position(), other->agent.radius, nearest))
					AddToCrowd(*other, polygon, nearest);
			}
		}
}

// --- crowd

void Navigation::Impl::SetParameters(const AgentState &state)
{
	// Copies the component's settings into the crowd, clamped to ranges that it can work with. It
	// runs again for each moving agent in ApplyCrowdStep, which is how changed settings take
	// effect. An agent without a path gets no update flags. With a radius of 0.5, avoidance ends 1
	// m before the destination.
	const NavigationAgent &agent = state.agent;
	dtCrowdAgentParams wanted{};
	wanted.radius = std::clamp(agent.radius, 0.05f, 10.0f);
	wanted.height = std::clamp(agent.height, 0.1f, 100.0f);
	wanted.maxAcceleration = std::clamp(agent.acceleration, 0.0f, MaxSpeed);
	wanted.maxSpeed = std::clamp(agent.speed, 0.0f, MaxSpeed);
	wanted.collisionQueryRange = wanted.radius * 8.0f;
	wanted.pathOptimizationRange = wanted.radius * 30.0f;
	wanted.separationWeight = 1.0f;
	wanted.queryFilterType = agent.entersDeepWater ? 0 : dryGroundFilter;
	// No avoidance on the final approach: the destination may be at the very edge of the navmesh. A lone agent needs
	// none, since its path keeps clear of the edges; avoiding those on both sides would hold it in a narrow gap.
	const bool avoids = agent.avoidance == Avoidance::Medium && state.remaining > agent.radius * 2.0f && !state.isAlone;
	if (state.isFollowingPath)
		wanted.updateFlags =
			DT_CROWD_ANTICIPATE_TURNS | DT_CROWD_OPTIMIZE_VIS | (avoids ? DT_CROWD_OBSTACLE_AVOIDANCE : 0);
	crowd->getEditableAgent(state.slot)->params = wanted;
}

// Gives an agent without a slot a place in the crowd, standing still on the given polygon;
// PlanPath then sets it walking. May replace the whole crowd, so callers must not keep slots or
// Detour agents across the call.
bool Navigation::Impl::AddToCrowd(AgentState &state, dtPolyRef polygon, Vector3 nearest)
{
	// Must come first: usedSlots no longer counts released slots, but the crowd still holds them.
	// It also keeps old slot numbers from being applied to a new crowd.
	FreeReleasedSlots();
	if (!crowd || usedSlots == slots.size())
	{
		// A dtCrowd can't grow: replace it with one twice the size, and let the moving agents replan.
		const std::size_t size = std::max<std::size_t>(initialCrowdCapacity, slots.size() * 2);
		// The other agents lose their slots. Those that were moving queue for a new path, while
		// idle ones come back with a later neighbour scan. A full crowd of 256 is followed by one
		// of 512.
		const auto before = std::exchange(slots, {});
		usedSlots = 0;
		for (AgentState *other : before)
			if (other)
			{
				other->slot = -1;
				if (std::exchange(other->isFollowingPath, false))
					RequestPath(*other);
			}
		crowd.reset(dtAllocCrowd());
		if (!crowd->init(static_cast<int>(size), crowdRadius, &mesh->Polygons()))
		{
			crowd = nullptr;
			return false;
		}
		// SetParameters leaves the avoidance type at zero, so this preset applies to the agents
		// here.
		dtObstacleAvoidanceParams medium = *crowd->getObstacleAvoidanceParams(0);
		medium.adaptiveDivs = 5;
		medium.adaptiveRings = 2;
		medium.adaptiveDepth = 2;
		crowd->setObstacleAvoidanceParams(0, &medium);
		*crowd->getEditableFilter(dryGroundFilter) = Filter(false);
		slots.resize(size);
		results.resize(size);
	}
	const dtCrowdAgentParams none{};
	state.slot = crowd->addAgent(&nearest.x, &none);
	if (state.slot < 0)
		return false;
	slots[static_cast<std::size_t>(state.slot)] = &state;
	++usedSlots;
	state.crowdPosition = nearest;
	dtCrowdAgent &crowdAgent = *crowd->getEditableAgent(state.slot);
	// Uses the polygon and position that the caller found, in place of addAgent's own lookup.
	crowdAgent.corridor.reset(polygon, &nearest.x);
	crowdAgent.boundary.reset();
	crowdAgent.state = DT_CROWDAGENT_STATE_INVALID; // others avoid it, but don't push it
	dtVcopy(crowdAgent.npos, &nearest.x);
	SetParameters(state);
	return true;
}

// The slot is given up at once, but the Detour agent is removed later by FreeReleasedSlots, since
// a worker may be stepping the crowd right now.
void Navigation::Impl::RemoveFromCrowd(AgentState &state)
{
	if (state.slot < 0)
		return;
	releasedSlots.push_back(state.slot);
	slots[static_cast<std::size_t>(state.slot)] = nullptr;
	--usedSlots;
	state.slot = -1;
}

// Call only while no crowd job is running.
void Navigation::Impl::FreeReleasedSlots()
{
	for (const int slot : releasedSlots)
		crowd->removeAgent(slot);
	releasedSlots.clear();
}

void Navigation::Impl::AddAgent(AgentState &state)
{
	state.index = static_cast<std::int32_t>(agents.size());
	agents.push_back(&state);
	app.Get<PhysicsWorld>().GetImpl().MarkBodyChanged(state.agent.Self()); // its colliders aren't static
	SetIdle(state, true);
	if (state.WantsToMove())
		RequestPath(state);
}

// The state is destroyed right after this, so it must leave every list that points to it.
void Navigation::Impl::RemoveAgent(AgentState &state)
{
	RemoveFromCrowd(state);
	SetIdle(state, false);
	if (state.isQueued)
		std::erase(pathRequests, &state);
	if (state.wasMoved)
		std::erase(moved, &state);
	// Fills the gap with the last agent. This also works if the state is itself the last one.
	agents.back()->index = state.index;
	agents[static_cast<std::size_t>(state.index)] = agents.back();
	agents.pop_back();
	app.Get<PhysicsWorld>().GetImpl().MarkBodyChanged(state.agent.Self());
}

// An agent is queued once, however often its destination changes; PlanPath reads the destination
// when its turn comes, so the latest one counts.
void Navigation::Impl::RequestPath(AgentState &state)
{
	if (state.isQueued)
		return;
	state.isQueued = true;
	pathRequests.push_back(&state);
}

// Leaves the destination to the caller, and a queued request in the queue: PlanPaths drops that if
// the agent no longer wants to move.
void Navigation::Impl::MakeIdle(AgentState &state)
{
	RemoveFromCrowd(state);
	state.isFollowingPath = false;
	state.agent.velocity = Zero;
	SetIdle(state, true);
}

// A partial path counts as invalid, because the change of the navmesh may have opened the way.
// Otherwise it is enough that the corridor's polygons still exist; rebuilding a tile invalidates
// its references.
bool Navigation::Impl::IsPathValid(const AgentState &state) const
{
	if (!state.isFollowingPath || state.isPathPartial)
		return false;
	const dtPathCorridor &corridor = crowd->getAgent(state.slot)->corridor;
	return std::all_of(corridor.getPath(), corridor.getPath() + corridor.getPathCount(),
					   [&](dtPolyRef polygon) { return mesh->Polygons().isValidPolyRef(polygon); });
}

void Navigation::Impl::PlanPath(AgentState &state)
{
	// Set even if the search fails, so that the agent isn't planned again until the navmesh
	// changes or something else requests it.
	state.pathVersion = version;
	state.isPathPartial = true; // unless a path is found
	Vector3 start = state.agent.Position();
	dtPolyRef first = 0;
	// An agent in the crowd continues from its position there, unless its polygon has been
	// rebuilt.
	if (state.slot >= 0)
	{
		const dtCrowdAgent &crowdAgent = *crowd->getAgent(state.slot);
		first = crowdAgent.corridor.getFirstPoly();
		start = {crowdAgent.npos[0], crowdAgent.npos[1], crowdAgent.npos[2]};
		if (!mesh->Polygons().isValidPolyRef(first))
			first = 0;
	}
	if (!first)
	{
		// Searches around the object instead, within 2 m for a radius of 0.5.
		RemoveFromCrowd(state);
		first = FindPolygon(state.agent.Position(), state.agent.radius * 2.0f + 1.0f, start,
							Filter(state.agent.entersDeepWater));
	}
	path.status = PathStatus::None;
	if (first)
		FindPolygonPath(first, start, *state.agent.destination, path, Filter(state.agent.entersDeepWater));
	if (path.status == PathStatus::None)
		return MakeIdle(state);

	// The corridor holds only the start of a long path; the rest is requested when it runs out.
	const dtPolyRef last = path.polygons.back();
	// Arriving at the end of a truncated path requests the next part. One that leads 1 m or less
	// from the start doesn't count as truncated, so an agent that gets no further isn't sent
	// searching over and over.
	const bool isPathTruncated = !path.isSearchComplete && glm::distance(start, path.end) > 1.0f;
	const std::size_t count = std::min(path.polygons.size(), maxCorridorPolygons);
	if (count < path.polygons.size())
	{
		// The end must lie on the last polygon that is kept. Of 300 polygons, 255 remain, and the
		// end becomes the point of the 255th that is closest to the former end.
		const Vector3 wanted = path.end;
		mesh->Query().closestPointOnPoly(path.polygons[count - 1], &wanted.x, &path.end.x, nullptr);
	}

	if (!std::exchange(state.isFollowingPath, true))
		++movingCount;
	state.groundNormal = Zero; // not known yet
	if (state.slot < 0 && !AddToCrowd(state, first, start))
		return MakeIdle(state);
	SetIdle(state, false);
	dtCrowdAgent &crowdAgent = *crowd->getEditableAgent(state.slot);
	// Hands the finished path to the crowd and marks the target as valid, so that Detour doesn't
	// search for itself.
	crowdAgent.corridor.setCorridor(&path.end.x, path.polygons.data(), static_cast<int>(count));
	crowdAgent.boundary.reset();
	crowdAgent.state = DT_CROWDAGENT_STATE_WALKING;
	crowdAgent.partial = false;
	// The last polygon of the whole path, even if the corridor was cut. ResultOf then reports no
	// remaining distance at the cut, so it isn't taken for the destination.
	crowdAgent.targetRef = last;
	dtVcopy(crowdAgent.targetPos, &path.end.x);
	crowdAgent.targetPathqRef = DT_PATHQ_INVALID;
	crowdAgent.targetReplan = false;
	crowdAgent.targetReplanTime = 0.0f;
	crowdAgent.targetState = DT_CROWDAGENT_TARGET_VALID;
	state.isPathPartial = path.status == PathStatus::Partial && !isPathTruncated;
	state.isPathTruncated = isPathTruncated;
	state.remaining = InfiniteDistance;
	state.stallTime = 0.0f;
	state.isAlone = false;
	SetParameters(state);
}

// Writes one crowd result to the object, then decides whether the agent has arrived. It may make
// the agent idle or take its slot, so the caller must check isFollowingPath afterwards.
void Navigation::Impl::SyncFromCrowd(AgentState &state, const CrowdResult &result, float deltaTime)
{
	NavigationAgent &agent = state.agent;
	SceneObject &object = state.object;
	if (!result.isOnMesh)
	{
		RemoveFromCrowd(state);
		state.isFollowingPath = false;
		return RequestPath(state);
	}
	// Detour drops the valid target when it wants a replan, for instance near the end of a cut
	// corridor.
	if (!result.hasTarget)
		RequestPath(state);
	state.isAlone = result.isAlone;

	const Vector3 before = object.Position();
	// Height comes from the ground, not from the crowd. Between samples it follows the last plane:
	// with a normal of (-0.6, 0.8, 0), a step of 0.4 m along x raises the agent by 0.3 m. Adding
	// the slot to the frame number spreads the samples over three frames.
	Vector3 position(result.position.x, before.y, result.position.z);
	// ReplanMovedAgents compares the object with this to tell whether it was moved from outside.
	state.crowdPosition = position;
	// Sample the ground every few frames and extrapolate along its plane in between.
	if ((frame + static_cast<std::uint32_t>(state.slot)) % groundSampleInterval != 0 && state.groundNormal.y > 0.5f)
		position.y -=
			((position.x - before.x) * state.groundNormal.x + (position.z - before.z) * state.groundNormal.z) /
			state.groundNormal.y;
	else
	{
		// Too far off to be the same floor, so the projection starts from the navmesh's height.
		if (std::abs(before.y - result.position.y) > 2.0f)
			position.y = result.position.y;
		state.groundNormal = Up;
		position = ProjectToGround(position, &state.groundNormal);
	}
	agent.velocity = {result.velocity.x, 0.0f, result.velocity.z};
	const float speed = glm::length(agent.velocity);
	Quaternion rotation = object.Rotation();
	if (agent.updatesRotation && speed > 0.1f)
	{
		// Agents usually face their velocity already, so the rotation can mostly be skipped.
		const Vector3 heading = agent.velocity / speed;
		if (glm::dot(rotation * Forward, heading) < 0.9999f)
			rotation = RotateTowards(rotation, LookRotation(heading), agent.angularSpeed * deltaTime);
	}
	// Keeps ObjectChanged from taking this write for a move from outside.
	state.isWritingPose = true;
	object.SetPositionAndRotation(agent.updatesPosition ? position : before, rotation);
	state.isWritingPose = false;

	// Arrival is measured along the path, so a destination just behind a wall doesn't count as reached.
	// While a new path is queued, the corridor still leads to the former destination.
	if (state.isQueued || !result.remaining)
		return;
	// Gains below 5 cm count as standing still, so jostling in a crowd doesn't reset the stall
	// time.
	const float remaining = *result.remaining;
	if (remaining < state.remaining - 0.05f)
	{
		state.remaining = remaining;
		state.stallTime = 0.0f;
	}
	else
		state.stallTime += deltaTime;
	// Others may occupy the destination. With a radius of 0.5, an agent that has made no progress
	// for over a second within 3 m of it counts as arrived.
	const bool isCrowded = state.stallTime > maxStallTime && remaining < agent.radius * 6.0f;
	if (remaining > std::max(arrivalDistance, agent.stoppingDistance) && !isCrowded)
		return;
	if (state.isPathTruncated)
		return RequestPath(state);
	// After a partial path the destination stays, so that PlanPaths tries again when the navmesh
	// changes.
	if (!state.isPathPartial)
		agent.destination = std::nullopt;
	MakeIdle(state);
}

// Runs one frame of all agents. The order matters: the worker must be done before the crowd is
// touched, moved agents give up their slots before old results could overwrite their new
// positions, and results are applied before planning can hand a slot to another agent.
void Navigation::Impl::UpdateAgents(float deltaTime)
{
	++frame;
	if (!mesh || agents.empty() || deltaTime <= 0.0f)
		return;
	app.Get<PhysicsWorld>().GetImpl().Update();
	crowdJob.Wait();
	ReplanMovedAgents();
	ApplyCrowdStep();
	PlanPaths();
	if (!crowd)
		return;

	// By index: this may grow the crowd.
	for (std::size_t i = frame % neighbourScanInterval; i < slots.size(); i += neighbourScanInterval)
		if (slots[i] && slots[i]->isFollowingPath)
			AddIdleNeighbours(*slots[i]);
	if (movingCount == 0 || !crowd)
		return;
	// The last chance to remove them before a worker may own the crowd.
	FreeReleasedSlots();
	// Tells the next ApplyCrowdStep that there are results to apply, and for how much time.
	pendingCrowdTime = deltaTime;
	// With hysteresis: each switch delays or doubles one step.
	isCrowdLarge = movingCount >= (isCrowdLarge ? largeCrowd * 3 / 4 : largeCrowd);
	if (isCrowdLarge)
		return crowdJob.Start([this, deltaTime] { StepCrowd(deltaTime); });
	StepCrowd(deltaTime);
	ApplyCrowdStep();
}

// Takes agents that were moved from outside out of the crowd, and lets those with a path plan a
// new one from where they are now.
void Navigation::Impl::ReplanMovedAgents()
{
	replanned.clear();
	std::swap(moved, replanned);
	for (AgentState *state : replanned)
	{
		state->wasMoved = false;
		if (state->isIdle)
			SetIdle(*state, true);
		// If the agent doesn't move its object, the two may drift apart without a replan.
		if (state->slot < 0 || (state->isFollowingPath && !state->agent.updatesPosition))
			continue;
		const Vector3 offset = state->agent.Position() - state->crowdPosition;
		if (std::hypot(offset.x, offset.z) < 0.05f)
			continue; // only rotated, or barely moved
		RemoveFromCrowd(*state);
		if (std::exchange(state->isFollowingPath, false))
			RequestPath(*state);
	}
}

// Needs at least one agent and a navmesh, which UpdateAgents checks.
void Navigation::Impl::PlanPaths()
{
	// Replan the paths that a change of the navmesh has touched, a few agents per frame.
	for (std::size_t i = 0; i < agents.size() / 32 + 1; ++i)
	{
		// Goes round the list over many frames: of 320 agents, 11 are checked per frame.
		AgentState &state = *agents[nextToCheck++ % agents.size()];
		if (state.pathVersion == version || !state.WantsToMove())
			continue;
		if (IsPathValid(state))
			state.pathVersion = version;
		else
			RequestPath(state);
	}
	for (int nodes = 0; nodes < nodesPerFrame && !pathRequests.empty();)
	{
		AgentState &state = *pathRequests.front();
		pathRequests.pop_front();
		state.isQueued = false;
		if (!state.WantsToMove())
			continue;
		PlanPath(state);
		// The fixed 20 gives short searches a cost too, which limits a frame to 400 planned paths.
		// The budget is checked before each search, so the last one may exceed it.
		nodes += mesh->Query().getNodePool()->getNodeCount() + 20;
	}
}

// May run on a worker, so it touches only the crowd and the results. A long frame is split: 0.25 s
// becomes steps of about 0.1, 0.1 and 0.05 s.
void Navigation::Impl::StepCrowd(float deltaTime)
{
	for (float remaining = deltaTime; remaining > 0.0f; remaining -= maxCrowdStep)
		crowd->update(std::min(remaining, maxCrowdStep), nullptr);
	for (int i = 0; i < crowd->getAgentCount(); ++i)
		if (const dtCrowdAgent &agent = *crowd->getAgent(i); agent.active)
			results[static_cast<std::size_t>(i)] = ResultOf(agent);
}

// Applies the results of the last step once, since it takes the pending time. Without pending time
// it still refreshes parameters, counts moving agents and removes idle ones whose time is up.
void Navigation::Impl::ApplyCrowdStep()
{
	const float deltaTime = std::exchange(pendingCrowdTime, 0.0f);
	movingCount = 0;
	for (std::size_t i = 0; i < slots.size(); ++i)
	{
		// States are fetched eight slots ahead, so that they can be read four slots ahead to fetch
		// what they point to.
		if (i + 8 < slots.size())
			Prefetch(slots[i + 8], sizeof(AgentState));
		if (const AgentState *next = i + 4 < slots.size() ? slots[i + 4] : nullptr)
		{
			Prefetch(&next->agent, sizeof(NavigationAgent));
			Prefetch(&next->object, SceneObject::TransformSize);
			Prefetch(next->Next());
			Prefetch(&crowd->getAgent(next->slot)->params, sizeof(dtCrowdAgentParams));
		}
		AgentState *state = slots[i];
		if (!state)
			continue;
		if (!state->isFollowingPath)
		{
			if (frame > state->inCrowdUntil)
				RemoveFromCrowd(*state);
			continue;
		}
		if (deltaTime > 0.0f)
			SyncFromCrowd(*state, results[i], deltaTime);
		// SyncFromCrowd may just have ended its path, and its slot may be gone.
		if (!state->isFollowingPath)
			continue;
		SetParameters(*state);
		++movingCount;
	}
}

// --- NavigationAgent

void NavigationAgent::Describe(ClassInfo<NavigationAgent> &c)
{
	c.Base<Component>();
	c.Fields<&NavigationAgent::radius, &NavigationAgent::height, &NavigationAgent::speed,
			 &NavigationAgent::acceleration, &NavigationAgent::angularSpeed, &NavigationAgent::stoppingDistance,
			 &NavigationAgent::avoidance, &NavigationAgent::entersDeepWater, &NavigationAgent::updatesPosition,
			 &NavigationAgent::updatesRotation>();
}

NavigationAgent::NavigationAgent() = default;
NavigationAgent::~NavigationAgent() = default;

// AddAgent also requests a path for a destination that was set while the agent wasn't running.
void NavigationAgent::OnEnable()
{
	Navigation::Impl &navigation = App().Get<Navigation>().GetImpl();
	state = std::make_unique<AgentState>(*this, navigation);
	Self().Watch(*state);
	navigation.AddAgent(*state);
}

void NavigationAgent::OnDisable()
{
	velocity = Zero;
	if (!state)
		return;
	Self().Unwatch(*state);
	// Must come before the state is freed, as the navigation's lists hold raw pointers to it.
	state->navigation.RemoveAgent(*state);
	state = nullptr;
}

// While the agent isn't running or is stopped, this just stores the destination. A moving agent
// follows its former path until the new one is planned.
void NavigationAgent::SetDestination(Vector3 value)
{
	if (!IsWithin(value, MaxPosition))
		return LogWarning("[NavigationAgent] \"{}\" has an invalid destination ({}, {}, {}): it keeps the previous one",
						  DisplayName(), value.x, value.y, value.z);
	destination = value;
	if (state && !isStopped && state->navigation.RequireMesh())
		state->navigation.RequestPath(*state);
}

void NavigationAgent::ClearDestination()
{
	destination = std::nullopt;
	if (state)
		state->navigation.MakeIdle(*state);
}

void NavigationAgent::SetStopped(bool value)
{
	if (isStopped == value)
		return;
	isStopped = value;
	if (!state)
		return;
	if (isStopped)
		state->navigation.MakeIdle(*state);
	else if (destination)
		state->navigation.RequestPath(*state);
}

std::vector<Vector3> NavigationAgent::Path() const
{
	std::vector<Vector3> corners;
	if (!state || !state->isFollowingPath)
		return corners;
	corners.push_back(Position());
	// A worker may be changing the corners. An agent that follows a path has a slot, so the lookup
	// below is valid.
	state->navigation.crowdJob.Wait();
	const dtCrowdAgent &crowdAgent = *state->navigation.crowd->getAgent(state->slot);
	for (int i = 0; i < crowdAgent.ncorners; ++i)
		corners.push_back(
			{crowdAgent.cornerVerts[i * 3], crowdAgent.cornerVerts[i * 3 + 1], crowdAgent.cornerVerts[i * 3 + 2]});
	return corners;
}

}
