#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Takes the local player's character back to where it respawns. For a button.
class Warp : public Component
{
public:
	static void Describe(ClassInfo<Warp> &c);
	void warp();
};

}
