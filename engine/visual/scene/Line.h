#pragma once

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// A straight line between two points of the world, turned towards the viewer. Its values may be written at any time.
class Line : public Visual
{
public:
	static void Describe(ClassInfo<Line> &c);

	Vector3 from = Zero, to = Zero;
	float fromWidth = 0.05f, toWidth = 0.05f; // metres
	Color fromColor, toColor;
};

}
