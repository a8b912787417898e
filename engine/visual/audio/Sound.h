#pragma once

#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/Json.h"

namespace Talvaro
{

// What sounds of one kind have in common: loudness, how far they carry, how many are heard at once.
class SoundKind : public Asset
{
public:
	static void Describe(ClassInfo<SoundKind> &c);

	float loud = -30.0f;           // LUFS
	float warmth = 1.6f;           // how much peaks are rounded
	int versions = 1, sides = 1;   // two sides have no place in the world
	float near = 0.0f, far = 0.0f; // metres: full up to the first, nothing from the second on; 0 is heard everywhere
	int atOnce = 2;                // of more, the farthest stops
};

// What rings when it is struck, or colours what goes through it.
class SoundBody : public Asset
{
public:
	static void Describe(ClassInfo<SoundBody> &c);

	std::vector<float> modes{1.0f}; // pitches above the lowest one
	float damping = 1.0f;           // how much sooner the higher ones end
	float hz = 0.0f, ring = 0.0f;   // a pitch and length of its own: for throats and hinges
	float dry = 0.0f;               // how much goes past it
};

// Part of a recipe that only the sound maker reads.
struct RecipePart
{
	const Json *json = nullptr;
};

// A sound or a piece of music. The build makes it from its recipe, in several versions, so that steps and blows don't
// repeat themselves; MakeSounds.cpp tells the words of a recipe.
class SoundClip : public Asset
{
public:
	static void Describe(ClassInfo<SoundClip> &c);

	SoundKind *kind = nullptr; // none: only other recipes use it
	int versions = 0;          // 0: as many as its kind has
	float loud = 0.0f;         // 0: as loud as its kind
	float loop = 0.0f;         // seconds; goes round without a seam
	float length = 1.0f;       // seconds, of the longest version; for peers that can't hear it
	RecipePart layers, voices, room, echo, tempo, bar;

	bool IsLoop() const { return loop > 0.0f; }
	float Length() const { return IsLoop() ? loop : length; }
	int Versions() const { return versions > 0 ? versions : kind ? kind->versions : 1; }
};

}
