#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include <Ogre.h>

#include "engine/core/math/Maths.h"
#include "engine/core/math/Random.h"

namespace Talvaro
{

class Line;
class ParticleSource;
class SceneView;

// Simulates all particles on the CPU and draws them, together with all lines, in one batch.
class ParticleRenderer : public Ogre::SimpleRenderable
{
public:
	explicit ParticleRenderer(SceneView &view);
	~ParticleRenderer() override;

	void SetActive(ParticleSource &source, bool isActive);
	void SetActive(Line &line, bool isActive);

	void Update(float seconds);

	Ogre::Real getBoundingRadius() const override { return 1e5f; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *) const override { return 0.0f; }

private:
	struct Particle
	{
		Vector3 position, velocity;
		float age, lifetime, phase;
	};
	struct Emitter
	{
		std::vector<Particle> particles;
		unsigned cycle = 0;
		float emitRemainder = 0.0f; // fractional particles carried to the next frame
		Vector3 lastPosition = Zero;
	};
	struct Vertex;

	void Simulate(ParticleSource &source, Emitter &emitter, float seconds);
	// `travel` is the source's movement in this frame; particles are spread along it, so that trails have no gaps.
	void Emit(ParticleSource &source, Emitter &emitter, int count, Vector3 travel = Zero);
	void AppendQuads(const ParticleSource &source, const Emitter &emitter);
	void AppendQuads(const Line &line);
	void Upload();

	Ogre::SceneNode *node;
	Ogre::VertexData vertexData;
	Ogre::IndexData indexData;
	Random random{11};
	std::unordered_map<ParticleSource *, Emitter> emitters;
	std::unordered_set<Line *> lines;
	std::vector<Vertex> vertices;
	std::size_t quadCapacity = 0; // of the GPU buffers
};

}
