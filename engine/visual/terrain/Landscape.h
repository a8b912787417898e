#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/visual/scene/Renderer.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

class LandscapeLayout;

// A prop placed by hand, or a row of them.
struct PropPlacement
{
	Shape *shape = nullptr;
	Vector2 at{0.0f, 0.0f}; // x and z
	std::optional<float> y; // default: the ground's height
	float lift = 0.0f;      // added to the height
	float yaw = 0.0f;
	PaddedVector size{Vector4(1.0f)};

	// A row of `count` copies from `at` towards `to`. Each is turned and pitched so that its z axis meets the next.
	std::optional<Vector2> to;
	int count = 1;

	static void Describe(ClassInfo<PropPlacement> &c);
};

// Random placement of props by dart throwing. It avoids paths, clearings and the footprints of earlier props.
struct ScatterRule
{
	std::vector<Shape *> shapes; // one is drawn for each instance
	float density = 1.0f;        // attempts per 100 square metres
	Vector2 center{0.0f, 0.0f};  // x and z
	Vector2 ring{0.0f, 100.0f};  // min and max distance from the centre
	Vector2 size{0.8f, 1.25f};   // min and max scale

	// Noise gathers the instances in patches about `patchSize` metres wide, on about `coverage` of the ground. Rules
	// with the same size and seed share their patches.
	float patchSize = 10.0f, coverage = 1.0f, patchSeed = 0.0f;

	Vector2 heights{0.5f, 1000.0f}; // of the ground
	Vector2 slopes{0.0f, 35.0f};    // degrees
	float sink = 0.0f;              // metres into the ground, at scale 1
	bool floats = false;            // on the water, at height 0

	static void Describe(ClassInfo<ScatterRule> &c);
};

// A map's static scenery, in world space: the ground within the terrain's `innerRadius`, water wherever that lies below
// height 0, and the props on it. Only props with `collision` are solid.
class Landscape : public Asset
{
public:
	Landscape();
	~Landscape() override;
	static void Describe(ClassInfo<Landscape> &c);

	Terrain *terrain = nullptr;
	float cellSize = 1.6f; // of the ground's grid
	std::vector<PropPlacement> props;
	std::vector<ScatterRule> scatter;
	std::vector<ScatterRule> groundCover; // grass and flowers: generated near the camera only, and never solid
	std::vector<Vector3> clearings;       // x, z and radius of areas without scattered props
	Color shallowWater{0.5f, 0.72f, 0.66f, 1.0f}, deepWater{0.16f, 0.38f, 0.41f, 1.0f};
	SurfaceMaterial *water = nullptr;

	// Built on first use. Null without a terrain that has an inner radius.
	const LandscapeLayout *Layout() const;

private:
	mutable std::unique_ptr<LandscapeLayout> layout;
};

// Draws a landscape in tiles whose level of detail follows the main camera. Its object stays at the origin.
class LandscapeRenderer : public Renderer
{
public:
	static void Describe(ClassInfo<LandscapeRenderer> &c);

	Landscape *landscape = nullptr;
};

}
