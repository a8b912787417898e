/*
 * Starts and stops all the particle and sound sources of an effect together. The first Play
 * collects them and notes which sounds loop; StopLooping clears the loop settings, and the next
 * Play puts them back, which lets one instance be used many times.
 */
#include "model/effects/EffectEmitters.h"

#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/ParticleSource.h"
#include "model/audio/AudioManager.h"
#include "model/audio/AudioSourceSetter.h"

namespace Talvaro
{

void EffectEmitters::DisableAutoPlay(const SceneObject &root)
{
	for (SoundSource *source : root.GetAllInChildren<SoundSource>(true))
		source->playOnEnable = false;
	for (AudioSourceSetter *setter : root.GetAllInChildren<AudioSourceSetter>(true))
		setter->playOnAwake = setter->playOnEnable = false;
}

void EffectEmitters::Play(const SceneObject &root)
{
	// The exchange yields the old flag, so the search runs once; sources added below the root
	// later are not picked up.
	if (!std::exchange(isGathered, true))
		Gather(root);
	for (ParticleSource *source : particles)
		if (source && source->effect)
		{
			// The effect's own data still holds the authored setting after StopLooping has cleared
			// it on the source.
			source->SetLoop(source->effect->loop);
			source->Play();
		}
	for (AudioSourceSetter *setter : soundSetters)
		if (setter)
			setter->Play();
	for (const auto &[source, loops] : sounds)
		if (source)
		{
			source->loops = loops;
			// Read at each Play, so a changed level reaches this source the next time it starts.
			source->volume = AudioManager::SfxLevel();
			source->Play();
		}
}

void EffectEmitters::StopLooping()
{
	for (ParticleSource *source : particles)
		if (source)
			source->SetLoop(false);
	for (const Sound &sound : sounds)
		if (sound.source)
			sound.source->loops = false;
}

void EffectEmitters::Gather(const SceneObject &root)
{
	for (ParticleSource *source : root.GetAllInChildren<ParticleSource>(true))
		particles.emplace_back(source);
	for (SoundSource *source : root.GetAllInChildren<SoundSource>(true))
		sounds.push_back({source, source->loops});
	for (AudioSourceSetter *setter : root.GetAllInChildren<AudioSourceSetter>(true))
		soundSetters.emplace_back(setter);
}

}
