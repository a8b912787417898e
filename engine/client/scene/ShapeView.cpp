#include "engine/client/scene/ShapeView.h"

#include "engine/client/scene/SceneView.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

ShapeView::ShapeView(SceneView &view, ShapeRenderer &renderer) : PlacedView(view, renderer), renderer(renderer) {}

ShapeView::~ShapeView()
{
	Clear();
}

void ShapeView::Clear()
{
	for (Ogre::Entity *entity : entities)
		view.Scene().destroyEntity(entity);
	entities.clear();
	node->removeAndDestroyAllChildren();
}

void ShapeView::Add(const std::vector<Ogre::MeshPtr> &meshes, const Coat &coat, bool castsShadows, float outline)
{
	if (!coat.material)
		return;
	for (const Ogre::MeshPtr &mesh : meshes)
	{
		Ogre::Entity *entity = view.Scene().createEntity(mesh);
		entity->setMaterial(coat.material);
		entity->setCastShadows(castsShadows && !coat.isClear);
		entity->setVisibilityFlags(VisibilityFlags());
		entity->getSubEntity(0)->setCustomParameter(2, coat.tint);
		if (outline > 0.0f)
			entity->getSubEntity(0)->setCustomParameter(3, Ogre::Vector4(outline));
		if (coat.isClear) // after all that is solid, in the order that the game wishes
			entity->setRenderQueueGroupAndPriority(
				DrawClearThings, static_cast<Ogre::ushort>(std::clamp(renderer.SortingOrder() + 30000, 0, 60000)));
		entities.push_back(entity);
		// What is out of sight is found by nodes, so parts of a large shape have one each.
		(meshes.size() > 1 ? node->createChildSceneNode() : node)->attachObject(entity);
	}
}

void ShapeView::Update()
{
	const Shape *shape = renderer.GetShape();
	if (!shape || !renderer.IsRunning())
		return SetShown(false);
	Use(renderer.Materials(), renderer);
	SetShown(true);

	Look now{.shape = shape,
			 .tint = renderer.Tint(),
			 .castsShadows = renderer.CastsShadows() && shape->castsShadows,
			 .sortingOrder = renderer.SortingOrder(),
			 .layer = renderer.Self().Layer(),
			 .outline = OutlineAround(renderer)};
	for (const MaterialPtr &material : renderer.Materials())
		now.materials.emplace_back(material, material ? material->Version() : 0);
	if (now.materials.empty() || !now.materials.front().first)
	{
		now.materials.resize(std::max<std::size_t>(now.materials.size(), 1));
		now.materials.front() = {shape->material, shape->material ? shape->material->Version() : 0};
	}
	if (now.outline)
	{
		now.outlineColor = now.outline->color;
		now.outlineWidth = now.outline->width;
	}
	if (look == now)
		return;
	look = now;
	Clear();
	const auto &meshes = view.MeshesOf(*shape);
	for (const auto &[material, version] : now.materials)
		Add(meshes, CoatOf(material, renderer, "Solid"), now.castsShadows && entities.empty());
	if (now.outline)
		Add(view.OutlineOf(*shape),
			{Ogre::MaterialManager::getSingleton().getByName("Outline"),
			 {now.outlineColor.r, now.outlineColor.g, now.outlineColor.b, now.outlineColor.a}},
			false, now.outlineWidth);
}

}
