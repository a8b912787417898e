#include "engine/client/ShapeView.h"

#include "engine/visual/Outline.h"
#include "engine/visual/ShapeRenderer.h"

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
				Ogre::RENDER_QUEUE_6, static_cast<Ogre::ushort>(std::clamp(renderer.SortingOrder() + 30000, 0, 60000)));
		entities.push_back(entity);
		// What is out of sight is found by nodes, so parts of a large shape have one each.
		(meshes.size() > 1 ? node->createChildSceneNode() : node)->attachObject(entity);
	}
}

void ShapeView::Update()
{
	Clear();
	Use(renderer.Materials(), renderer);
	if (!renderer.GetShape() || !renderer.IsRunning())
		return SetShown(false);

	const auto &meshes = view.MeshesOf(*renderer.GetShape());
	for (std::size_t i = 0; i < std::max<std::size_t>(renderer.Materials().size(), 1); ++i)
	{
		const SurfaceMaterial *material = i < renderer.Materials().size() ? renderer.Materials()[i] : nullptr;
		Add(meshes, CoatOf(material, renderer, "Solid"), renderer.CastsShadows() && i == 0);
	}
	if (const Outline *outline = OutlineAround(renderer))
	{
		Coat coat{Ogre::MaterialManager::getSingleton().getByName("Outline"),
				  {outline->color.r, outline->color.g, outline->color.b, outline->color.a}};
		Add(view.OutlineOf(*renderer.GetShape()), coat, false, outline->width);
	}
	SetShown(true);
}

}
