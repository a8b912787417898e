#pragma once

#include <array>
#include <memory>
#include <optional>

#include "engine/client/scene/NodeProxy.h"
#include "engine/visual/terrain/LandscapeTiles.h"

namespace Talvaro
{

// The render proxy of a LandscapeRenderer: one scene node per tile. A tile's mesh for a level of detail is built when
// the camera first needs it, and then kept.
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

	void Clear();
	void Show(const LandscapeTiles::Tile &tile, TileView &tileView, int lod);
	Ogre::Entity *MakeEntity(const LandscapeTiles::Tile &tile, int lod);

	LandscapeRenderer &renderer;
	const Landscape *landscape = nullptr;
	std::unique_ptr<LandscapeTiles> tiles;
	std::vector<TileView> tileViews;
	std::optional<Vector3> lastEye;
};

}
