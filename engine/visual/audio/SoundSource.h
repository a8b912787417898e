#pragma once

#include <optional>

#include "engine/core/object/Event.h"
#include "engine/visual/audio/SoundClip.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// A fire-and-forget sound. Without a position it is not spatialized.
struct OneShot
{
	SoundClip *clip = nullptr;
	std::optional<Vector3> position;
	float volume = 1.0f, pitch = 1.0f;
};

// A peer's audio state: app.Get<AudioSystem>(). Works without an audio device.
class AudioSystem
{
public:
	// One-shots keep playing after the caller is destroyed.
	void Play(SoundClip *clip, float volume = 1.0f);
	void PlayAt(SoundClip *clip, Vector3 position, float volume = 1.0f, float pitch = 1.0f);

	bool isPaused = false; // pauses all output

	Event<const OneShot &> onPlay;
};

// Plays a sound at its object's position. Fields may be changed at any time and apply immediately.
class SoundSource : public Visual
{
public:
	static void Describe(ClassInfo<SoundSource> &c);

	SoundClip *clip = nullptr;
	float volume = 1.0f, pitch = 1.0f;
	bool isMuted = false;
	bool loops = false; // looping clips loop regardless
	bool playOnEnable = true;
	bool isSpatial = true; // false: no panning or attenuation

	void Play(); // restarts from the beginning
	void Stop();
	bool IsPlaying() const;
	// Plays a one-shot with this source's position and volume, without interrupting its clip.
	void PlayOneShot(SoundClip *other, float volumeScale = 1.0f);

	// Incremented by Play, so that the audio backend can detect restarts.
	unsigned PlayCount() const { return playCount; }

	void OnEnable() override;
	void OnDisable() override;

private:
	double startedAt = -1.0; // unscaled time; negative when stopped
	unsigned playCount = 0;
};

}
