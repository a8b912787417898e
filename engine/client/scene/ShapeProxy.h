#pragma once

#include "engine/client/scene/NodeProxy.h"

namespace Talvaro
{

class ShapeRenderer;

// The render proxy of a ShapeRenderer: one Ogre entity per mesh and material.
class ShapeProxy : public NodeProxy
{
public:
	ShapeProxy(SceneView &view, ShapeRenderer &renderer);
	~ShapeProxy() override;

	void Update();

private:
	// The inputs that the entities were built from. They are rebuilt only when it changes.
	struct State
	{
		const Shape *shape = nullptr;
		std::vector<std::pair<const SurfaceMaterial *, unsigned>> materials; // with their versions
		Color tint;
		bool castsShadows = true;
		int sortingOrder = 0, layer = 0;
		const Outline *outline = nullptr;
		Color outlineColor;
		float outlineWidth = 0.0f;
		bool operator==(const State &) const = default;
	};

	void Clear();
	void Add(const std::vector<Ogre::MeshPtr> &meshes, const MaterialBinding &binding, bool castsShadows,
			 Vector2 outline = Vector2(0.0f)); // as in World.glsl

	ShapeRenderer &renderer;
	State state;
	std::vector<Ogre::Entity *> entities;
};

}
