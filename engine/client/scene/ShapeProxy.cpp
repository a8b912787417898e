#include "engine/client/scene/ShapeProxy.h"

#include "engine/client/scene/SceneView.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

ShapeProxy::ShapeProxy(SceneView &view, ShapeRenderer &renderer) : NodeProxy(view, renderer), renderer(renderer) {}

ShapeProxy::~ShapeProxy()
{
	Clear();
}

void ShapeProxy::Clear()
{
	for (Ogre::Entity *entity : entities)
		view.Scene().destroyEntity(entity);
	entities.clear();
	node->removeAndDestroyAllChildren();
}

void ShapeProxy::Add(const std::vector<Ogre::MeshPtr> &meshes, const MaterialBinding &binding, bool castsShadows,
					 Vector2 outline)
{
	if (!binding.material)
		return;
	for (const Ogre::MeshPtr &mesh : meshes)
	{
		Ogre::Entity *entity = view.Scene().createEntity(mesh);
		entity->setMaterial(binding.material);
		entity->setCastShadows(castsShadows && !binding.isTransparent);
		entity->setVisibilityFlags(VisibilityFlags());
		entity->getSubEntity(0)->setCustomParameter(2, binding.tint);
		entity->getSubEntity(0)->setCustomParameter(3, {outline.x, outline.y, 0.0f, 0.0f});
		if (binding.isTransparent) // after opaque geometry, by sorting order
			entity->setRenderQueueGroupAndPriority(
				binding.isLate ? LateQueue : TransparentQueue,
				static_cast<Ogre::ushort>(std::clamp(renderer.SortingOrder() + 30000, 0, 60000)));
		entities.push_back(entity);
		// Ogre culls per node, so each cell of a large shape gets its own.
		(meshes.size() > 1 ? node->createChildSceneNode() : node)->attachObject(entity);
	}
}

void ShapeProxy::Update()
{
	const Shape *shape = renderer.GetShape();
	if (!shape || !renderer.IsRunning())
		return SetVisible(false);
	TrackMaterials(renderer.Materials(), renderer);
	SetVisible(true);

	State current{.shape = shape,
				  .tint = renderer.Tint(),
				  .castsShadows = renderer.CastsShadows() && shape->castsShadows,
				  .sortingOrder = renderer.SortingOrder(),
				  .layer = renderer.Self().Layer(),
				  .outline = FindOutline(renderer)};
	for (const MaterialPtr &material : renderer.Materials())
		current.materials.emplace_back(material, material ? material->Version() : 0);
	if (current.materials.empty() || !current.materials.front().first)
	{
		current.materials.resize(std::max<std::size_t>(current.materials.size(), 1));
		current.materials.front() = {shape->material, shape->material ? shape->material->Version() : 0};
	}
	if (current.outline)
	{
		current.outlineColor = current.outline->color;
		current.outlineWidth = current.outline->width;
	}
	if (state == current)
		return;
	state = current;
	Clear();
	const auto &meshes = view.GetMeshes(*shape);
	// A tree that can be felled fades before the camera like those of the landscape.
	const bool isFoliage =
		std::ranges::any_of(shape->Mesh().vertices, [](const ShapeVertex &v) { return v.sway > 0.0f; });
	bool isSeeThrough = false;
	for (const auto &[material, version] : current.materials)
	{
		const MaterialBinding binding = BindMaterial(material, renderer, isFoliage ? "Foliage" : "Solid");
		isSeeThrough |= binding.isTransparent;
		Add(meshes, binding, current.castsShadows && entities.empty());
	}
	if (current.outline && !isSeeThrough) // it would show the whole hull
		Add(view.GetOutlineMeshes(*shape),
			{Ogre::MaterialManager::getSingleton().getByName("Outline"),
			 {current.outlineColor.r, current.outlineColor.g, current.outlineColor.b, current.outlineColor.a}},
			false, {current.outlineWidth, isFoliage ? 1.0f : 0.0f});
}

}
