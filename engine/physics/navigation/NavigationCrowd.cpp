#include <algorithm>
#include <cmath>

#include <DetourCommon.h>
#include <DetourNode.h>
#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/object/Fetch.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationInner.h"

namespace Talvaro
{

namespace
{

constexpr int FirstPlaces = 256;
constexpr int NodesPerFrame = 8000;          // of the mesh, looked at for paths: about two milliseconds
constexpr std::size_t LongestCorridor = 255; // polygons that the crowd keeps of a path
constexpr float LongestTime = 0.1f;          // that the crowd moves on at once
constexpr float Near = 0.1f;                 // to a destination: it is reached
constexpr float LongestWait = 1.0f;          // near a destination that others stand on

constexpr float CellSize = 4.0f; // of those that stand
constexpr std::uint32_t FramesToLook = 8;
constexpr std::uint32_t FramesOnSlope = 3;
constexpr std::uint32_t FramesToStand = 60;

std::int64_t CellOf(int x, int z)
{
	return static_cast<std::int64_t>(x) << 32 | static_cast<std::uint32_t>(z);
}

int CellAt(float place)
{
	return static_cast<int>(std::floor(place / CellSize));
}

}

void AgentState::ObjectChanged(SceneObject &, ObjectChange change)
{
	if (change != ObjectChange::Place || isMoving || isMoved)
		return;
	isMoved = true;
	navigation.moved.push_back(this);
}

// --- those that stand

void Navigation::Inner::SetStanding(AgentState &state, bool value)
{
	if (state.isStanding)
	{
		auto &list = standing[state.cell];
		std::erase(list, &state);
		if (list.empty())
			standing.erase(state.cell);
	}
	state.isStanding = false;
	const Vector3 position = state.agent.Position();
	if (!value || !IsWithin(position, LargestPosition))
		return;
	state.cell = CellOf(CellAt(position.x), CellAt(position.z));
	standing[state.cell].push_back(&state);
	state.isStanding = true;
}

void Navigation::Inner::NoteNeighbours(const AgentState &state)
{
	const Vector3 position = state.agent.Position();
	for (int x = CellAt(position.x - CellSize); x <= CellAt(position.x + CellSize); ++x)
		for (int z = CellAt(position.z - CellSize); z <= CellAt(position.z + CellSize); ++z)
		{
			const auto found = standing.find(CellOf(x, z));
			if (found == standing.end())
				continue;
			for (AgentState *other : found->second)
			{
				other->standsUntil = frame + FramesToStand;
				Vector3 nearest;
				if (other->place >= 0)
					continue;
				if (const dtPolyRef polygon = FindPolygon(other->agent.Position(), other->agent.radius, nearest))
					Enter(*other, polygon, nearest);
			}
		}
}

// --- the crowd

void Navigation::Inner::SetParameters(const AgentState &state)
{
	const NavigationAgent &agent = state.agent;
	dtCrowdAgentParams wanted{};
	wanted.radius = std::clamp(agent.radius, 0.05f, 10.0f);
	wanted.height = std::clamp(agent.height, 0.1f, 100.0f);
	wanted.maxAcceleration = std::clamp(agent.acceleration, 0.0f, LargestSpeed);
	wanted.maxSpeed = std::clamp(agent.speed, 0.0f, LargestSpeed);
	wanted.collisionQueryRange = wanted.radius * 8.0f;
	wanted.pathOptimizationRange = wanted.radius * 30.0f;
	wanted.separationWeight = 1.0f;
	// The last steps lead straight to the end, which may lie at the very edge of the mesh.
	const bool avoids = agent.avoidance == Avoidance::Medium && state.left > agent.radius * 2.0f;
	if (state.isWalking)
		wanted.updateFlags =
			DT_CROWD_ANTICIPATE_TURNS | DT_CROWD_OPTIMIZE_VIS | (avoids ? DT_CROWD_OBSTACLE_AVOIDANCE : 0);
	crowd->getEditableAgent(state.place)->params = wanted;
}

bool Navigation::Inner::Enter(AgentState &state, dtPolyRef polygon, Vector3 nearest)
{
	const auto used = static_cast<std::size_t>(std::count(places.begin(), places.end(), nullptr));
	if (!crowd || used == 0)
	{
		// A larger crowd; those on their way ask for their path again.
		const std::size_t size = std::max<std::size_t>(FirstPlaces, places.size() * 2);
		const auto before = std::exchange(places, {});
		for (AgentState *other : before)
			if (other)
			{
				other->place = -1;
				if (std::exchange(other->isWalking, false))
					Ask(*other);
			}
		crowd.reset(dtAllocCrowd());
		if (!crowd->init(static_cast<int>(size), 0.6f, &mesh->Polygons()))
		{
			crowd = nullptr;
			return false;
		}
		dtObstacleAvoidanceParams medium = *crowd->getObstacleAvoidanceParams(0);
		medium.adaptiveDivs = 5;
		medium.adaptiveRings = 2;
		medium.adaptiveDepth = 2;
		crowd->setObstacleAvoidanceParams(0, &medium);
		places.resize(size);
	}
	const dtCrowdAgentParams none{};
	state.place = crowd->addAgent(&nearest.x, &none);
	if (state.place < 0)
		return false;
	places[static_cast<std::size_t>(state.place)] = &state;
	dtCrowdAgent &walker = *crowd->getEditableAgent(state.place);
	walker.corridor.reset(polygon, &nearest.x);
	walker.boundary.reset();
	walker.state = DT_CROWDAGENT_STATE_WALKING;
	dtVcopy(walker.npos, &nearest.x);
	SetParameters(state);
	return true;
}

void Navigation::Inner::Leave(AgentState &state)
{
	if (state.place < 0)
		return;
	crowd->removeAgent(state.place);
	places[static_cast<std::size_t>(state.place)] = nullptr;
	state.place = -1;
}

void Navigation::Inner::AddAgent(AgentState &state)
{
	state.index = static_cast<std::int32_t>(agents.size());
	agents.push_back(&state);
	app.Get<PhysicsWorld>().GetInner().MarkBodyChanged(state.agent.Self()); // its colliders are no ground
	SetStanding(state, true);
	if (state.WantsToWalk())
		Ask(state);
}

void Navigation::Inner::RemoveAgent(AgentState &state)
{
	Leave(state);
	SetStanding(state, false);
	if (state.isQueued)
		std::erase(asking, &state);
	if (state.isMoved)
		std::erase(moved, &state);
	agents.back()->index = state.index;
	agents[static_cast<std::size_t>(state.index)] = agents.back();
	agents.pop_back();
	app.Get<PhysicsWorld>().GetInner().MarkBodyChanged(state.agent.Self());
}

void Navigation::Inner::Ask(AgentState &state)
{
	if (state.isQueued)
		return;
	state.isQueued = true;
	asking.push_back(&state);
}

void Navigation::Inner::Rest(AgentState &state)
{
	Leave(state);
	state.isWalking = false;
	state.agent.velocity = Zero;
	SetStanding(state, true);
}

void Navigation::Inner::Plan(AgentState &state)
{
	state.plannedFor = version;
	state.isAtDeadEnd = true; // unless a path is found
	Vector3 start = state.agent.Position();
	dtPolyRef first = 0;
	if (state.place >= 0)
	{
		const dtCrowdAgent &walker = *crowd->getAgent(state.place);
		first = walker.corridor.getFirstPoly();
		start = {walker.npos[0], walker.npos[1], walker.npos[2]};
		if (!mesh->Polygons().isValidPolyRef(first))
			first = 0;
	}
	if (!first)
	{
		Leave(state);
		first = FindPolygon(state.agent.Position(), state.agent.radius * 2.0f + 1.0f, start);
	}
	way.to = PathEnd::None;
	if (first)
		FindWay(first, start, *state.agent.destination, way);
	if (way.to == PathEnd::None)
		return Rest(state);

	// The crowd keeps the first part of a long way and asks for the rest when it comes to its end.
	const dtPolyRef last = way.polygons.back();
	const bool goesOn = !way.isWhole && glm::distance(start, way.end) > 1.0f;
	const std::size_t count = std::min(way.polygons.size(), LongestCorridor);
	if (count < way.polygons.size())
	{
		const Vector3 wanted = way.end;
		mesh->Query().closestPointOnPoly(way.polygons[count - 1], &wanted.x, &way.end.x, nullptr);
	}

	state.isWalking = true;
	state.slope = Zero; // not known yet
	if (state.place < 0 && !Enter(state, first, start))
		return Rest(state);
	SetStanding(state, false);
	dtCrowdAgent &walker = *crowd->getEditableAgent(state.place);
	walker.corridor.setCorridor(&way.end.x, way.polygons.data(), static_cast<int>(count));
	walker.boundary.reset();
	walker.partial = false;
	walker.targetRef = last;
	dtVcopy(walker.targetPos, &way.end.x);
	walker.targetPathqRef = DT_PATHQ_INVALID;
	walker.targetReplan = false;
	walker.targetReplanTime = 0.0f;
	walker.targetState = DT_CROWDAGENT_TARGET_VALID;
	state.isAtDeadEnd = way.to == PathEnd::Nearest && !goesOn;
	state.goesOn = goesOn;
	state.left = AnyDistance;
	state.waited = 0.0f;
}

void Navigation::Inner::FollowCrowd(AgentState &state, float time)
{
	dtCrowdAgent &walker = *crowd->getEditableAgent(state.place);
	NavigationAgent &agent = state.agent;
	SceneObject &object = agent.Self();
	if (!state.isWalking)
	{
		// Others may push against it in vain.
		const Vector3 position = object.Position();
		dtVcopy(walker.npos, &position.x);
		if (frame > state.standsUntil)
			Leave(state);
		return;
	}
	if (walker.state != DT_CROWDAGENT_STATE_WALKING)
	{
		Leave(state);
		return Ask(state);
	}
	if (walker.targetState != DT_CROWDAGENT_TARGET_VALID)
		Ask(state);

	const Vector3 before = object.Position();
	Vector3 position(walker.npos[0], before.y, walker.npos[2]);
	// The ground is looked for every few frames and goes on as it slopes in between.
	if ((frame + static_cast<std::uint32_t>(state.place)) % FramesOnSlope != 0 && state.slope.y > 0.5f)
		position.y -=
			((position.x - before.x) * state.slope.x + (position.z - before.z) * state.slope.z) / state.slope.y;
	else
	{
		if (std::abs(before.y - walker.npos[1]) > 2.0f)
			position.y = walker.npos[1];
		state.slope = Up;
		position = OnGround(position, &state.slope);
	}
	agent.velocity = {walker.vel[0], 0.0f, walker.vel[2]};
	const float speed = glm::length(agent.velocity);
	Quaternion rotation = object.Rotation();
	if (agent.updatesRotation && speed > 0.1f)
	{
		// As a walker looks almost always where it goes, the angles are rarely needed.
		const Vector3 way = agent.velocity / speed;
		if (glm::dot(rotation * Forward, way) < 0.9999f)
			rotation = RotateTowards(rotation, LookRotation(way), agent.angularSpeed * time);
	}
	state.isMoving = true;
	object.SetPlace(agent.updatesPosition ? position : before, rotation);
	state.isMoving = false;

	// Arrived? Only the way counts, not a destination behind a wall.
	if (walker.targetState != DT_CROWDAGENT_TARGET_VALID || walker.corridor.getLastPoly() != walker.targetRef)
		return;
	float left = 0.0f;
	const float *from = walker.npos;
	for (int i = 0; i < walker.ncorners; ++i)
	{
		left += dtVdist2D(from, walker.cornerVerts + i * 3);
		from = walker.cornerVerts + i * 3;
	}
	const bool seesEnd = walker.ncorners == 0 || walker.cornerFlags[walker.ncorners - 1] & DT_STRAIGHTPATH_END;
	if (!seesEnd)
		return;
	if (left < state.left - 0.05f)
	{
		state.left = left;
		state.waited = 0.0f;
	}
	else
		state.waited += time;
	const bool isCrowded = state.waited > LongestWait && left < agent.radius * 6.0f;
	if (left > std::max(Near, agent.stoppingDistance) && !isCrowded)
		return;
	if (state.goesOn)
		return Ask(state);
	if (!state.isAtDeadEnd)
		agent.destination = std::nullopt;
	Rest(state);
}

void Navigation::Inner::UpdateAgents(float time)
{
	++frame;
	if (!mesh || agents.empty() || time <= 0.0f)
		return;
	app.Get<PhysicsWorld>().GetInner().Update();

	for (AgentState *state : std::exchange(moved, {}))
	{
		state->isMoved = false;
		if (state->isStanding)
			SetStanding(*state, true);
		if (state->place < 0 || !state->agent.updatesPosition)
			continue;
		const dtCrowdAgent &walker = *crowd->getAgent(state->place);
		const Vector3 position = state->agent.Position();
		if (std::hypot(position.x - walker.npos[0], position.z - walker.npos[2]) < 0.05f)
			continue; // turned, or put where it was
		Leave(*state);
		if (std::exchange(state->isWalking, false))
			Ask(*state);
	}

	// Paths that were found on an older mesh are looked over bit by bit.
	for (std::size_t i = 0; i < agents.size() / 32 + 1; ++i)
	{
		AgentState &state = *agents[nextToCheck++ % agents.size()];
		if (state.plannedFor != version && state.WantsToWalk())
			Ask(state);
	}
	for (int nodes = 0; nodes < NodesPerFrame && !asking.empty();)
	{
		AgentState &state = *asking.front();
		asking.pop_front();
		state.isQueued = false;
		if (!state.WantsToWalk())
			continue;
		Plan(state);
		nodes += mesh->Query().getNodePool()->getNodeCount() + 20;
	}
	if (!crowd)
		return;

	for (AgentState *state : places)
		if (state && state->isWalking)
		{
			SetParameters(*state);
			if ((frame + static_cast<std::uint32_t>(state->place)) % FramesToLook == 0)
				NoteNeighbours(*state);
		}
	if (std::none_of(places.begin(), places.end(), [](const AgentState *state) { return state && state->isWalking; }))
		return;
	for (float left = time; left > 0.0f; left -= LongestTime)
		crowd->update(std::min(left, LongestTime), nullptr);
	for (std::size_t i = 0; i < places.size(); ++i)
	{
		if (i + 8 < places.size())
			Fetch(places[i + 8], sizeof(AgentState));
		if (const AgentState *next = i + 4 < places.size() ? places[i + 4] : nullptr)
		{
			Fetch(&next->agent, sizeof(NavigationAgent));
			Fetch(&next->object, sizeof(SceneObject));
			Fetch(crowd->getAgent(next->place), sizeof(dtCrowdAgent));
		}
		if (places[i])
			FollowCrowd(*places[i], time);
	}
}

// --- the component

void NavigationAgent::Describe(ClassInfo<NavigationAgent> &c)
{
	c.Base<Component>();
	c.Field("radius", &NavigationAgent::radius);
	c.Field("height", &NavigationAgent::height);
	c.Field("speed", &NavigationAgent::speed);
	c.Field("acceleration", &NavigationAgent::acceleration);
	c.Field("angularSpeed", &NavigationAgent::angularSpeed);
	c.Field("stoppingDistance", &NavigationAgent::stoppingDistance);
	c.Field("avoidance", &NavigationAgent::avoidance);
	c.Field("updatesPosition", &NavigationAgent::updatesPosition);
	c.Field("updatesRotation", &NavigationAgent::updatesRotation);
}

NavigationAgent::NavigationAgent() = default;
NavigationAgent::~NavigationAgent() = default;

void NavigationAgent::OnEnable()
{
	Navigation::Inner &navigation = App().Get<Navigation>().GetInner();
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
	state->navigation.RemoveAgent(*state);
	state = nullptr;
}

void NavigationAgent::SetDestination(Vector3 value)
{
	if (!IsWithin(value, LargestPosition))
		return LogWarning("[NavigationAgent] \"{}\" can't go to {}, {}, {}: it goes on as before", DisplayName(),
						  value.x, value.y, value.z);
	destination = value;
	if (state && !isStopped && state->navigation.NeedsMesh())
		state->navigation.Ask(*state);
}

void NavigationAgent::ClearDestination()
{
	destination = std::nullopt;
	if (state)
		state->navigation.Rest(*state);
}

void NavigationAgent::SetStopped(bool value)
{
	if (isStopped == value)
		return;
	isStopped = value;
	if (!state)
		return;
	if (isStopped)
		state->navigation.Rest(*state);
	else if (destination)
		state->navigation.Ask(*state);
}

std::vector<Vector3> NavigationAgent::Path() const
{
	std::vector<Vector3> corners;
	if (!state || !state->isWalking)
		return corners;
	corners.push_back(Position());
	const dtCrowdAgent &walker = *state->navigation.crowd->getAgent(state->place);
	for (int i = 0; i < walker.ncorners; ++i)
		corners.push_back({walker.cornerVerts[i * 3], walker.cornerVerts[i * 3 + 1], walker.cornerVerts[i * 3 + 2]});
	return corners;
}

}
