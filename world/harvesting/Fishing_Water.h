#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Marks the collider on its object as water that a line can be cast into.
class Fishing_Water : public Component
{
public:
	static void Describe(ClassInfo<Fishing_Water> &c);

	bool canBeFished = true;
};

}
