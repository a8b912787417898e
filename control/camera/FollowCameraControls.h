#pragma once

#include <string>

#include "control/camera/FollowCamera.h"

namespace Talvaro
{

// A follow camera that the player turns with "Mouse X" and "Mouse Y" and zooms with "Mouse ScrollWheel". The rig tagged
// "MainCamera" shows its child "Water" while it is below height 0.
class FollowCameraControls : public FollowCamera
{
public:
	static void Describe(ClassInfo<FollowCameraControls> &c);

	// Switched by the player controller.
	bool updateRotation = true;
	bool updateRotationX = false, updateRotationY = false; // one axis, while exactly one finger is down
	bool updateZoom = true;

	// Pitch (x) and yaw (y), in degrees. With smoothing, the speed decays at that rate per second.
	bool limitXRotation = false, limitYRotation = false;
	float minXRotation = 0.0f, maxXRotation = 0.0f, minYRotation = 0.0f, maxYRotation = 0.0f;
	bool smoothRotateX = false, smoothRotateY = false;
	float rotateXSmoothing = 10.0f, rotateYSmoothing = 10.0f;
	float startXRotation = 0.0f, startYRotation = 0.0f;
	float rotationSpeed = 5.0f; // degrees per unit of an axis

	bool limitZoomDistance = false;
	float minZoomDistance = 0.0f, maxZoomDistance = 0.0f;
	bool smoothZoom = false;
	float zoomSmoothing = 10.0f;
	float startZoomDistance = 0.0f;
	float zoomSpeed = 5.0f; // metres per unit of the axis

	// Keeps pitch, yaw and distance in the preferences; of an isometric view, only the distance.
	bool isSaveCamera = false;
	std::string savePrefsPrefix = "GAMEPLAY";

	// Wraps an angle beyond a full turn, then clamps it.
	static float ClampAngleBetweenMinAndMax(float angle, float min, float max);

protected:
	void OnCreate() override;
	void OnLateUpdate() override;
	void OnDestroy() override;

private:
	void ApplyInput();
	void SaveView();

	float xVelocity = 0.0f, yVelocity = 0.0f, zoomVelocity = 0.0f;
	double nextSaveTime = 0.0; // unscaled
	Ref<SceneObject> water;
};

}
