#pragma once

#include <string>
#include <vector>

// Character sound settings. Audio clips are referenced by name.
namespace Talvaro
{

template <class T> class ClassInfo;

struct DeathSoundData
{
	std::vector<std::string> randomAudioClips;
	std::string GetRandomedAudioClip() const; // empty if there are no clips
	static void Describe(ClassInfo<DeathSoundData> &c);
};

struct FootstepSoundData
{
	std::vector<std::string> randomAudioClips;
	std::string GetRandomedAudioClip() const; // empty if there are no clips
	static void Describe(ClassInfo<FootstepSoundData> &c);
};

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
