#pragma once

#include <vector>

namespace Talvaro
{

class Application;
class SoundClip;
template <class T> class ClassInfo;

// A uniformly drawn element, or null if the list is empty.
SoundClip *PickRandomClip(Application &app, const std::vector<SoundClip *> &clips);

// The variations of one of a character's sounds.
struct CharacterSoundData
{
	std::vector<SoundClip *> randomAudioClips;

	SoundClip *GetRandomedAudioClip() const; // null if there are no clips

	static void Describe(ClassInfo<CharacterSoundData> &c);
};

using DeathSoundData = CharacterSoundData;
using FootstepSoundData = CharacterSoundData;

struct FootstepSettings
{
	FootstepSoundData soundData;
	float stepDelay = 0.35f; // seconds between steps
	float stepThreshold = 0.1f;
	float randomVolumeMin = 0.75f, randomVolumeMax = 1.0f;
	float randomPitchMin = 0.75f, randomPitchMax = 1.0f;
	static void Describe(ClassInfo<FootstepSettings> &c);
};

}
