#pragma once

#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"
#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

// An elliptical depression with gentle banks, in which the plain sinks to its base level.
struct TerrainBasin
{
	Vector2 center{0.0f, 0.0f}; // x and z
	Vector2 radii{5.0f, 5.0f};  // along x and z

	static void Describe(ClassInfo<TerrainBasin> &c);
};

// An elliptical area blended towards a fixed height, such as a lake bed, a ravine or a mound.
struct TerrainStamp
{
	Vector2 center{0.0f, 0.0f}; // x and z
	Vector2 radii{5.0f, 5.0f};  // along x and z
	float height = 0.0f;        // at the centre
	float falloff = 0.5f;       // fraction of the radius used for blending; small is steep

	static void Describe(ClassInfo<TerrainStamp> &c);
};

// A procedural heightfield: a central plain with a path, ringed by hills and then mountains. It is deterministic, so
// servers and clients agree on the ground.
class Terrain : public Asset
{
public:
	static void Describe(ClassInfo<Terrain> &c);

	float radius = 800.0f;
	float hills = 9.0f, mountains = 120.0f; // metres
	Vector2 center{0.0f, 10.0f};            // x and z of the plain
	std::vector<TerrainBasin> basins;       // applied before the stamps
	float pathWidth = 1.0f;                 // 0: no path
	std::vector<TerrainStamp> stamps;       // applied in order
	int sides = 100;                        // segments per ring of the mesh
	Color shore, path, dryGrass, grass, moss, woods;
	Color stone{0.62f, 0.58f, 0.53f, 1.0f}; // on steep slopes

	float Height(float x, float z) const;
	// Distance to the path's centre line in path widths, perturbed by noise.
	float DistanceToPath(Vector3 position) const;
	Vector3 ColorAt(Vector3 position) const;
	// A polar grid whose ring spacing grows with the distance from the origin.
	ShapeMesh Mesh() const;
};

}
