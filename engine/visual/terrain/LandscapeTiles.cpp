/*
 * Cuts the landscape's grid into square tiles for each kind and turns one tile at a time into a
 * mesh. The constructor fixes the tile list from the layout; a caller then picks a level by camera
 * distance and builds the tile at it, leaving out tiles whose level is -1. Ground and water start
 * from one flat lattice that the layout's samples raise or colour, while props and plants are
 * copied from cached prototype meshes. Landscape and layout are held by reference and tiles point
 * at the layout's props, so both must outlive this object.
 */
#include "engine/visual/terrain/LandscapeTiles.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

namespace
{

// Side lengths in grid cells. The large backdrop tiles batch props well outside the grid, which
// are drawn at the coarsest level whatever their distance.
constexpr int tileCells = 10, coverTileCells = 5, backdropTileCells = 60;

// Distances from the camera to a tile's edge, in metres.
constexpr float fullDetailDistance = 13.0f, mediumDetailDistance = 50.0f;
// Each plant of the ground cover sinks away at a distance of its own in this range, so the cover thins out gradually.
constexpr float minCoverDistance = 13.0f, maxCoverDistance = 38.0f;
constexpr float denseCoverDistance = 20.0f; // tiles beyond it leave out the plants that have sunk by then

// Shared by ground, props and plants, so that lamplight matches where they meet.
constexpr float bakedGlowEmission = 0.3f;

// Rounds down for negative values too, which a plain cast would not: -25 with a multiple of 10
// gives -30, not -20.
int FloorToMultiple(float value, int multiple)
{
	return static_cast<int>(std::floor(value / static_cast<float>(multiple))) * multiple;
}

}

LandscapeTiles::LandscapeTiles(const Landscape &landscape) : landscape(landscape), layout(*landscape.Layout())
{
	const int radius = layout.CellRadius();
	for (const auto &[kind, cells] :
		 {std::pair(Kind::Ground, tileCells), {Kind::Water, 2 * tileCells}, {Kind::GroundCover, coverTileCells}})
	{
		const int first = FloorToMultiple(static_cast<float>(-radius), cells);
		// The clamps pick the tile's cell nearest to the origin. As the grid lacks just its
		// corners, a tile without that cell has none at all and is left out.
		for (int z = first; z < radius; z += cells)
			for (int x = first; x < radius; x += cells)
				if (layout.HasCell(std::clamp(0, x, x + cells - 1), std::clamp(0, z, z + cells - 1)))
					tiles.push_back({kind, x, z, cells, {}});
	}

	// The cell count is part of the key, so that a small tile and a backdrop tile with the same
	// first cell stay separate.
	std::map<std::tuple<int, int, int>, std::vector<const PropInstance *>> groups;
	for (const PropInstance &prop : layout.Props())
	{
		const Vector3 p = prop.position / landscape.cellSize;
		const int cells = std::hypot(p.x, p.z) < static_cast<float>(radius + tileCells) ? tileCells : backdropTileCells;
		groups[{FloorToMultiple(p.x, cells), FloorToMultiple(p.z, cells), cells}].push_back(&prop);
	}
	for (auto &[key, props] : groups)
		tiles.push_back({Kind::Props, std::get<0>(key), std::get<1>(key), std::get<2>(key), std::move(props)});
}

float LandscapeTiles::DistanceTo(const Tile &tile, Vector3 eye) const
{
	// How far the coordinate lies outside the tile's span, or zero within it: for a span from 10
	// to 20 metres, 25 gives 5.
	const auto gap = [&](int first, float coordinate)
	{
		const float low = static_cast<float>(first) * landscape.cellSize;
		return coordinate - std::clamp(coordinate, low, low + static_cast<float>(tile.cells) * landscape.cellSize);
	};
	const float x = gap(tile.x, eye.x), z = gap(tile.z, eye.z);
	return std::sqrt(x * x + z * z);
}

int LandscapeTiles::SelectLod(const Tile &tile, Vector3 eye) const
{
	const float distance = DistanceTo(tile, eye);
	// Beyond `maxCoverDistance` even the last plant has sunk, so the whole tile can go.
	if (tile.kind == Kind::GroundCover)
		return distance < denseCoverDistance ? 0 : distance < maxCoverDistance ? 1 : -1;
	if (tile.kind == Kind::Water || tile.cells == backdropTileCells)
		return lodCount - 1;
	return distance < fullDetailDistance ? 0 : distance < mediumDetailDistance ? 1 : 2;
}

IndexedMesh LandscapeTiles::Build(const Tile &tile, int lod)
{
	switch (tile.kind)
	{
	case Kind::Ground:
		return BuildGround(tile, lod);
	case Kind::Water:
		return BuildWater(tile);
	case Kind::Props:
		return BuildProps(tile, lod);
	case Kind::GroundCover:
		return BuildGroundCover(tile, lod);
	}
	// No listed kind gets here. Without a default case, compilers can warn about a new kind that
	// is not handled.
	return {};
}

IndexedMesh LandscapeTiles::BuildLattice(const Tile &tile, int divisions) const
{
	IndexedMesh mesh;
	const int steps = tile.cells * divisions;
	// Dividing whole step counts gives neighbouring tiles identical floats on their shared edge:
	// with 3 divisions, step 30 of a tile at 0 and step 0 of a tile at 10 both compute 30 / 3.
	const auto coordinate = [&](int first, int step)
	{ return static_cast<float>(first * divisions + step) / static_cast<float>(divisions) * landscape.cellSize; };
	for (int z = 0; z <= steps; ++z)
		for (int x = 0; x <= steps; ++x)
		{
			// `above` is the next vertex along z. Vertices of absent cells are added too, since
			// this arithmetic needs full rows. The corners wind so that faces point up, which the
			// steepness test in BuildGround relies on.
			const int index = static_cast<int>(mesh.vertices.size()), above = index + steps + 1;
			mesh.vertices.push_back({{coordinate(tile.x, x), 0.0f, coordinate(tile.z, z)}, Up});
			if (x < steps && z < steps && layout.HasCell(tile.x + x / divisions, tile.z + z / divisions))
				for (const int corner : {index, above, above + 1, index, above + 1, index + 1})
					mesh.indices.push_back(static_cast<std::uint32_t>(corner));
		}
	return mesh;
}

// Every level of detail lies on the same triangles, so neighbours never crack: finer ones only sharpen the colours.
IndexedMesh LandscapeTiles::BuildGround(const Tile &tile, int lod) const
{
	// Level 0 splits a cell in 3 along each axis, level 2 leaves it whole.
	IndexedMesh mesh = BuildLattice(tile, lodCount - lod);
	for (ShapeVertex &vertex : mesh.vertices)
	{
		const LandscapeLayout::Sample ground = layout.GroundAt(vertex.position.x, vertex.position.z);
		vertex.position.y = ground.height;
		vertex.normal = ground.normal;
		vertex.color = GroundColor(vertex.position, ground);
		vertex.emission = ground.glow * bakedGlowEmission;
	}
	// Steep faces are flat shaded, like the rocks. One that is barely steep still looks like the ground beside it.
	for (std::size_t i = 0; i < mesh.indices.size(); i += 3)
	{
		const auto corner = [&](std::size_t k) { return mesh.vertices[mesh.indices[i + k]].position; };
		const Vector3 normal = Normalized(glm::cross(corner(1) - corner(0), corner(2) - corner(0)));
		// Faces with a normal.y of 0.7 or more, up to about 45 degrees, are left alone; at 0.55,
		// about 57 degrees, they are fully rock.
		const float rockiness = 1.0f - SmoothStep(0.55f, 0.7f, normal.y);
		if (rockiness == 0.0f)
			continue;
		// Each corner gets a vertex of its own, since gentler faces sharing the old one still need
		// its smooth normal and colour.
		for (std::size_t k = i; k < i + 3; ++k)
		{
			ShapeVertex copy = mesh.vertices[mesh.indices[k]];
			copy.normal = Normalized(Lerp(copy.normal, normal, rockiness));
			copy.color = Lerp(copy.color, Rgb(landscape.terrain->stone), 0.85f * rockiness) *
						 (1.0f + rockiness * (0.15f * SineNoise(normal * 7.0f) - 0.04f));
			mesh.indices[k] = static_cast<std::uint32_t>(mesh.vertices.size());
			mesh.vertices.push_back(copy);
		}
	}
	return mesh;
}

IndexedMesh LandscapeTiles::BuildWater(const Tile &tile) const
{
	IndexedMesh mesh = BuildLattice(tile, 1);
	std::vector<bool> isWet;
	for (ShapeVertex &vertex : mesh.vertices)
	{
		// The water surface lies at height 0, so ground below it has a positive depth.
		const float depth = -layout.GroundAt(vertex.position.x, vertex.position.z).height;
		isWet.push_back(depth > 0.0f);
		vertex.color = Lerp(Rgb(landscape.shallowWater), Rgb(landscape.deepWater), depth / 2.5f);
		vertex.emission = Clamp01(0.8f - 0.28f * depth); // the water shader's shallowness: 0.8 on the shoreline
	}
	std::vector<std::uint32_t> wet;
	// One wet corner keeps a triangle, so the water runs on under the shore instead of ending
	// short of it.
	for (auto triangle = mesh.indices.begin(); triangle != mesh.indices.end(); triangle += 3)
		if (isWet[triangle[0]] || isWet[triangle[1]] || isWet[triangle[2]])
			wet.insert(wet.end(), triangle, triangle + 3);
	mesh.indices = std::move(wet);
	return mesh;
}

IndexedMesh LandscapeTiles::BuildProps(const Tile &tile, int lod)
{
	IndexedMesh mesh;
	for (const PropInstance *prop : tile.props)
	{
		// Sampled once at the prop's position and faded out over the 5 metres above it. The
		// maximum keeps a prop's own emission from being dimmed.
		const float glow = layout.GroundAt(prop->position.x, prop->position.z).glow * bakedGlowEmission;
		for (ShapeVertex &vertex : Append(mesh, *prop, lod))
			vertex.emission =
				std::max(vertex.emission, glow * Clamp01(1.0f - (vertex.position.y - prop->position.y) / 5.0f));
	}
	return mesh;
}

IndexedMesh LandscapeTiles::BuildGroundCover(const Tile &tile, int lod)
{
	IndexedMesh mesh;
	const Terrain &terrain = *landscape.terrain;
	const float width = static_cast<float>(tile.cells) * landscape.cellSize;
	const Vector2 corner = Vector2(tile.x, tile.z) * landscape.cellSize;
	// Seeding by position gives a tile the same plants at each build, at either level. Negative
	// coordinates wrap round when cast, which is well defined.
	Random random(static_cast<std::uint64_t>(tile.x) * 7919u + static_cast<std::uint64_t>(tile.z));
	// Density counts plants per 100 square metres. The random addend settles the fraction: a 5
	// metre tile with a density of 30 expects 7.5 and gets 7 or 8.
	for (const ScatterRule &rule : landscape.groundCover)
		for (int left = static_cast<int>(width * width * rule.density / 100.0f + random.Value()); left > 0; --left)
		{
			// Braces fix the order of the two draws, which parentheses would leave to the
			// compiler. The draws come before the tests below, so a rejected plant does not shift
			// the ones after it.
			const Vector2 offset{random.Value(), random.Value()};
			const float reach = random.Value(), hardiness = random.Value();
			// Squaring favours short distances: a reach of 0.5 gives 19.25 metres.
			const float fadeDistance = Lerp(minCoverDistance, maxCoverDistance, reach * reach);
			const auto plant = layout.TryScatter(rule, corner + offset * width, random);
			if (!plant || (lod > 0 && fadeDistance < denseCoverDistance) ||
				terrain.DistanceToPath(plant->position) < 0.15f || terrain.Bareness(plant->position) > hardiness)
				continue;
			const LandscapeLayout::Sample ground = layout.GroundAt(plant->position.x, plant->position.z);
			const Vector3 groundColor = GroundColor(plant->position, ground);
			// Plants are lit like the ground and take its colour at the root.
			for (ShapeVertex &vertex : Append(mesh, *plant, 0))
			{
				// The plant's own colour takes over a third of a metre above the root.
				const float height = vertex.position.y - plant->position.y;
				vertex.color = Lerp(groundColor, vertex.color, height * 3.0f);
				vertex.normal = ground.normal;
				vertex.emission = std::max(vertex.emission, ground.glow * bakedGlowEmission);
				vertex.fade = {height + 0.03f, fadeDistance};
			}
		}
	return mesh;
}

Vector3 LandscapeTiles::GroundColor(Vector3 position, const LandscapeLayout::Sample &ground) const
{
	// Red is cut the most, so shaded spots turn cooler as well as darker.
	constexpr Vector3 shadeTint(0.7f, 0.78f, 0.84f);
	return landscape.terrain->ColorAt(position, ground.normal) * Lerp(One, shadeTint, ground.shade);
}

std::span<ShapeVertex> LandscapeTiles::Append(IndexedMesh &target, const PropInstance &prop, int lod)
{
	// Props with the same shape and level reuse one welded mesh. This fills the cache, so one
	// object must not build on two threads at once.
	const auto [entry, isNew] = prototypes.try_emplace({prop.shape, lod});
	if (isNew)
		entry->second =
			IndexedMesh::Weld(ShapeBuilder(nullptr, std::min(lod, prop.shape->coarsestLod)).Build(*prop.shape));
	const IndexedMesh &prototype = entry->second;

	const std::size_t first = target.vertices.size();
	for (const std::uint32_t index : prototype.indices)
		target.indices.push_back(static_cast<std::uint32_t>(first) + index);
	target.vertices.insert(target.vertices.end(), prototype.vertices.begin(), prototype.vertices.end());
	const std::span<ShapeVertex> added = std::span(target.vertices).subspan(first);
	const glm::mat3 rotation = glm::mat3_cast(prop.rotation);
	for (ShapeVertex &vertex : added)
	{
		vertex.position = prop.position + rotation * (vertex.position * prop.size);
		// Dividing by the size keeps normals perpendicular under uneven scaling: doubling the
		// height turns (1, 1, 0) into (1, 0.5, 0). No component of the size may be zero.
		vertex.normal = rotation * (vertex.normal / prop.size); // the shader normalizes
		vertex.color *= prop.tint;
	}
	// The span points into the target's vertices, so it holds until the next append.
	return added;
}

}
