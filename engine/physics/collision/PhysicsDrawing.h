#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Application;

// Draws lines in the world, for DrawPhysics.
class LinePainter
{
public:
	virtual void Line(Vector3 from, Vector3 to, const Color &color) = 0;

protected:
	~LinePainter() = default;
};

// Shows what lies within a distance: solid colliders green (moving ones blue, sleeping ones grey), triggers yellow, the
// navigation mesh turquoise, the ways of agents white.
void DrawPhysics(Application &app, LinePainter &painter, Vector3 center, float distance);

}
