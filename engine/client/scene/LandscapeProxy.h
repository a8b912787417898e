#pragma once

#include <array>
#include <deque>
#include <memory>
#include <optional>

#include "engine/client/scene/MeshUpload.h"
#include "engine/client/scene/NodeProxy.h"
#include "engine/core/async/BackgroundJob.h"
#include "engine/visual/terrain/LandscapeTiles.h"

namespace Talvaro
{

// The render proxy of a LandscapeRenderer: one scene node per tile. A tile's mesh for a level of detail is built when
// the camera first needs it, and then kept. A worker builds them, the nearest first; only those of the first picture
// are built at once.
class LandscapeProxy : public NodeProxy
{
public:
	LandscapeProxy(SceneView &view, LandscapeRenderer &renderer);
	~LandscapeProxy() override;

	void Update();
	void SelectLods(Vector3 eye);

private:
	struct TileView
	{
		Ogre::SceneNode *node = nullptr; // in the scene graph only while it shows something
		std::array<std::optional<Ogre::Entity *>, LandscapeTiles::lodCount> lods; // null: built, but empty
		int lod = -1;
	};

	struct TileLod
	{
		std::size_t tile;
		int lod; // -1: not drawn
		float distance; // from the camera
	};
	struct BuiltTile : TileLod
	{
		GradualMeshUpload mesh;
	};

	void Clear();
	BuiltTile Build(const TileLod &next) const; // on any thread, but one at a time
	void AddEntity(BuiltTile next);
	bool TryShow(const TileLod &next); // false if its mesh has not been built
	Ogre::Entity *MakeEntity(const LandscapeTiles::Tile &tile, int lod, GradualMeshUpload &mesh);

	LandscapeRenderer &renderer;
	const Landscape *landscape = nullptr;
	std::unique_ptr<LandscapeTiles> tiles;
	std::vector<TileView> tileViews;
	std::optional<Vector3> lastEye;
	std::vector<TileLod> missing; // the tiles keep their old detail until these are built

	std::deque<BuiltTile> built; // by the worker
	BackgroundJob worker;
};

}
