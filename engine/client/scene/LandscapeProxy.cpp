#include "engine/client/scene/LandscapeProxy.h"

#include <algorithm>
#include <limits>

namespace Talvaro
{

namespace
{

// A camera that moves further in one frame has not walked there, nor swung round its figure.
constexpr float jumpDistance = 30.0f;

}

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
	if (!tiles)
		return;
	// The threshold also keeps a camera that trembles on a border from switching tiles back and forth.
	const float moved = lastEye ? Distance(*lastEye, eye) : std::numeric_limits<float>::infinity();
	if (moved >= 0.5f)
	{
		lastEye = eye;
		missing.clear();
		for (std::size_t i = 0; i < tileViews.size(); ++i)
			if (const int lod = tiles->SelectLod(tiles->Tiles()[i], eye); lod != tileViews[i].lod && !TryShow({i, lod}))
				missing.push_back({i, lod});
		std::ranges::sort(missing, {}, &TileLod::lod); // the nearest first
	}
	if (missing.empty() || (moved < jumpDistance && !worker.IsDone()))
		return;
	worker.Wait();
	if (built && moved < jumpDistance && !built->mesh.Continue())
		return;
	if (built)
		AddEntity(*std::exchange(built, std::nullopt));
	std::erase_if(missing,
				  [&](const TileLod &next)
				  {
					  if (moved >= jumpDistance && !TryShow(next))
						  AddEntity(Build(next));
					  return TryShow(next);
				  });
	if (!missing.empty())
		worker.Start([this, next = missing.front()] { built = Build(next); });
}

LandscapeProxy::BuiltTile LandscapeProxy::Build(const TileLod &next) const
{
	return {next, GradualMeshUpload(PackedMesh(tiles->Build(tiles->Tiles()[next.tile], next.lod)))};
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
	worker.Wait();
	built.reset();
	missing.clear();
	tiles.reset();
	lastEye.reset();
}

bool LandscapeProxy::TryShow(const TileLod &next)
{
	TileView &tileView = tileViews[next.tile];
	const bool isDrawn = next.lod >= 0;
	if (isDrawn && !tileView.lods[static_cast<std::size_t>(next.lod)])
		return false;
	tileView.lod = next.lod;
	if (tileView.node && tileView.node->getParent())
	{
		tileView.node->detachAllObjects();
		node->removeChild(tileView.node);
	}
	Ogre::Entity *const entity = isDrawn ? *tileView.lods[static_cast<std::size_t>(next.lod)] : nullptr;
	if (!entity)
		return true;
	if (!tileView.node)
		tileView.node = view.Scene().createSceneNode();
	tileView.node->attachObject(entity);
	node->addChild(tileView.node);
	return true;
}

void LandscapeProxy::AddEntity(BuiltTile next)
{
	tileViews[next.tile].lods[static_cast<std::size_t>(next.lod)] =
		MakeEntity(tiles->Tiles()[next.tile], next.lod, next.mesh);
}

Ogre::Entity *LandscapeProxy::MakeEntity(const LandscapeTiles::Tile &tile, int lod, GradualMeshUpload &mesh)
{
	const bool isWater = tile.kind == LandscapeTiles::Kind::Water;
	const bool isNearProps = tile.kind == LandscapeTiles::Kind::Props && lod == 0;
	const MaterialBinding binding =
		BindMaterial(isWater ? landscape->water : nullptr, renderer, isNearProps ? "Foliage" : "Solid");
	if (mesh.IsEmpty() || !binding.material)
		return nullptr;
	Ogre::Entity *entity = view.Scene().createEntity(mesh.Finish());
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
