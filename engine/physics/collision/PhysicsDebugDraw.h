#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Application;

// Receives the world-space lines of DrawPhysicsDebug.
class DebugDrawer
{
public:
	virtual void DrawLine(Vector3 from, Vector3 to, const Color &color) = 0;

protected:
	~DebugDrawer() = default;
};

// Draws wireframes within `distance` of `center`: static colliders green, moving ones blue, sleeping ones grey,
// triggers yellow, the navmesh turquoise. Agent paths are white.
void DrawPhysicsDebug(Application &app, DebugDrawer &drawer, Vector3 center, float distance);

}
