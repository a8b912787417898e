#pragma once

#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// One corner of a triangle, with all that the painting of it needs.
struct ShapeCorner
{
	Vector3 position, normal;
	Vector3 colour{1.0f, 1.0f, 1.0f};
	float glow = 0.0f, sway = 0.0f; // lit from within at night; moved by the wind, in metres

	// Figures only: the joint it hangs on, the dye of its wearer and how far up that dye's two colours.
	int joint = 0, dye = 0;
	float up = 0.0f;
};

// Triangles with flat or softened faces, built from a few simple forms. Seen from outside their corners run clockwise.
struct ShapeMesh
{
	std::vector<ShapeCorner> corners; // three per triangle

	struct Bounds
	{
		Vector3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
		Vector3 Middle() const { return (low + high) * 0.5f; }
		Vector3 Size() const { return high - low; }
	};
	Bounds Measure() const;

	void Triangle(Vector3 a, Vector3 b, Vector3 c);
	// 0 keeps the faces flat, 1 rounds them.
	void Soften(float amount);
	void Add(const ShapeMesh &other, Vector3 at, const Quaternion &turn, Vector3 size);

	// From the foot up. Rows: radius, height, shift forward, depth as a part of the width.
	static ShapeMesh Lathe(const std::vector<Vector4> &rows, int sides, bool isClosed = true);
	// Points in x and y, anticlockwise, given thickness along z and bevelled edges.
	static ShapeMesh Outline(const std::vector<Vector2> &points, float thick, float bevel);
	// Stands on the ground. All its edges are bevelled.
	static ShapeMesh Box(Vector3 size, float bevel);
	// A ball of 20, 80 or 320 faces, pushed in and out by noise: crowns, stones, clouds, heads.
	static ShapeMesh Blob(float radius, int detail, float rough, float seed);
	// A band seen from both sides: cloth, grass, rope. Rows: x, y, z and width.
	static ShapeMesh Ribbon(const std::vector<Vector4> &rows);
};

// From 0 to 1 between two numbers, gently at both ends.
float SmoothStep(float from, float to, float x);
// Smooth, from -1 to 1, with bumps about two metres wide.
float Bumps(Vector3 place);

}
