#include "control/camera/CameraViewChanger.h"

#include "control/base/BasePlayerCharacterController.h"
#include "control/camera/FollowCameraControls.h"
#include "engine/core/object/Describe.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

void CameraViewChanger::Describe(ClassInfo<CameraViewChanger> &c)
{
	c.Base<ButtonActivator>();
	c.Methods<&CameraViewChanger::cameraViewChanger>();
}

bool CameraViewChanger::CanActivate() const
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller && !controller->IsShooter() && !controller->Is2D();
}

void CameraViewChanger::cameraViewChanger()
{
	Camera *camera = Camera::Main(App());
	auto *controls = camera ? camera->Get<FollowCameraControls>() : nullptr;
	if (!controls)
		return;
	camera->isOrthographic = !camera->isOrthographic;
	if (camera->isOrthographic)
	{
		perspective = {.fieldOfView = camera->fieldOfView,
					   .nearClip = camera->nearClip,
					   .rotationSpeed = controls->rotationSpeed,
					   .limitXRotation = controls->limitXRotation,
					   .limitYRotation = controls->limitYRotation,
					   .minXRotation = controls->minXRotation,
					   .maxXRotation = controls->maxXRotation,
					   .minYRotation = controls->minYRotation,
					   .maxYRotation = controls->maxYRotation,
					   .rotation = Vector2(controls->xRotation, controls->yRotation)};
		camera->nearClip = -60.0f;
		controls->limitXRotation = controls->limitYRotation = true;
		controls->minXRotation = controls->maxXRotation = 35.0f;
		controls->minYRotation = controls->maxYRotation = 45.0f;
	}
	else
	{
		camera->fieldOfView = perspective.fieldOfView;
		camera->nearClip = perspective.nearClip;
		controls->rotationSpeed = perspective.rotationSpeed;
		controls->limitXRotation = perspective.limitXRotation;
		controls->limitYRotation = perspective.limitYRotation;
		controls->minXRotation = perspective.minXRotation;
		controls->maxXRotation = perspective.maxXRotation;
		controls->minYRotation = perspective.minYRotation;
		controls->maxYRotation = perspective.maxYRotation;
		if (perspective.rotation)
		{
			controls->xRotation = perspective.rotation->x;
			controls->yRotation = perspective.rotation->y;
		}
	}
	camera->Changed();
}

}
