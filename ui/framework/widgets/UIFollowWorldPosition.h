#pragma once

#include <optional>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Camera;
class CanvasGroup;

// Keeps an element of a screen canvas over a point of the world. It is not drawn while the point is behind the camera.
// Distances are in logical pixels, so they grow with the scale of the screen.
class UIFollowWorldPosition : public Component
{
public:
	static void Describe(ClassInfo<UIFollowWorldPosition> &c);

	Ref<Camera> targetCamera; // null: the main camera
	Vector3 targetPosition = Zero;
	float damping = 5.0f;        // per second; 0 follows exactly
	float snapDistance = 100.0f; // from this far away it jumps instead of gliding
	// For animations. The offset is added after the damping.
	Vector2 screenOffset{0.0f, 0.0f};
	float opacity = 1.0f;

	bool SetupCamera(); // returns whether there is a camera

protected:
	void OnEnable() override;
	void OnLateUpdate() override;

private:
	Ref<CanvasGroup> group;
	std::optional<Vector2> followed; // screen position without the offset; none before the first projection
};

// Feeds the UIFollowWorldPosition on its object the position of a scene object. When that object is destroyed, the
// element stays at its last position.
class UIFollowWorldObject : public Component
{
public:
	static void Describe(ClassInfo<UIFollowWorldObject> &c);

	SceneObject *TargetObject() const { return targetObject; }
	void SetTargetObject(SceneObject *value);
	void UpdatePosition();
	UIFollowWorldPosition &CachePositionFollower(); // added if it is missing

protected:
	void OnLateUpdate() override { UpdatePosition(); }

private:
	Ref<SceneObject> targetObject;
	Ref<UIFollowWorldPosition> positionFollower;
};

}
