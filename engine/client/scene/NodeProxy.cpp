/*
 * Keeps a scene node in step with the object of one component. The node hangs below the scene's
 * root only while visible; a move merely marks the proxy, and SceneView copies the transform once
 * in its next update. BindMaterial and FindOutline work out what a renderer is drawn with.
 */
#include "engine/client/scene/NodeProxy.h"

#include "engine/client/window/Graphics.h"
#include "engine/core/object/EnumNames.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

NodeProxy::NodeProxy(SceneView &view, Component &component)
	: view(view), object(component.Self()), node(view.Scene().createSceneNode())
{
	object.Watch(*this);
}

NodeProxy::~NodeProxy()
{
	// An empty list ends all material subscriptions, which hold a reference to the renderer.
	if (owner)
		TrackMaterials({}, *owner);
	object.Unwatch(*this);
	view.Unregister(*this);
	view.Scene().destroySceneNode(node);
}

void NodeProxy::SetVisible(bool value)
{
	if (std::exchange(isVisible, value) == value)
		return;
	Ogre::SceneNode *root = view.Scene().getRootSceneNode();
	if (value)
	{
		root->addChild(node);
		// Moves are ignored while the node is hidden, so it has to catch up when shown.
		SyncTransform();
	}
	else
		root->removeChild(node);
}

void NodeProxy::SyncTransform()
{
	isTransformDirty = false;
	node->setPosition(ToOgre(object.Position()));
	node->setOrientation(ToOgre(object.Rotation()));
	node->setScale(ToOgre(object.Scale() * extraScale));
}

void NodeProxy::ObjectChanged(SceneObject &, ObjectChange change)
{
	// VisibilityFlags depends on the layer, so the renderer has to be updated when it changes.
	if (change == ObjectChange::Layer && owner)
		owner->Changed();
	// The flag keeps an object that moves several times in a frame from being queued more than
	// once.
	if (change != ObjectChange::Transform || isTransformDirty || !isVisible)
		return;
	isTransformDirty = true;
	view.MarkMoved(*this);
}

void NodeProxy::TrackMaterials(std::vector<MaterialPtr> value, Renderer &renderer)
{
	owner = &renderer;
	std::erase_if(value, [](const MaterialPtr &material) { return !material; });
	if (trackedMaterials == value)
		return;
	// Old materials are removed before new ones are added; the other way round, a material in both
	// lists would lose its user.
	for (const MaterialPtr &material : trackedMaterials)
		view.RemoveMaterialUser(*material, renderer);
	trackedMaterials = std::move(value);
	for (const MaterialPtr &material : trackedMaterials)
		view.AddMaterialUser(*material, renderer);
}

MaterialBinding BindMaterial(const SurfaceMaterial *material, const Renderer &renderer, const std::string &baseName)
{
	const Surface surface = material ? material->surface : Surface::Solid;
	const Color base = material ? material->GetColor() : Color(), tint = renderer.Tint();
	MaterialBinding binding;
	binding.tint = {base.r * tint.r, base.g * tint.g, base.b * tint.b, base.a * tint.a};
	binding.isLate = material && material->renderOrder > 2000; // the default
	// Water counts as transparent even at full alpha. Otherwise the product decides: a base alpha
	// of 0.5 and a tint alpha of 0.5 give 0.25.
	binding.isTransparent = binding.tint.w < 0.998f || surface == Surface::Water;
	std::string name = surface == Surface::Solid ? baseName : std::string(NameOf(surface));
	// Transparent foliage shares "SolidTransparent", while "Skinned" becomes "SkinnedTransparent".
	// Water keeps its name.
	if (binding.isTransparent && surface != Surface::Water)
		name = (name == "Foliage" ? "Solid" : name) + "Transparent";
	// The material stays null for hidden surfaces and for an alpha of 0.004 or less, so callers
	// must expect null.
	if (surface != Surface::Hidden && binding.tint.w > 0.004f)
		binding.material = Ogre::MaterialManager::getSingleton().getByName(name);
	return binding;
}

const Outline *FindOutline(const Component &component)
{
	// An outline that isn't running doesn't end the search, so one further up can still apply.
	for (const SceneObject *object = &component.Self(); object; object = object->Parent())
		if (const Outline *outline = object->Get<Outline>(); outline && outline->IsRunning())
			return outline;
	return nullptr;
}

}
