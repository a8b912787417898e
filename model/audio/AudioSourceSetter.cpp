/*
 * Plays a clip when its object is activated or Play is called, either on a SoundSource of the
 * object or as a separate sound at its position. OnCreate prepares the source for the first mode,
 * and OnUpdate keeps its volume in step with the channel. In the other mode the cached source
 * stays null, and the volume is fixed when the sound starts.
 */
#include "model/audio/AudioSourceSetter.h"

#include "core/actors/CharacterSounds.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundSource.h"

namespace Talvaro
{

void AudioSourceSetter::Describe(ClassInfo<AudioSourceSetter> &c)
{
	c.Base<AudioComponent>();
	c.Fields<&AudioSourceSetter::playMode, &AudioSourceSetter::playOnAwake, &AudioSourceSetter::playOnEnable,
			 &AudioSourceSetter::randomClips>();
	c.Methods<&AudioSourceSetter::Play>();
}

void AudioSourceSetter::Play()
{
	SoundClip *clip = PickRandomClip(App(), randomClips);
	// The source's own clip is the fallback in both modes.
	if (const SoundSource *source = Get<SoundSource>(); source && !clip)
		clip = source->clip;
	if (!clip)
		return;

	if (playMode == PlayMode::PlayClipAtPoint)
		App().Get<AudioSystem>().PlayAt(clip, Position(), VolumeLevel());
	else if (cacheAudioSource)
	{
		cacheAudioSource->clip = clip;
		cacheAudioSource->volume = VolumeLevel();
		cacheAudioSource->Play();
	}
}

void AudioSourceSetter::OnCreate()
{
	if (playMode != PlayMode::PlayClipAtAudioSource)
		return;
	cacheAudioSource = &GetOrAdd<SoundSource>();
	// Stops the source from playing by itself, which would ignore `playOnAwake` and the random
	// clips.
	cacheAudioSource->playOnEnable = false;
	cacheAudioSource->Stop();
}

// playOnAwake is served here rather than in OnCreate, so that an audio manager of the same scene exists by then.
void AudioSourceSetter::OnEnable()
{
	// The exchange returns false on the first activation and true afterwards. With the default
	// flags the sound plays once at the start and stays silent on reactivation.
	if (std::exchange(wasEnabled, true) ? playOnEnable : playOnAwake)
		Play();
}

void AudioSourceSetter::OnUpdate()
{
	if (cacheAudioSource)
		cacheAudioSource->volume = VolumeLevel();
}

}
