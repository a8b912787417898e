#pragma once

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// A camera-facing line between two world positions. Fields may be changed at any time.
class Line : public Visual
{
public:
	static void Describe(ClassInfo<Line> &c);

	Vector3 from = Zero, to = Zero;
	float fromWidth = 0.05f, toWidth = 0.05f; // metres
	Color fromColor, toColor;
};

}
