#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/base/IUnHittable.h"

namespace Talvaro
{

// A part of a map in which nobody is hurt. Needs a trigger collider on the same object. Areas that overlap are not
// counted: whoever leaves one of them is protected no more.
class SafeArea : public Component, public TriggerListener, public IUnHittable
{
public:
	static void Describe(ClassInfo<SafeArea> &c);

	void OnTriggerEnter(const TriggerTouch &touch) override;
	void OnTriggerExit(const TriggerTouch &touch) override;

protected:
	void OnCreate() override;
};

}
