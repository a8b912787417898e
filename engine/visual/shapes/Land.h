#pragma once

#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"
#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

// A place where the land was raised or dug out: a lake's bed, a ravine, a mound.
struct Earthwork
{
	Vector2 at{0.0f, 0.0f};    // x and z of its middle
	Vector2 size{5.0f, 5.0f};  // half its width and depth
	float height = 0.0f;       // of its middle
	float edge = 0.5f;         // how much of the size it takes to get there: small ones are steep

	static void Describe(ClassInfo<Earthwork> &c);
};

// Open country: a meadow with a path and a pond, then hills, then mountains. The heights are the same in every process,
// so that servers and players stand on the same ground.
class Land : public Asset
{
public:
	static void Describe(ClassInfo<Land> &c);

	float radius = 800.0f;
	float hills = 9.0f, mountains = 120.0f; // metres
	Vector2 middle{0.0f, 10.0f};            // where the meadow lies
	Vector4 pond{-8.5f, 8.0f, 5.5f, 4.0f};  // x and z of its middle, half its width and depth; no width, no pond
	float pathWidth = 1.0f;                 // 0: none
	std::vector<Earthwork> earthworks;      // later ones on top of earlier ones
	int sides = 100;                        // of each ring of the mesh
	Color shore, path, dryGrass, grass, moss, woods;
	Color stone{0.62f, 0.58f, 0.53f, 1.0f}; // of steep places

	float Height(float x, float z) const;
	// Metres to the middle of the path, with a ragged edge.
	float FromPath(Vector3 place) const;
	Vector3 Colour(Vector3 place) const;
	// A disc of rings, half a metre apart near the middle and ever wider towards the hills.
	ShapeMesh Mesh() const;
};

}
