#pragma once

#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/Json.h"

namespace Talvaro
{

// Settings shared by a group of sounds: loudness, attenuation and voice limit.
class SoundCategory : public Asset
{
public:
	static void Describe(ClassInfo<SoundCategory> &c);

	float loudness = -30.0f;                      // LUFS
	float saturation = 1.6f;                      // soft-clipping drive
	int variations = 1, channels = 1;             // stereo sounds are not spatialized
	float minDistance = 0.0f, maxDistance = 0.0f; // metres; maxDistance 0 disables attenuation
	int maxVoices = 2;                            // beyond this, the farthest voice is stolen
};

// A modal resonator for synthesis: rings when struck, or filters a signal as formants do.
class Resonator : public Asset
{
public:
	static void Describe(ClassInfo<Resonator> &c);

	std::vector<float> modes{1.0f};       // frequency ratios to the fundamental
	float damping = 1.0f;                 // how much faster higher modes decay
	float frequency = 0.0f, decay = 0.0f; // Hz and seconds; fixed values for formant filters
	float dry = 0.0f;                     // level of the unfiltered signal
};

// A field that only the offline synthesizer interprets.
struct RawJson
{
	const Json *json = nullptr;
};

// A sound effect or music track. The build synthesizes it from its recipe, in several variations to avoid audible
// repetition. MakeSounds.cpp documents the recipe format.
class SoundClip : public Asset
{
public:
	static void Describe(ClassInfo<SoundClip> &c);

	SoundCategory *category = nullptr; // null: only used inside other recipes
	int variations = 0;                // 0: the category's default
	float loudness = 0.0f;             // LUFS; 0: the category's default
	float loop = 0.0f;                 // seconds; > 0 makes a seamless loop
	float length = 1.0f;               // seconds, of the longest variation; used by peers without audio
	RawJson layers, voices, reverb, reverbTime, tempo, bar;

	bool IsLoop() const { return loop > 0.0f; }
	float Length() const { return IsLoop() ? loop : length; }
	int Variations() const { return variations > 0 ? variations : category ? category->variations : 1; }
};

}
