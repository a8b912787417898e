#pragma once

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

enum class LightKind
{
	Directional, // shines along the object's forward axis; the first one is the sun
	Point,       // shines all around, as lamps do
};

// A source of light. Its values may be written at any time.
class Light : public Visual
{
public:
	static void Describe(ClassInfo<Light> &c);

	LightKind kind = LightKind::Directional;
	Color color{1.0f, 1.0f, 1.0f, 1.0f}; // of the sun: on top of what the sky's time of day gives
	float intensity = 1.0f;              // a negative one is dark
	float range = 9.0f;                  // metres; lamps only
	bool castsShadows = true;            // the sun only
};

}
