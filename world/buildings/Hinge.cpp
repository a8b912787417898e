#include "world/buildings/Hinge.h"

#include <algorithm>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Hinge::Describe(ClassInfo<Hinge> &c)
{
	c.Base<Component>();
	c.Fields<&Hinge::openAngles, &Hinge::duration>();
	c.Methods<&Hinge::Swing, &Hinge::Snap>();
}

void Hinge::Swing(bool isOpen)
{
	if (duration <= 0.0f || !Self().IsActive())
		return Snap(isOpen);
	swinging.Stop();
	swinging = SwingTo(isOpen ? 1.0f : 0.0f);
}

void Hinge::Snap(bool isOpen)
{
	swinging.Stop();
	SetOpening(isOpen ? 1.0f : 0.0f);
}

Routine Hinge::SwingTo(float target)
{
	while (opening != target)
	{
		co_await NextFrame{};
		const float step = DeltaTime() / duration;
		SetOpening(std::clamp(target, opening - step, opening + step));
	}
}

void Hinge::SetOpening(float value)
{
	opening = value;
	Self().SetLocalRotation(FromEuler(openAngles * glm::smoothstep(0.0f, 1.0f, value)));
}

}
