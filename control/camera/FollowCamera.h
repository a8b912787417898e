#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseGameEntity;
class Renderer;

// A third-person orbit camera for the local player's entity. The right mouse button rotates it, the wheel zooms, and
// a sphere cast keeps it in front of walls.
class FollowCamera : public Component
{
public:
	static void Describe(ClassInfo<FollowCamera> &c);

	// The orbit, in metres and degrees.
	float distance = 5.5f, minDistance = 1.5f, maxDistance = 14.0f;
	float pitch = 14.0f, minPitch = -25.0f, maxPitch = 80.0f;
	float yaw = 0.0f;
	Vector3 targetOffset{0.0f, 1.5f, 0.0f}; // from the target's feet to the pivot
	float turnSpeed = 0.25f;                // degrees per pixel

protected:
	void OnLateUpdate() override;

private:
	void HandleInput();
	void HideNearPlayer(const BaseGameEntity &player); // up close, the model would block the view

	float currentDistance = 0.0f;
	Vector3 pivot = Zero;
	Ref<SceneObject> followed;
	std::vector<Ref<Renderer>> hidden; // of the player
};

}
