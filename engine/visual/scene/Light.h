#pragma once

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

enum class LightKind
{
	Directional, // shines along the object's forward axis; the first one is the sun
	Point,       // omnidirectional
};

// A light source. Fields may be changed at any time.
class Light : public Visual
{
public:
	static void Describe(ClassInfo<Light> &c);

	LightKind kind = LightKind::Directional;
	Color color{1.0f, 1.0f, 1.0f, 1.0f}; // multiplies the sky's light colour
	float intensity = 1.0f;              // negative values count as 0
	float range = 9.0f;                  // metres; point lights only
	bool castsShadows = true;            // directional lights only
};

}
