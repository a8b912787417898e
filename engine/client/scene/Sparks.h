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

// All particles and lines of the scene, moved here and drawn in one go.
class Sparks : public Ogre::SimpleRenderable
{
public:
	explicit Sparks(SceneView &view);
	~Sparks() override;

	void Take(ParticleSource &source, bool isShown);
	void Take(Line &line, bool isShown);

	void Update(float seconds);

	Ogre::Real getBoundingRadius() const override { return 1e5f; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *) const override { return 0.0f; }

private:
	struct Particle
	{
		Vector3 at, way;
		float age, life, phase;
	};
	struct Cloud
	{
		std::vector<Particle> particles;
		unsigned cycle = 0;
		float owed = 0.0f; // particles that are due
		Vector3 before = Zero;
	};
	struct Corner;

	void Move(ParticleSource &source, Cloud &cloud, float seconds);
	void Emit(ParticleSource &source, Cloud &cloud, int count);
	void Draw(const ParticleSource &source, const Cloud &cloud);
	void Draw(const Line &line);
	void Upload();

	SceneView &view;
	Ogre::SceneNode *node;
	Ogre::VertexData vertices;
	Ogre::IndexData indexes;
	Random random{11};
	std::unordered_map<ParticleSource *, Cloud> clouds;
	std::unordered_set<Line *> lines;
	std::vector<Corner> corners;
	std::size_t room = 0; // quads that the buffers hold
};

}
