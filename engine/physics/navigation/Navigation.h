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

// What a path leads to.
enum class PathEnd
{
	None,    // no path: there is no mesh near the start or the destination
	Nearest, // the destination can't be reached: the path ends at the reachable point nearest to it
	Destination,
};

// Where a peer's characters can walk: app.Get<Navigation>(). The mesh of a scene is built from its standing colliders
// by the program `navmesh` and stored beside the scene; it is loaded with it. Without one nothing is found and agents
// stand. Blocks (NavigationBlock.h) cut holes into it while the game runs.
class Navigation
{
public:
	explicit Navigation(Application &app);
	~Navigation();

	bool HasMesh() const;

	std::optional<Vector3> NearestPoint(Vector3 position, float maxDistance) const;

	// The corners of the shortest way, start included. Both ends may lie a little off the mesh.
	PathEnd FindPath(Vector3 from, Vector3 to, std::vector<Vector3> &corners) const;

	// Builds the mesh from the colliders of the loaded scene, all tiles at once on several threads. False, with a log
	// line, when there is no ground.
	bool Build();
	// Whether the loaded mesh was built from colliders and settings like those that now stand in the scene.
	bool IsUpToDate() const;
	// Keeps or takes the mesh; a file that can't be used leaves none, with a log line.
	bool Save(const std::filesystem::path &file) const;
	bool Load(const std::filesystem::path &file);
	// Where the mesh of a scene is stored.
	static std::filesystem::path FileOf(const Application &app, const std::string &scene);

	// Brings the stored mesh of a scene up to date with its file, without starting the scene.
	enum class Update
	{
		NotNeeded,
		Built,
		NoGround, // nothing to walk on: no file
		Failed,   // there is no such scene, or its mesh can't be written
	};
	static Update UpdateFile(Application &app, const std::string &scene, bool isForced = false);

	// Lets all blocks take effect now instead of over the next frames.
	void FinishBlocks();

	// Used by agents, blocks and tools of this folder.
	struct Inner;
	Inner &GetInner() const { return *inner; }

private:
	std::unique_ptr<Inner> inner;
};

}
