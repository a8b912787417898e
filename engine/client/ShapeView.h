#pragma once

#include "engine/client/PlacedView.h"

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
	void Clear();
	void Add(const std::vector<Ogre::MeshPtr> &meshes, const Coat &coat, bool castsShadows, float outline = 0.0f);

	ShapeRenderer &renderer;
	std::vector<Ogre::Entity *> entities;
};

}
