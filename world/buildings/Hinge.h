#pragma once

#include "engine/core/async/Routine.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Swings its object, a door leaf or a lid, between no rotation and `openAngles`. Driven by event bindings.
class Hinge : public Component
{
public:
	static void Describe(ClassInfo<Hinge> &c);

	Vector3 openAngles = Zero; // local Euler angles
	float duration = 0.6f;     // seconds

	void Swing(bool isOpen);
	void Snap(bool isOpen); // without the animation

private:
	Routine SwingTo(float target);
	void SetOpening(float value);

	Routine swinging;
	float opening = 0.0f; // 0 closed, 1 open
};

}
