#pragma once

#include <string>

#include "control/touch/MobileTouchArea.h"

namespace Talvaro
{

// Turns a one-finger drag, or a drag with the left mouse button, into two simulated axes. Disabling it ends the swipe.
// While a drag that began on one of `startButtons` goes on, it also holds down the MobileInputButton on its own object.
class MobileSwipeArea : public MobileTouchArea
{
public:
	static void Describe(ClassInfo<MobileSwipeArea> &c);

	bool useAxisX = true, useAxisY = true;
	std::string axisXName = "Horizontal", axisYName = "Vertical";
	float xSensitivity = 1.0f, ySensitivity = 1.0f;
	std::vector<Ref<SceneObject>> startButtons; // other widgets on which a drag may begin

	bool IsDragging() const { return previousTouchPosition.has_value(); }

protected:
	void OnUpdate() override;
	void OnDisable() override { EndSwipe(); }

private:
	void Swipe(Vector2 position); // begins a swipe or continues it
	void EndSwipe();
	void SetAxes(Vector2 axes) const;
	const Touch *TouchOnStartButton() const;

	std::optional<Vector2> previousTouchPosition;
	int finger = 0;
	bool isFromButton = false;
};

}
