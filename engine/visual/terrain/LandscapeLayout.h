#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "engine/visual/terrain/Landscape.h"

namespace Talvaro
{

struct PropInstance
{
	const Shape *shape = nullptr;
	Vector3 position = Zero;
	Quaternion rotation = IdentityRotation;
	Vector3 size = One;
	Vector3 tint = One;
};

// The groups of a landscape's collision geometry. Each gets a collider of its own, and so a layer.
enum class LandscapePart
{
	Ground,
	Solids, // props that block the camera
	Trunks, // props that don't
	Fences, // props that shots pass through
	Bounds, // a sheer wall within the cliffs that bound the land, since those can be climbed from ledge to ledge
};

// What a landscape's description yields, the same on every peer: the ground as an even grid, and every prop's
// transform.
class LandscapeLayout
{
public:
	struct Sample
	{
		float height = 0.0f;
		Vector3 normal = Up;
		float shade = 0.0f, glow = 0.0f; // ambient occlusion and lamplight, baked from the props
	};
	struct Triangles
	{
		std::vector<Vector3> vertices;
		std::vector<std::uint32_t> indices;
	};

	explicit LandscapeLayout(const Landscape &landscape);

	// Grid cells run from -CellRadius() to CellRadius() - 1 on both axes; those in the corners are not part of it.
	int CellRadius() const { return cellRadius; }
	bool HasCell(int x, int z) const;
	// Interpolated on the grid's triangles, so it matches the drawn and the solid ground. Beyond the grid, the terrain.
	Sample GroundAt(float x, float z) const;
	const std::vector<PropInstance> &Props() const { return props; }

	// An instance of the rule at this point, unless the ground or the rule's patches forbid it. It always draws the
	// same amount of random numbers, so that editing one spot of a map leaves the others as they are.
	std::optional<PropInstance> TryScatter(const ScatterRule &rule, Vector2 point, Random &random) const;

	Triangles CollisionGeometry(LandscapePart part) const;

private:
	Triangles BoundsGeometry() const;
	void SampleTerrain();
	void Place(const PropPlacement &placement);
	void Scatter(const ScatterRule &rule, Random random);
	bool IsFree(const PropInstance &prop) const;
	void Add(const PropInstance &prop);
	void BakeLighting(const PropInstance &prop);
	std::size_t IndexOf(int x, int z) const;

	const Landscape &landscape;
	const int cellRadius;
	std::vector<Sample> grid;
	std::vector<PropInstance> props;
	std::map<std::pair<int, int>, std::vector<Vector3>> footprints; // spatial hash of x, z and radius
};

}
