#pragma once

#include <mutex>
#include <optional>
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

// An elliptical area blended towards a height, a colour or both: a plateau, a lake bed, a trodden square.
struct TerrainStamp
{
	Vector2 center{0.0f, 0.0f}; // x and z
	Vector2 radii{5.0f, 5.0f};  // along x and z
	float falloff = 0.5f;       // fraction of the radius used for blending; small is steep
	float roughness = 0.0f;     // of the outline, as a fraction of the radius
	std::optional<float> height;
	std::optional<Color> color; // alpha is the opacity
	bool isBare = false;        // thins out the ground cover, by the colour's opacity

	// 1 inside, falling to 0 at the outline.
	float Weight(float x, float z) const;

	static void Describe(ClassInfo<TerrainStamp> &c);
};

// A smooth curve across the terrain. With `heights` it also grades the ground: a ramp, a tunnel's floor, a gorge.
struct TerrainPath
{
	std::vector<Vector2> points; // x and z; the curve passes through them
	std::vector<float> heights;  // one per point, or none
	float halfWidth = 1.0f;
	float banks = 3.0f;    // metres over which graded ground blends into its surroundings
	bool isTrodden = true; // painted in the path colour and kept free of plants

	static void Describe(ClassInfo<TerrainPath> &c);
};

// A ring of cliffs round the origin that bounds the walkable land.
struct TerrainRim
{
	float radius = 0.0f;    // of its foot; 0: no rim
	float roughness = 4.0f; // metres by which the foot wanders
	float height = 10.0f, width = 4.0f;

	float Beyond(float x, float z) const; // metres from its foot; negative on the land

	static void Describe(ClassInfo<TerrainRim> &c);
};

// A procedural heightfield: a rolling plain, ringed by hills and then mountains, and shaped by basins, the rim, stamps
// and paths, in this order. It is deterministic, so servers and clients agree on the ground.
class Terrain : public Asset
{
public:
	static void Describe(ClassInfo<Terrain> &c);

	float radius = 800.0f;
	float innerRadius = 0.0f;               // Mesh leaves out the ground within it, which a Landscape draws
	float level = 0.45f, relief = 0.7f;     // the plain's mean height and amplitude
	float hills = 9.0f, mountains = 120.0f; // metres
	Vector2 center{0.0f, 10.0f};            // x and z of the plain
	std::vector<TerrainBasin> basins;
	TerrainRim rim;
	std::optional<float> rockHeight; // without a rim: ground above this height bounds the land
	std::vector<TerrainStamp> stamps;
	std::vector<TerrainPath> paths;
	int sides = 100;           // segments per ring of the mesh
	float shoreHeight = 0.05f; // the shore colour reaches up to here
	Color shore, path, dryGrass, grass, moss, woods;
	Color stone{0.62f, 0.58f, 0.53f, 1.0f}; // on steep slopes

	float Height(float x, float z) const;
	// Metres from the middle of the cliffs that bound the land: negative on the land, positive beyond. Nothing without
	// such cliffs.
	std::optional<float> Beyond(float x, float z) const;
	// Metres from the edge of the nearest trodden path, negative on it. Saturates at a few metres.
	float DistanceToPath(Vector3 position) const;
	// From 0 to 1: how much of the ground cover the stamps remove.
	float Bareness(Vector3 position) const;
	Vector3 ColorAt(Vector3 position, Vector3 normal = Up) const;
	// A polar grid whose ring spacing grows with the distance from the origin.
	ShapeMesh Mesh() const;

private:
	// A path's Catmull-Rom spline as a polyline, with the bounds of its influence.
	struct Curve
	{
		const TerrainPath *path;
		std::vector<Vector3> points;
		Vector3 low, high;

		// The horizontal distance to the curve and the curve's height there; nothing outside the bounds.
		std::optional<Vector2> Nearest(float x, float z) const;
	};
	const std::vector<Curve> &Curves() const; // built on first use, from any thread
	std::vector<Curve> MakeCurves() const;

	mutable std::once_flag hasCurves;
	mutable std::vector<Curve> curves;
};

}
