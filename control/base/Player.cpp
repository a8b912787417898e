#include "control/base/Player.h"

#include "control/input/InputManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/CapsuleController.h"
#include "engine/ui/input/Input.h"
#include "engine/visual/animation/Animator.h"

namespace Talvaro
{

void Player::Describe(ClassInfo<Player> &c)
{
	c.Base<Component>();
	c.Fields<&Player::speed, &Player::turnSpeed, &Player::gravity>();
}

void Player::OnStart()
{
	controller = Get<CapsuleController>();
	anim = Self().GetInChildren<Animator>();
}

void Player::OnUpdate()
{
	if (anim)
		anim->SetInteger(AnimatorParameter("AnimationPar"), App().Get<Input>().IsHeld(Key::W));
	if (!controller)
		return;
	if (controller->IsGrounded())
		moveDirection = Self().Forward() * (InputManager::GetAxis("Vertical", false) * speed);
	const float turn = InputManager::GetAxis("Horizontal", false) * turnSpeed * DeltaTime();
	Self().SetRotation(Self().Rotation() * FromEuler({0.0f, turn, 0.0f}));
	controller->Move(moveDirection * DeltaTime());
	moveDirection.y -= gravity * DeltaTime();
}

}
