#pragma once

#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class AudioSourceSetter;
class ParticleSource;
class SceneObject;
class SoundSource;

// The particle and sound sources on and below an effect's object, inactive ones included.
class EffectEmitters
{
public:
	// On a template: its copies stay silent until Play.
	static void DisableAutoPlay(const SceneObject &root);

	// Gathers the sources on the first call and restores their authored loop flags on later ones.
	void Play(const SceneObject &root);
	// Lets the current cycles finish.
	void StopLooping();

private:
	struct Sound
	{
		Ref<SoundSource> source;
		bool loops;
	};

	void Gather(const SceneObject &root);

	std::vector<Ref<ParticleSource>> particles;
	std::vector<Sound> sounds;
	std::vector<Ref<AudioSourceSetter>> soundSetters;
	bool isGathered = false;
};

}
