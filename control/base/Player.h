#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Animator;
class CapsuleController;

// Tank controls for an object with a CapsuleController, outside any session: for trying out a model or a scene.
class Player : public Component
{
public:
	static void Describe(ClassInfo<Player> &c);

	float speed = 600.0f;     // metres per second
	float turnSpeed = 400.0f; // degrees per second
	float gravity = 20.0f;

protected:
	void OnStart() override;
	void OnUpdate() override;

private:
	Ref<Animator> anim;
	Ref<CapsuleController> controller;
	Vector3 moveDirection = Zero;
};

}
