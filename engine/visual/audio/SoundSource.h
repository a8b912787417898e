#pragma once

#include <optional>

#include "engine/core/object/Event.h"
#include "engine/visual/audio/Sound.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// A sound that was asked for once, at a place or, without one, right at the player's ear.
struct OneShot
{
	SoundClip *clip = nullptr;
	std::optional<Vector3> place;
	float volume = 1.0f, pitch = 1.0f;
};

// What one peer hears: app.Get<Sounds>(). Without a sound device all of it still holds its values.
class Sounds
{
public:
	// Plays on whatever becomes of its maker.
	void Play(SoundClip *clip, float volume = 1.0f);
	void PlayAt(SoundClip *clip, Vector3 place, float volume = 1.0f, float pitch = 1.0f);

	// One piece at a time: it fades into the next, plays twice and rests before it comes again. None ends it.
	void PlayMusic(SoundClip *clip) { music = clip; }
	SoundClip *Music() const { return music; }

	// The player's own settings, from 0 to 1. Heard at once.
	float volume = 1.0f, effectsVolume = 1.0f, airVolume = 1.0f, musicVolume = 1.0f;
	bool isPaused = false; // all output

	Event<const OneShot &> onPlay;

private:
	SoundClip *music = nullptr;
};

// A sound that comes from its object. Its values may be written at any time and are heard at once.
class SoundSource : public Visual
{
public:
	static void Describe(ClassInfo<SoundSource> &c);

	SoundClip *clip = nullptr;
	float volume = 1.0f, pitch = 1.0f;
	bool isMuted = false;
	bool loops = false; // clips made as loops always do
	bool playsAtActivation = true;
	bool hasPlace = true; // false: as loud everywhere

	void Play(); // from the beginning
	void Stop();
	bool IsPlaying() const;
	// Over what plays already, at the source's place and volume.
	void PlayOnce(SoundClip *other, float ownVolume = 1.0f);

	// For whoever makes it heard: rises with each Play.
	unsigned Turn() const { return turn; }

	void OnEnable() override;
	void OnDisable() override;

private:
	double startedAt = -1.0; // real time; below 0: stopped
	unsigned turn = 0;
};

}
