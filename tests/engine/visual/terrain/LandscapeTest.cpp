#include <gtest/gtest.h>

#include "engine/visual/RegisterVisual.h"
#include "engine/visual/terrain/LandscapeTiles.h"
#include "engine/visual/terrain/Terrain.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// A pond in the west, a plateau in the east and a path from south to north between them.
struct Landscapes : testing::Test
{
	Landscapes() { RegisterVisual(); }

	const Landscape &Load()
	{
		peer.emplace(TestPeer::Files{
			{"Ground.json",
			 R"({"class": "Terrain", "innerRadius": 30, "level": 2, "paths": [{"points": [[0, -40], [0, 40]]}],
				"stamps": [{"center": [-15, 0], "radii": [8, 8], "height": -2}, {"center": [15, 0], "radii": [9, 9], "height": 5}]})"},
			{"Post.json", R"({"class": "Shape", "footprint": 1, "blocksCamera": false, "parts": [{"box": [1, 3, 1]}],
				"collision": [{"box": [1, 3, 1]}]})"},
			{"Land.json", R"({"class": "Landscape", "terrain": "Ground", "clearings": [[15, 0, 4]],
				"scatter": [{"shapes": ["Post"], "density": 20, "ring": [0, 28]}]})"}});
		return *(*peer)->content.Find<Landscape>("Land");
	}

	std::optional<TestPeer> peer;
};

}

TEST_F(Landscapes, ScatteredPropsStandOnFreeGround)
{
	const LandscapeLayout &layout = *Load().Layout();
	ASSERT_GT(layout.Props().size(), 100u);
	for (const PropInstance &prop : layout.Props())
	{
		const Vector3 p = prop.position;
		EXPECT_FLOAT_EQ(p.y, layout.GroundAt(p.x, p.z).height);
		EXPECT_GT(p.y, 0.0f) << "in the pond";
		EXPECT_GT(std::abs(p.x), 1.5f) << "on the path";
		EXPECT_GT(std::hypot(p.x - 15.0f, p.z), 4.5f) << "in the clearing";
		const auto overlaps = [&](const PropInstance &other) { return Distance(other.position, p) < 1.6f; };
		EXPECT_EQ(std::ranges::count_if(layout.Props(), overlaps), 1);
	}
	EXPECT_EQ(layout.CollisionGeometry(LandscapePart::Trunks).vertices.size(), 8 * layout.Props().size());
	EXPECT_TRUE(layout.CollisionGeometry(LandscapePart::Solids).indices.empty());
}

// Otherwise tiles of different detail would crack, and feet would hover or sink.
TEST_F(Landscapes, TheSolidGroundAndEveryLevelOfDetailAreOneSurface)
{
	const Landscape &landscape = Load();
	const LandscapeLayout &layout = *landscape.Layout();
	const auto maxError = [&](const std::vector<std::uint32_t> &indices, const auto &positionOf)
	{
		float error = 0.0f;
		for (std::size_t i = 0; i < indices.size(); i += 3)
		{
			const Vector3 p = (positionOf(indices[i]) + positionOf(indices[i + 1]) + positionOf(indices[i + 2])) / 3.0f;
			error = std::max(error, std::abs(p.y - layout.GroundAt(p.x, p.z).height));
		}
		return error;
	};
	const LandscapeLayout::Triangles solid = layout.CollisionGeometry(LandscapePart::Ground);
	EXPECT_LT(maxError(solid.indices, [&](std::uint32_t i) { return solid.vertices[i]; }), 1e-3f);

	LandscapeTiles tiles(landscape);
	for (int lod = 0; lod < LandscapeTiles::lodCount; ++lod)
	{
		std::size_t indexCount = 0;
		for (const LandscapeTiles::Tile &tile : tiles.Tiles())
			if (tile.kind == LandscapeTiles::Kind::Ground)
			{
				const IndexedMesh mesh = tiles.Build(tile, lod);
				indexCount += mesh.indices.size();
				EXPECT_LT(maxError(mesh.indices, [&](std::uint32_t i) { return mesh.vertices[i].position; }), 1e-3f);
			}
		const auto divisions = static_cast<std::size_t>(LandscapeTiles::lodCount - lod);
		EXPECT_EQ(indexCount, solid.indices.size() * divisions * divisions);
	}
}
