#pragma once

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Light and air of one moment. Colours are as painted, not linear.
struct Air
{
	Color sunlight, skylight, bounce; // from the sun or moon, from above, from below
	Color zenith, horizon, halo;      // the sky overhead and behind the land; round the sun
	Color lamplight{0.0f, 0.0f, 0.0f, 1.0f};
	float fog = 0.003f;              // per metre
	float glow = 0.0f, stars = 0.0f; // of windows and lamps; in the sky

	static Air Mix(const Air &a, const Air &b, float fraction);
};

// How the air looks at one time of day.
class SkyLook : public Asset, public Air
{
public:
	static void Describe(ClassInfo<SkyLook> &c);
};

// The sky and air of a scene. Its values may be written at any time.
class Sky : public Visual
{
public:
	static void Describe(ClassInfo<Sky> &c);

	// Blended in this order: the first at 0, the middle one at 0.5, the last at 1. What is missing takes no part.
	SkyLook *day = nullptr, *dusk = nullptr, *night = nullptr;
	float blend = 0.0f;
	Color ambient{1.0f, 1.0f, 1.0f, 1.0f}; // on top of the light from above and below
	float fog = 1.0f;                      // on top of the look's own

	Air Now() const;

	// The running one, or none.
	static Sky *Current(Application &app);
};

}
