#pragma once

#include <optional>

#include "control/base/ButtonActivators.h"

namespace Talvaro
{

// Switches the main camera between the free perspective view and a fixed isometric one, and shows the button for it
// only where both work: a shooter aims along the view, and a 2D map has no other.
class CameraViewChanger : public ButtonActivator
{
public:
	static void Describe(ClassInfo<CameraViewChanger> &c);

	void cameraViewChanger();
	bool CanActivate() const override;

private:
	struct PerspectiveView
	{
		float fieldOfView = 71.5f, nearClip = 0.1f;
		float rotationSpeed = 2.0f;
		bool limitXRotation = true, limitYRotation = false;
		float minXRotation = -70.0f, maxXRotation = 80.0f, minYRotation = 0.0f, maxYRotation = 0.0f;
		std::optional<Vector2> rotation; // pitch and yaw; none for a camera that began as an isometric one
	};
	PerspectiveView perspective; // what the way back restores
};

}
