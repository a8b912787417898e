#pragma once

#include <vector>

#include <Ogre.h>

#include "engine/client/scene/SceneView.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/visual/scene/SurfaceMaterial.h"

namespace Talvaro
{

class Outline;

// Base class of render proxies that own a scene node following their component's object.
class NodeProxy : public RenderProxy, private ObjectWatcher
{
public:
	NodeProxy(SceneView &view, Component &component);
	~NodeProxy() override;

	void SetVisible(bool value);
	void SyncTransform(); // copies the object's world transform to the node

protected:
	// Subscribes the renderer to changes of these materials.
	void TrackMaterials(std::vector<MaterialPtr> value, Renderer &renderer);
	unsigned VisibilityFlags() const { return 1u << object.Layer(); }

	SceneView &view;
	SceneObject &object;
	Ogre::SceneNode *node;
	float extraScale = 1.0f; // multiplies the object's scale

private:
	void ObjectChanged(SceneObject &changed, ObjectChange change) override;

	std::vector<MaterialPtr> trackedMaterials;
	Renderer *owner = nullptr;
	bool isVisible = false, isTransformDirty = false;
};

// The Ogre material and parameters that a SurfaceMaterial resolves to.
struct MaterialBinding
{
	Ogre::MaterialPtr material;
	Ogre::Vector4 tint;
	bool isTransparent = false;
	bool isLate = false; // among the transparent
};
// `baseName` is the Ogre material for opaque, lit surfaces: "Solid", "Foliage" or "Skinned".
MaterialBinding BindMaterial(const SurfaceMaterial *material, const Renderer &renderer, const std::string &baseName);
// The active outline on the component's object or its nearest ancestor, or null.
const Outline *FindOutline(const Component &component);

}
