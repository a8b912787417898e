#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// For a UI control: switches the main camera between the free perspective view and a fixed isometric one.
class CameraViewChanger : public Component
{
public:
	static void Describe(ClassInfo<CameraViewChanger> &c);

	void cameraViewChanger();
};

}
