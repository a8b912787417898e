#include "control/camera/CameraViewChanger.h"

#include "control/camera/FollowCameraControls.h"
#include "engine/core/object/Describe.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

void CameraViewChanger::Describe(ClassInfo<CameraViewChanger> &c)
{
	c.Base<Component>();
	c.Methods<&CameraViewChanger::cameraViewChanger>();
}

void CameraViewChanger::cameraViewChanger()
{
	Camera *camera = Camera::Main(App());
	auto *controls = camera ? camera->Get<FollowCameraControls>() : nullptr;
	if (!controls)
		return;
	camera->isOrthographic = !camera->isOrthographic;
	controls->limitXRotation = true;
	controls->limitYRotation = camera->isOrthographic;
	if (camera->isOrthographic)
	{
		camera->nearClip = -60.0f;
		controls->minXRotation = controls->maxXRotation = 35.0f;
		controls->minYRotation = controls->maxYRotation = 45.0f;
	}
	else
	{
		camera->nearClip = 0.1f;
		camera->fieldOfView = 71.5f;
		controls->rotationSpeed = 2.0f;
		controls->minXRotation = -70.0f;
		controls->maxXRotation = 80.0f;
	}
	camera->Changed();
}

}
