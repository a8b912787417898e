#pragma once

#include <map>
#include <span>
#include <vector>

#include "engine/visual/terrain/LandscapeLayout.h"

namespace Talvaro
{

// Cuts a landscape into square tiles and builds their meshes on demand, one draw call each. Props are merged by static
// batching.
class LandscapeTiles
{
public:
	static constexpr int lodCount = 3;

	enum class Kind
	{
		Ground,
		Water,
		Props,
		GroundCover,
	};
	struct Tile
	{
		Kind kind;
		int x, z;  // the first grid cell
		int cells; // along each side
		std::vector<const PropInstance *> props;
	};

	// The landscape must have a layout.
	explicit LandscapeTiles(const Landscape &landscape);

	const std::vector<Tile> &Tiles() const { return tiles; }
	// Along the ground, in metres, to the tile's edge.
	float DistanceTo(const Tile &tile, Vector3 eye) const;
	// The level of detail for a camera at `eye`, or -1 if the tile is not drawn.
	int SelectLod(const Tile &tile, Vector3 eye) const;
	// The mesh may be empty.
	IndexedMesh Build(const Tile &tile, int lod);

private:
	// Triangulates the tile's cells, each split `divisions` times along both axes. Only positions are set.
	IndexedMesh BuildLattice(const Tile &tile, int divisions) const;
	IndexedMesh BuildGround(const Tile &tile, int lod) const;
	IndexedMesh BuildWater(const Tile &tile) const;
	IndexedMesh BuildProps(const Tile &tile, int lod);
	IndexedMesh BuildGroundCover(const Tile &tile, int lod);
	Vector3 GroundColor(Vector3 position, const LandscapeLayout::Sample &ground) const;
	// Appends a transformed copy of the prop's mesh and returns the new vertices.
	std::span<ShapeVertex> Append(IndexedMesh &target, const PropInstance &prop, int lod);

	const Landscape &landscape;
	const LandscapeLayout &layout;
	std::vector<Tile> tiles;
	std::map<std::pair<const Shape *, int>, IndexedMesh> prototypes; // by level of detail
};

}
