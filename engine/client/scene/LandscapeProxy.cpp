#include "engine/client/scene/LandscapeProxy.h"

#include <algorithm>
#include <utility>

#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

// Copied to the GPU; more would stall the frames.
constexpr float uploadBytesPerSecond = 8e6f;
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
	const bool isFirst = !lastEye;
	// The threshold also keeps a camera that trembles on a border from switching tiles back and forth.
	if (isFirst || Distance(*lastEye, eye) >= 0.5f)
	{
		lastEye = eye;
		missing.clear();
		for (std::size_t i = 0; i < tileViews.size(); ++i)
		{
			const LandscapeTiles::Tile &tile = tiles->Tiles()[i];
			const TileLod next{i, tiles->SelectLod(tile, eye), tiles->DistanceTo(tile, eye)};
			if (next.lod != tileViews[i].lod && !TryShow(next))
				missing.push_back(next);
		}
		std::ranges::sort(missing, {}, &TileLod::distance);
	}
	if (missing.empty() || !worker.IsDone())
		return;
	if (isFirst)
		for (const TileLod &next : missing)
			AddEntity(Build(next));
	const auto bytesPerFrame =
		static_cast<std::size_t>(uploadBytesPerSecond * view.App().clock.UnscaledDeltaTime()) + 1;
	for (std::size_t left = bytesPerFrame; !built.empty() && built.front().mesh.Continue(left); built.pop_front())
		AddEntity(std::move(built.front()));
	std::erase_if(missing, [&](const TileLod &next) { return TryShow(next); });
	if (built.empty() && !missing.empty())
		worker.Start(
			[this, missing = missing, bytesPerFrame]
			{
				std::size_t bytes = 0;
				for (auto next = missing.begin(); next != missing.end() && bytes < bytesPerFrame; ++next)
					bytes += built.emplace_back(Build(*next)).mesh.Bytes();
			});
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
	built.clear();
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
