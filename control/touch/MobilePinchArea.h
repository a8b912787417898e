#pragma once

#include <string>

#include "control/touch/MobileTouchArea.h"

namespace Talvaro
{

// Turns a two-finger pinch into a simulated axis, positive while the fingers close. With a mouse, the right button
// pinches between the pointer and its mirror image in the screen's origin. Disabling it ends the pinch.
class MobilePinchArea : public MobileTouchArea
{
public:
	static void Describe(ClassInfo<MobilePinchArea> &c);

	std::string axisName = "Mouse ScrollWheel";
	float sensitivity = 1.0f;

	bool IsZooming() const { return previousSpan.has_value(); }

protected:
	void OnUpdate() override;
	void OnDisable() override { EndPinch(); }

private:
	void Pinch(Vector2 first, Vector2 second); // begins a pinch or continues it
	void EndPinch();

	std::optional<float> previousSpan; // pixels between the fingers
};

}
