#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Letterboxes or pillarboxes the camera on its object to a fixed aspect ratio.
class ResponsiveCamera : public Component
{
public:
	static void Describe(ClassInfo<ResponsiveCamera> &c);

	float targetWidth = 0.0f, targetHeight = 0.0f; // without both, the viewport is left alone

protected:
	void OnLateUpdate() override;
};

}
