#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Random.h"
#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

class Terrain;
class Shape;
class Skeleton;
class SurfaceMaterial;

// Colour slots that each character fills in.
enum class Dye
{
	None,
	Cloth,
	Hair,
	Hat,
	Leather,
	Scarf,
	Skin,
	Trousers,
	Eyes,
};

// Up to four floats. In content: a list, or one number for x, y and z. Omitted values default to 0, 0, 0, 1.
struct PaddedVector
{
	Vector4 numbers{0.0f, 0.0f, 0.0f, 1.0f};
};

// In content: a list of colours from bottom to top, or the name of a dye.
struct Paint
{
	std::vector<Color> colors;
	Dye dye = Dye::None;
};

// A primitive or nested shape, instanced one or more times. Lengths are in metres, angles in degrees.
struct ShapePart
{
	// Geometry: set one of these.
	std::optional<Vector3> box;
	std::vector<PaddedVector> lathe;  // profile from the bottom up: radius, y, z offset, depth-to-width ratio
	std::vector<Vector2> extrude;     // polygon, counter-clockwise
	std::vector<PaddedVector> ribbon; // x, y, z and width
	float sphere = 0.0f;              // radius
	Shape *shape = nullptr;
	bool terrainMesh = false; // the mesh of the shape's terrain

	float bevel = 0.0f, thickness = 0.1f, roughness = 0.0f;
	int sides = 8, subdivisions = 1;
	bool open = false;        // omits the lathe's end caps; skinned meshes keep them at full detail
	Vector2 lods{0.0f, 2.0f}; // the first and the last level of detail that include this part

	// Shading.
	std::optional<Paint> paint;
	float smoothing = 0.0f; // 0: flat shading, 1: smooth normals
	float colorJitter = 0.03f;
	float emission = 0.0f, sway = 0.0f;

	// Placement. `step` and `spin` accumulate per instance; `mirror` duplicates each instance across x = 0.
	Vector3 position = Zero, rotation = Zero, step = Zero;
	PaddedVector size{Vector4(1.0f)};
	int count = 1;
	float spin = 0.0f;
	bool mirror = false;
	std::optional<Vector2> scatter; // min and max radius of random placement; avoids paths, clearings and water
	bool onTerrain = false;
	bool blendWithTerrain = false; // fades to the terrain colour at the base
	bool upNormals = false;        // normals point up, so that it is lit like the ground

	// Skinning. Name the left joint ("ArmL"); the mirrored instance binds to the right one ("ArmR").
	std::string joint;
	std::vector<std::string> extraJoints; // nearby vertices bind to these instead, so that cloth can stretch
	float skinMaxHeight = 9.0f, skinRadius = 0.3f;

	static void Describe(ClassInfo<ShapePart> &c);
};

// A procedural model built from primitives: a prop, a house or a whole village.
class Shape : public Asset
{
public:
	static void Describe(ClassInfo<Shape> &c);

	std::vector<ShapePart> parts;
	Terrain *terrain = nullptr;     // used for placing parts
	std::vector<Vector3> clearings; // x, z and radius of areas excluded from scattering

	SurfaceMaterial *material = nullptr; // default for renderers without a material
	bool castsShadows = true;            // off for grass and ground

	// As a prop of a Landscape. Radii are in metres, at scale 1.
	std::vector<ShapePart> collision; // simple stand-ins for what is solid
	bool blocksCamera = true;         // off for trunks and posts
	bool stopsMissiles = true;        // off for fences, whose rails leave gaps
	float footprint = 0.0f;           // radius that scattered props keep free
	float shadeRadius = 0.0f;         // of the ambient occlusion baked into the ground
	float glowRadius = 0.0f;          // of the lamplight baked into the surroundings
	int coarsestLod = 2;

	// Built on first use and cached.
	const ShapeMesh &Mesh() const;

private:
	mutable std::optional<ShapeMesh> mesh;
};

// Builds meshes from shapes, skinned if given a skeleton. `lod` runs from 0 (full detail) to 2; higher levels use fewer
// vertices and drop small parts.
class ShapeBuilder
{
public:
	explicit ShapeBuilder(const Skeleton *skeleton = nullptr, int lod = 0) : skeleton(skeleton), lod(lod) {}

	ShapeMesh Build(const Shape &shape);
	ShapeMesh BuildCollision(const Shape &shape);

private:
	struct Instance
	{
		int index;
		bool isMirrored;
	};

	ShapeMesh BuildParts(const std::vector<ShapePart> &parts);
	ShapeMesh BuildPrimitive(const ShapePart &part);
	void ApplyVertexColors(ShapeMesh &mesh, const ShapePart &part);
	void BindToJoints(ShapeMesh &mesh, const ShapePart &part, int joint) const;
	void AddInstance(ShapeMesh &target, const ShapePart &part, Instance instance);

	const Skeleton *skeleton;
	const int lod;
	const Terrain *terrain = nullptr;
	std::vector<Vector3> clearings;
	int depth = 0;
	Random random{7};
};

}
