#pragma once

#include <vector>

#include "model/audio/AudioComponent.h"

namespace Talvaro
{

class SoundClip;
class SoundSource;

// Plays a clip at the volume of its channel, and keeps the SoundSource on its object at that volume.
class AudioSourceSetter : public AudioComponent
{
public:
	enum class PlayMode
	{
		PlayClipAtAudioSource = 0,
		PlayClipAtPoint = 1, // fire and forget
	};

	static void Describe(ClassInfo<AudioSourceSetter> &c);

	PlayMode playMode = PlayMode::PlayClipAtAudioSource;
	bool playOnAwake = true;
	bool playOnEnable = false;            // from the second activation on
	std::vector<SoundClip *> randomClips; // empty: the source's own clip

	void Play();

protected:
	void OnCreate() override;
	void OnEnable() override;
	void OnUpdate() override;

private:
	Ref<SoundSource> cacheAudioSource;
	bool wasEnabled = false;
};

}
