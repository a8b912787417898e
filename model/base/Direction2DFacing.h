#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// In a 2D game, where entities never rotate, turns a 3D figure to the 2D direction of the entity above it. It also
// sorts the figures by depth: each metre up the screen is a metre farther away. Scenery belongs behind that range.
class Direction2DFacing : public Component
{
public:
	static void Describe(ClassInfo<Direction2DFacing> &c);

	float turnSpeed = 720.0f; // degrees per second

protected:
	void OnUpdate() override;
};

}
