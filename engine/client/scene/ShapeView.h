#pragma once

#include "engine/client/scene/PlacedView.h"

namespace Talvaro
{

class ShapeRenderer;

class ShapeView : public PlacedView
{
public:
	ShapeView(SceneView &view, ShapeRenderer &renderer);
	~ShapeView() override;

	void Update();

private:
	// All that the entities are made of: while it stays the same, they stay.
	struct Look
	{
		const Shape *shape = nullptr;
		std::vector<std::pair<const SurfaceMaterial *, unsigned>> materials; // with their versions
		Color tint;
		bool castsShadows = true;
		int sortingOrder = 0, layer = 0;
		const Outline *outline = nullptr;
		Color outlineColor;
		float outlineWidth = 0.0f;
		bool operator==(const Look &) const = default;
	};

	void Clear();
	void Add(const std::vector<Ogre::MeshPtr> &meshes, const Coat &coat, bool castsShadows, float outline = 0.0f);

	ShapeRenderer &renderer;
	Look look;
	std::vector<Ogre::Entity *> entities;
};

}
