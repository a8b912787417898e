#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseGameEntity;
class Renderer;

// Keeps a camera behind the player's own entity. The right mouse button turns it, the wheel brings it nearer, and it
// never looks through a wall.
class FollowCamera : public Component
{
public:
	static void Describe(ClassInfo<FollowCamera> &c);

	// Where it looks from: metres and degrees.
	float distance = 5.5f, minDistance = 1.5f, maxDistance = 14.0f;
	float pitch = 14.0f, minPitch = -25.0f, maxPitch = 80.0f;
	float yaw = 0.0f;
	Vector3 targetOffset{0.0f, 1.5f, 0.0f}; // from the target's feet to what it looks at
	float turnSpeed = 0.25f;                // degrees per pixel

protected:
	void OnLateFrame() override;

private:
	void TakeInput();
	void HideNearPlayer(const BaseGameEntity &player); // the back of a head would fill the picture

	float shownDistance = 0.0f;
	Vector3 looksAt = Zero;
	Ref<SceneObject> followed;
	std::vector<Ref<Renderer>> hidden; // of the player
};

}
