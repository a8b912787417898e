#pragma once

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Lighting, sky and fog parameters. Colours are in gamma space.
struct Atmosphere
{
	Color sunlight, skylight, groundLight; // directional light; hemispheric ambient above and below
	Color zenith, horizon, halo;           // sky gradient; glow around the sun
	Color lamplight{0.0f, 0.0f, 0.0f, 1.0f};
	float fog = 0.003f;                  // density per metre
	float emission = 0.0f, stars = 0.0f; // strength of emissive surfaces and of the stars

	static Atmosphere Blend(const Atmosphere &a, const Atmosphere &b, float fraction);
};

// The atmosphere at one time of day.
class SkyPreset : public Asset, public Atmosphere
{
public:
	static void Describe(ClassInfo<SkyPreset> &c);
};

// A scene's sky and ambient lighting. Fields may be changed at any time.
class Sky : public Visual
{
public:
	static void Describe(ClassInfo<Sky> &c);

	// `blend` interpolates through these in order, from 0 to 1. Null presets are skipped.
	SkyPreset *day = nullptr, *dusk = nullptr, *night = nullptr;
	float blend = 0.0f;
	Color ambient{1.0f, 1.0f, 1.0f, 1.0f}; // multiplies the ambient light
	float fog = 1.0f;                      // multiplies the fog density
	// Below height 0 the fog takes this colour and density. A density of 0 is for scenes without water.
	Color waterColor{0.22f, 0.52f, 0.55f, 1.0f};
	float waterFog = 0.0f;

	Atmosphere Evaluate() const;
	Atmosphere EvaluateAt(Vector3 eye) const; // under water too

	// The active sky, or null.
	static Sky *Current(Application &app);
};

}
