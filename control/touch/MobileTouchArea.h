#pragma once

#include <optional>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/input/Input.h"

namespace Talvaro
{

// Base class of the screen areas that turn gestures into simulated axes. They poll the touches on a mobile platform
// and the mouse elsewhere, and make the widget on their object a hit target.
class MobileTouchArea : public Component
{
public:
	static void Describe(ClassInfo<MobileTouchArea> &c);

protected:
	void OnCreate() override;

	// The touches that hit this object and nothing else, without those that a joystick holds. Each stays until it ends,
	// whatever it crosses.
	const std::vector<Touch> &GatherTouches();
	// The mouse position while the button is held with this object topmost under it, unless a joystick holds it.
	std::optional<Vector2> HeldMousePosition(Key button) const;
	// Converts this frame's movement in pixels to an axis value. The frame time has no part in it: on a slow phone the
	// same swipe would turn the view several times as far.
	static constexpr float AxisScale = 100.0f / 60.0f;

private:
	std::vector<Touch> touches;
};

// Takes no part in input; it lets a template mark an object that carries both a swipe and a pinch area.
class MobileSwipeAndPinchArea : public Component
{
public:
	static void Describe(ClassInfo<MobileSwipeAndPinchArea> &c);
};

}
