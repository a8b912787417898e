#pragma once

#include <vector>

#include <Ogre.h>

#include "engine/client/scene/SceneView.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/visual/scene/SurfaceMaterial.h"

namespace Talvaro
{

class Outline;

// What the renderer keeps for one component that stands somewhere: a node that follows the component's object.
class PlacedView : public VisualMirror, private ObjectWatcher
{
public:
	PlacedView(SceneView &view, Component &component);
	~PlacedView() override;

	void SetShown(bool value);
	void Follow(); // to where its object is now

protected:
	// Materials in use, so that their changes reach the renderer.
	void Use(std::vector<MaterialPtr> value, Renderer &renderer);
	unsigned VisibilityFlags() const { return 1u << object.Layer(); }

	SceneView &view;
	SceneObject &object;
	Ogre::SceneNode *node;
	float size = 1.0f; // on top of the object's scale

private:
	void ObjectChanged(SceneObject &changed, ObjectChange change) override;

	std::vector<MaterialPtr> used;
	Renderer *user = nullptr;
	bool isShown = false, hasMoved = false;
};

// How a material is drawn.
struct Coat
{
	Ogre::MaterialPtr material;
	Ogre::Vector4 tint;
	bool isClear = false;
};
// `kind` is the material's name without its ending: "Solid", "Figure".
Coat CoatOf(const SurfaceMaterial *material, const Renderer &renderer, const std::string &kind);
// The running outline on the object of this component or above; none is the usual case.
const Outline *OutlineAround(const Component &component);

}
