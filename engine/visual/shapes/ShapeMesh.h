#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// A vertex of a procedural mesh.
struct ShapeVertex
{
	Vector3 position, normal;
	Vector3 color{1.0f, 1.0f, 1.0f};
	float emission = 0.0f, sway = 0.0f; // emissive strength at night; wind amplitude in metres
	Vector2 fade{0.0f, 0.0f};           // ground cover: sinks by x metres as the camera's distance nears y

	// Skinned meshes only: joint index, dye slot and position in the dye's gradient.
	int joint = 0, dye = 0;
	float up = 0.0f;
};

// A non-indexed triangle list with generators for primitives. Front faces are wound clockwise.
struct ShapeMesh
{
	std::vector<ShapeVertex> vertices; // three per triangle

	struct Bounds
	{
		Vector3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
		Vector3 Center() const { return (low + high) * 0.5f; }
		Vector3 Size() const { return high - low; }
	};
	Bounds ComputeBounds() const;

	void AddTriangle(Vector3 a, Vector3 b, Vector3 c);
	// Blends face normals (0) towards averaged vertex normals (1).
	void SmoothNormals(float amount);
	void Add(const ShapeMesh &other, Vector3 position, const Quaternion &rotation, Vector3 size);

	// A surface of revolution. Rows, from the bottom up: radius, y, z offset, depth-to-width ratio.
	static ShapeMesh Lathe(const std::vector<Vector4> &rows, int sides, bool isClosed = true);
	// Extrudes a counter-clockwise polygon in the xy plane along z, with bevelled edges.
	static ShapeMesh Extrude(const std::vector<Vector2> &points, float thickness, float bevel);
	// A bevelled box with its base at y = 0.
	static ShapeMesh Box(Vector3 size, float bevel);
	// An icosphere displaced by noise.
	static ShapeMesh Icosphere(float radius, int subdivisions, float roughness, float seed);
	// A two-sided strip, for cloth, grass or rope. Rows: x, y, z and width.
	static ShapeMesh Ribbon(const std::vector<Vector4> &rows);
};

// An indexed triangle list.
struct IndexedMesh
{
	std::vector<ShapeVertex> vertices;
	std::vector<std::uint32_t> indices; // three per triangle

	// Merges identical vertices. The triangles keep their order.
	static IndexedMesh Weld(const ShapeMesh &mesh);
};

inline Vector3 Rgb(const Color &color)
{
	return {color.r, color.g, color.b};
}

// Hermite interpolation from 0 at `from` to 1 at `to`.
float SmoothStep(float from, float to, float x);
// Smooth sum-of-sines noise from -1 to 1, with features about two metres wide.
float SineNoise(Vector3 position);

}
