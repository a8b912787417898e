#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Button handler that warps the local player's character to its respawn point.
class Warp : public Component
{
public:
	static void Describe(ClassInfo<Warp> &c);
	void warp();
};

}
