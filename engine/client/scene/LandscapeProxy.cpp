#include "engine/client/scene/LandscapeProxy.h"

#include "engine/client/scene/MeshUpload.h"

namespace Talvaro
{

LandscapeProxy::LandscapeProxy(SceneView &view, LandscapeRenderer &renderer)
	: NodeProxy(view, renderer), renderer(renderer)
{
}

LandscapeProxy::~LandscapeProxy()
{
	view.Unregister(*this);
	Clear();
}

void LandscapeProxy::Update()
{
	SetVisible(renderer.IsRunning());
	if (std::exchange(landscape, renderer.landscape) == renderer.landscape)
		return;
	Clear();
	if (!landscape || !landscape->Layout())
		return;
	tiles = std::make_unique<LandscapeTiles>(*landscape);
	tileViews.resize(tiles->Tiles().size());
}

void LandscapeProxy::SelectLods(Vector3 eye)
{
	// The threshold also keeps a camera that trembles on a border from switching tiles back and forth.
	if (lastEye && Distance(*lastEye, eye) < 0.5f)
		return;
	lastEye = eye;
	for (std::size_t i = 0; i < tileViews.size(); ++i)
		if (const int lod = tiles->SelectLod(tiles->Tiles()[i], eye); lod != tileViews[i].lod)
			Show(tiles->Tiles()[i], tileViews[i], lod);
}

void LandscapeProxy::Clear()
{
	for (const TileView &tileView : tileViews)
	{
		for (const auto &entity : tileView.lods)
			if (entity.value_or(nullptr))
			{
				const Ogre::MeshPtr mesh = (*entity)->getMesh();
				view.Scene().destroyEntity(*entity);
				Ogre::MeshManager::getSingleton().remove(mesh);
			}
		if (tileView.node)
			view.Scene().destroySceneNode(tileView.node);
	}
	tileViews.clear();
	tiles.reset();
	lastEye.reset();
}

void LandscapeProxy::Show(const LandscapeTiles::Tile &tile, TileView &tileView, int lod)
{
	tileView.lod = lod;
	if (tileView.node && tileView.node->getParent())
	{
		tileView.node->detachAllObjects();
		node->removeChild(tileView.node);
	}
	if (lod < 0)
		return;
	auto &entity = tileView.lods[static_cast<std::size_t>(lod)];
	if (!entity)
		entity = MakeEntity(tile, lod);
	if (!*entity)
		return;
	if (!tileView.node)
		tileView.node = view.Scene().createSceneNode();
	tileView.node->attachObject(*entity);
	node->addChild(tileView.node);
}

Ogre::Entity *LandscapeProxy::MakeEntity(const LandscapeTiles::Tile &tile, int lod)
{
	const bool isWater = tile.kind == LandscapeTiles::Kind::Water;
	const bool isNearProps = tile.kind == LandscapeTiles::Kind::Props && lod == 0;
	const MaterialBinding binding =
		BindMaterial(isWater ? landscape->water : nullptr, renderer, isNearProps ? "Foliage" : "Solid");
	const IndexedMesh mesh = tiles->Build(tile, lod);
	if (mesh.indices.empty() || !binding.material)
		return nullptr;
	Ogre::Entity *entity = view.Scene().createEntity(MakeMesh(mesh));
	entity->setMaterial(binding.material);
	entity->setCastShadows(renderer.CastsShadows() && tile.kind == LandscapeTiles::Kind::Props &&
						   lod < LandscapeTiles::lodCount - 1);
	entity->setVisibilityFlags(VisibilityFlags());
	entity->getSubEntity(0)->setCustomParameter(2, binding.tint);
	if (binding.isTransparent)
		entity->setRenderQueueGroupAndPriority(TransparentQueue, 0);
	else if (tile.kind != LandscapeTiles::Kind::GroundCover)
	{
		// Roughly front to back, the ground last, so that the depth test spares the shading of hidden pixels.
		const int order = lod + (tile.kind == LandscapeTiles::Kind::Ground ? LandscapeTiles::lodCount : 0);
		entity->setRenderQueueGroupAndPriority(
			Ogre::RENDER_QUEUE_MAIN, static_cast<Ogre::ushort>(Ogre::Renderable::DEFAULT_PRIORITY + 1 + order));
	}
	return entity;
}

}
