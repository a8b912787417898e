#pragma once

#include "engine/core/scene/Component.h"
#include "world/survival/DayNightCycle.h"

namespace Talvaro
{

// Day and night on this peer alone, for scenes without a session. Maps use SunEntity.
class Sun : public Component, public DayNightCycle
{
public:
	static void Describe(ClassInfo<Sun> &c);

protected:
	void OnCreate() override;
	void OnUpdate() override;
};

}
