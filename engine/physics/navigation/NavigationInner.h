#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include <DetourCrowd.h>

#include "engine/core/scene/Application.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/physics/navigation/NavigationBlock.h"
#include "engine/physics/navigation/NavigationMesh.h"

// Inside of the navigation, for the sources of this folder only.
namespace Talvaro
{

// A box that cuts a hole into the mesh. It outlives its block until the hole is closed.
struct Barrier
{
	Vector3 center = Zero, half = Zero;
	float yaw = 0.0f; // degrees
	dtObstacleRef reference = 0;
	bool isWanted = true;
};

// A running NavigationBlock.
struct BlockState final : ObjectWatcher
{
	BlockState(NavigationBlock &value, Navigation::Inner &inner) : block(value), navigation(inner) {}
	void ObjectChanged(SceneObject &object, ObjectChange change) override;

	NavigationBlock &block;
	Navigation::Inner &navigation;
	std::vector<std::shared_ptr<Barrier>> barriers;
	bool isChanged = false;
};

// A running NavigationAgent. Those that stand are no part of the crowd, unless somebody walks by who has to go round
// them.
struct AgentState final : ObjectWatcher
{
	AgentState(NavigationAgent &value, Navigation::Inner &inner)
		: agent(value), object(value.Self()), navigation(inner)
	{
	}
	void ObjectChanged(SceneObject &object, ObjectChange change) override;

	bool WantsToWalk() const { return agent.destination && !agent.isStopped; }

	NavigationAgent &agent;
	SceneObject &object;
	Navigation::Inner &navigation;
	std::int32_t index = -1;       // among all
	std::int32_t place = -1;       // in the crowd
	bool isWalking = false;        // with a path; in the crowd without one it only stands in the way
	bool isQueued = false;         // for a path
	bool isAtDeadEnd = false;      // as near as it can come: goes on when the mesh changes
	bool isMoving = false;         // by the crowd, not from outside
	bool isMoved = false;          // from outside
	bool goesOn = false;           // its path ends where the search gave up
	Vector3 slope = Up;            // of the ground below its feet
	float left = 0.0f;             // of the way, when it last came nearer
	float waited = 0.0f;           // since then
	std::uint32_t plannedFor = 0;  // the state of the mesh that its path was found on
	std::uint32_t standsUntil = 0; // frame until which a standing one stays in the crowd
	std::int64_t cell = 0;         // in which it stands
	bool isStanding = false;       // listed in that cell
};

struct Navigation::Inner
{
	explicit Inner(Application &app);
	~Inner();

	void LoadFor(const std::string &scene);
	void Take(std::unique_ptr<NavigationMesh> value);
	bool NeedsMesh(); // whether there is one; says once that there is none
	// Everything below these objects that stands still and is solid. They need not have been started.
	static NavigationGround ReadGround(std::span<SceneObject *const> roots);

	// Points and paths. `reach` is the distance from the mesh at which a point still counts.
	dtPolyRef FindPolygon(Vector3 point, float reach, Vector3 &nearest) const;
	// The mesh is flatter than the ground: the same point at its true height.
	Vector3 OnGround(Vector3 point, Vector3 *normal = nullptr) const;
	struct Way
	{
		std::vector<dtPolyRef> polygons; // none: there is no way at all
		Vector3 start = Zero, end = Zero;
		PathEnd to = PathEnd::None;
		bool isWhole = true; // false: the search gave up halfway, and goes on from the end
	};
	// To the polygon, or to the nearest point that can be reached.
	void FindWay(dtPolyRef from, Vector3 start, Vector3 goal, Way &way) const;

	// Blocks.
	void AddBlock(BlockState &state);
	void RemoveBlock(BlockState &state);
	void UpdateBlocks(bool isAll);
	void MakeBarriers(BlockState &state);

	// Agents.
	void AddAgent(AgentState &state);
	void RemoveAgent(AgentState &state);
	void Ask(AgentState &state); // for a path
	void Rest(AgentState &state);
	void UpdateAgents(float time);

	Application &app;
	std::unique_ptr<NavigationMesh> mesh;
	std::pair<std::filesystem::path, std::filesystem::file_time_type> loaded; // the file that it came from
	bool hasWarned = false;
	dtQueryFilter filter;
	mutable Way way; // the last one that was found

	std::deque<std::shared_ptr<Barrier>> barriers; // to be cut or closed
	std::vector<BlockState *> blocks, changedBlocks;
	std::uint32_t version = 1; // rises when the mesh changed
	bool isCutting = false;

	struct FreeCrowd
	{
		void operator()(dtCrowd *value) const { dtFreeCrowd(value); }
	};
	std::unique_ptr<dtCrowd, FreeCrowd> crowd;
	std::vector<AgentState *> agents;
	std::vector<AgentState *> places; // of the crowd
	std::deque<AgentState *> asking;
	std::vector<AgentState *> moved; // from outside
	std::unordered_map<std::int64_t, std::vector<AgentState *>> standing;
	std::uint32_t frame = 0;
	std::size_t nextToCheck = 0;

private:
	bool Enter(AgentState &state, dtPolyRef polygon, Vector3 nearest);
	void Leave(AgentState &state);
	void Plan(AgentState &state);
	void SetParameters(const AgentState &state);
	void SetStanding(AgentState &state, bool value);
	void NoteNeighbours(const AgentState &state);
	void FollowCrowd(AgentState &state, float time);
};

}
