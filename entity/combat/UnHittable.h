#pragma once

#include "engine/core/scene/Component.h"
#include "entity/base/IUnHittable.h"

namespace Talvaro
{

// For solid objects with gaps, such as fences: shots pass through their colliders.
class UnHittable : public Component, public IUnHittable
{
public:
	static void Describe(ClassInfo<UnHittable> &c);
};

}
