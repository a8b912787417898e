#pragma once

#include <memory>
#include <vector>

#include <Ogre.h>

namespace Talvaro
{

// Drivers compile a shader when something is first drawn with it, which would stall the first spell or the first lamp
// at dusk. So this draws an invisible triangle with each of the world's materials, one in each frame.
class ShaderWarmUp : public Ogre::SimpleRenderable
{
public:
	explicit ShaderWarmUp(Ogre::SceneManager &scene);
	~ShaderWarmUp() override;

	void Update(); // before each frame

	Ogre::Technique *getTechnique() const override { return techniques.back(); }
	void _updateRenderQueue(Ogre::RenderQueue *queue) override;
	Ogre::Real getBoundingRadius() const override { return 1e5f; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *) const override { return 0.0f; }

private:
	std::vector<Ogre::Technique *> techniques; // the last is the next
	bool isDrawn = false;
	std::unique_ptr<Ogre::VertexData> vertices;
	std::unique_ptr<Ogre::IndexData> indices;
};

}
