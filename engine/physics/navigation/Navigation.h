#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Application;

// The outcome of a path query.
enum class PathStatus
{
	None,    // the start or the destination is not near the navmesh
	Partial, // the destination is unreachable: the path ends at the closest reachable point
	Complete,
};

// A peer's pathfinding, on Recast and Detour: app.Get<Navigation>(). The program `navmesh` bakes a scene's navmesh from
// its static colliders and stores it beside the scene, and it is loaded with the scene. Without one, queries fail and
// agents don't move. Navmesh obstacles (NavigationObstacle.h) carve holes into it and add floors
// at run time; the tiles that they touch are rebuilt on a worker thread.
class Navigation
{
public:
	static constexpr float WadingDepth = 0.8f; // metres; water that is deeper is for swimmers

	explicit Navigation(Application &app);
	~Navigation();

	bool HasMesh() const;

	std::optional<Vector3> NearestPoint(Vector3 position, float maxDistance) const;

	// Finds a path (A*, then string pulling) and returns its corners, including the start. Both ends may be slightly
	// off the navmesh.
	PathStatus FindPath(Vector3 from, Vector3 to, std::vector<Vector3> &corners, bool entersDeepWater = true) const;

	// Whether an agent can walk there in a straight line (a navmesh raycast, far cheaper than a path search).
	bool IsWayStraight(Vector3 from, Vector3 to) const;

	// Bakes the navmesh from the loaded scene's colliders, on several threads. Logs and returns false if nothing is
	// walkable.
	bool Build();
	// Whether the loaded navmesh matches the scene's current colliders and settings.
	bool IsUpToDate() const;
	// A failed Load is logged and leaves no navmesh.
	bool Save(const std::filesystem::path &file) const;
	bool Load(const std::filesystem::path &file);
	// The path of a scene's navmesh file.
	static std::filesystem::path FileOf(const Application &app, const std::string &scene);

	// UpdateFile rebakes a scene's navmesh file if it is stale, without starting the scene.
	enum class Update
	{
		NotNeeded,
		Built,
		NoGround, // nothing is walkable, so there is no file
		Failed,   // the scene doesn't exist, or the file can't be written
	};
	static Update UpdateFile(Application &app, const std::string &scene, bool isForced = false);

	// Applies all pending obstacle changes now, instead of over the next frames.
	void FlushObstacles();

	// Internal to engine/physics.
	struct Impl;
	Impl &GetImpl() const { return *impl; }

private:
	std::unique_ptr<Impl> impl;
};

}
