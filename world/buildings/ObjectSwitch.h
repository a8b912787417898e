#pragma once

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Lets an event binding activate or deactivate its object: "Flames.SetActive(true)".
class ObjectSwitch : public Component
{
public:
	static void Describe(ClassInfo<ObjectSwitch> &c)
	{
		c.Base<Component>();
		c.Methods<&ObjectSwitch::SetActive>();
	}

	void SetActive(bool value) { Self().SetActive(value); }
};

}
