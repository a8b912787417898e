#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class SoundClip;

// Plays tracks on the SoundSource of its object, with a pause between them. An AudioSourceSetter (Bgm, playOnAwake off)
// beside it makes the music follow the player's setting.
class BaseMusic : public Component
{
public:
	static void Describe(ClassInfo<BaseMusic> &c);

	void RandomPlay();

protected:
	virtual const std::vector<SoundClip *> &Tracks() const = 0;
	void OnUpdate() override;

	int waitingTime = 0; // seconds of game time between tracks

private:
	float timer = 0.0f;
};

// Day or night tracks, as the object named "Sun" says, 5 to 9 seconds apart. Without a sun it is day.
class Music : public BaseMusic
{
public:
	static void Describe(ClassInfo<Music> &c);

	std::vector<SoundClip *> daySounds, nightSounds;

protected:
	const std::vector<SoundClip *> &Tracks() const override;
	void OnCreate() override;
};

// Random tracks back to back.
class Music2 : public BaseMusic
{
public:
	static void Describe(ClassInfo<Music2> &c);

	std::vector<SoundClip *> audioClips;

protected:
	const std::vector<SoundClip *> &Tracks() const override { return audioClips; }
};

}
