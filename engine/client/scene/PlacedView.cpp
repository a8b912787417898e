/*
 * Ties a scene node to the object of one component. The node is below the root only while shown;
 * when the object moves, the view reports itself to the SceneView once and stays marked until
 * Follow copies the new place. CoatOf and OutlineAround choose the material, tint and outline for
 * drawing.
 */
#include "engine/client/scene/PlacedView.h"

#include "engine/client/window/Graphics.h"
#include "engine/core/object/EnumNames.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

PlacedView::PlacedView(SceneView &view, Component &component)
	: view(view), object(component.Self()), node(view.Scene().createSceneNode())
{
	object.Watch(*this);
}

PlacedView::~PlacedView()
{
	// Using no materials ends every subscription made in the name of this renderer.
	if (user)
		Use({}, *user);
	object.Unwatch(*this);
	view.Forget(*this);
	view.Scene().destroySceneNode(node);
}

void PlacedView::SetShown(bool value)
{
	if (std::exchange(isShown, value) == value)
		return;
	Ogre::SceneNode *root = view.Scene().getRootSceneNode();
	if (value)
	{
		root->addChild(node);
		// A hidden view ignores moves, so the node may be out of date by now.
		Follow();
	}
	else
		root->removeChild(node);
}

void PlacedView::Follow()
{
	hasMoved = false;
	node->setPosition(ToOgre(object.Position()));
	node->setOrientation(ToOgre(object.Rotation()));
	node->setScale(ToOgre(object.Scale() * size));
}

void PlacedView::ObjectChanged(SceneObject &, ObjectChange change)
{
	if (change == ObjectChange::Layer && user)
		user->Changed();
	// An object that moves again before Follow has run is already reported.
	if (change != ObjectChange::Place || hasMoved || !isShown)
		return;
	hasMoved = true;
	view.HasMoved(*this);
}

void PlacedView::Use(std::vector<MaterialPtr> value, Renderer &renderer)
{
	user = &renderer;
	std::erase_if(value, [](const MaterialPtr &material) { return !material; });
	if (used == value)
		return;
	// The old materials go first; otherwise one that is in both lists would end up without its
	// user.
	for (const MaterialPtr &material : used)
		view.UsesNoMore(*material, renderer);
	used = std::move(value);
	for (const MaterialPtr &material : used)
		view.Uses(*material, renderer);
}

Coat CoatOf(const SurfaceMaterial *material, const Renderer &renderer, const std::string &kind)
{
	const Surface surface = material ? material->surface : Surface::Solid;
	const Color own = material ? material->GetColor() : Color(), tint = renderer.Tint();
	Coat coat;
	// Both alphas multiply, so a material at 0.8 under a tint of 0.5 comes out at 0.4 and is
	// clear.
	coat.tint = {own.r * tint.r, own.g * tint.g, own.b * tint.b, own.a * tint.a};
	coat.isClear = coat.tint.w < 0.998f;
	std::string name = surface == Surface::Solid ? kind : std::string(NameOf(surface));
	if (coat.isClear && surface != Surface::Water)
		name += "Clear";
	// Hidden or almost invisible surfaces keep a null material, which callers have to expect.
	if (surface != Surface::Hidden && coat.tint.w > 0.004f)
		coat.material = Ogre::MaterialManager::getSingleton().getByName(name);
	return coat;
}

const Outline *OutlineAround(const Component &component)
{
	// Walks upwards and passes over outlines that aren't running, so the nearest running one wins.
	for (const SceneObject *object = &component.Self(); object; object = object->Parent())
		if (const Outline *outline = object->Get<Outline>(); outline && outline->IsRunning())
			return outline;
	return nullptr;
}

}
