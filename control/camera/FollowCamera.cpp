#include "control/camera/FollowCamera.h"

#include <algorithm>

#include "control/pointclick/WalkController.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/scene/Renderer.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

void FollowCamera::Describe(ClassInfo<FollowCamera> &c)
{
	c.Base<Component>();
	c.Field("distance", &FollowCamera::distance);
	c.Field("minDistance", &FollowCamera::minDistance);
	c.Field("maxDistance", &FollowCamera::maxDistance);
	c.Field("pitch", &FollowCamera::pitch);
	c.Field("minPitch", &FollowCamera::minPitch);
	c.Field("maxPitch", &FollowCamera::maxPitch);
	c.Field("yaw", &FollowCamera::yaw);
	c.Field("targetOffset", &FollowCamera::targetOffset);
	c.Field("turnSpeed", &FollowCamera::turnSpeed);
	c.SetLateUpdateOrder(LateUpdateOrder::Cameras);
}

void FollowCamera::HandleInput()
{
	const Input &input = App().Get<Input>();
	if (input.IsHeld(Key::MouseRight))
	{
		yaw += input.RawAxis("Mouse X") * turnSpeed;
		pitch = std::clamp(pitch - input.RawAxis("Mouse Y") * turnSpeed, minPitch, maxPitch);
	}
	if (!App().Get<Ui>().IsPointerOverUi())
		distance = std::clamp(distance - input.Wheel().y * 0.8f, minDistance, maxDistance);
}

void FollowCamera::OnLateUpdate()
{
	const WalkController *player = WalkController::FindLocal(App());
	if (!player)
		return;
	HandleInput();
	SceneObject &target = player->GetEntity().CameraTargetTransform();
	const Vector3 targetPivot = target.Position() + targetOffset;
	if (followed != &target)
	{
		// Snap to a new target, such as a vehicle.
		followed = &target;
		pivot = targetPivot;
		currentDistance = distance;
	}
	pivot = Distance(pivot, targetPivot) > 5.0f ? targetPivot : Lerp(pivot, targetPivot, DeltaTime() * 14.0f);

	const Quaternion rotation = FromEuler({pitch, yaw, 0.0f});
	float clearDistance = distance;
	LayerMask walls = DefaultRaycastLayers & ~MaskOf(Layers::Water);
	if (const GameInstance *instance = GameInstance::Singleton())
		walls &= ~instance->characterLayer.Mask();
	if (const auto wall =
			App().Get<PhysicsWorld>().SweepSphere(pivot, 0.25f, rotation * -Forward, distance, walls, Triggers::Ignore))
		clearDistance = std::max(wall->distance, 0.5f);
	// Snap in when occluded, ease back out.
	currentDistance =
		clearDistance < currentDistance ? clearDistance : Lerp(currentDistance, clearDistance, DeltaTime() * 6.0f);
	Self().SetPositionAndRotation(pivot + rotation * (-Forward * currentDistance), rotation);
	HideNearPlayer(player->GetEntity());
}

void FollowCamera::HideNearPlayer(const BaseGameEntity &player)
{
	const bool isNear = currentDistance < (hidden.empty() ? 0.9f : 1.1f);
	if (isNear == !hidden.empty())
		return;
	for (const Ref<Renderer> &renderer : hidden)
		if (renderer)
			renderer->SetEnabled(true);
	hidden.clear();
	if (isNear)
		for (Renderer *renderer : player.Self().GetAllInChildren<Renderer>())
			if (renderer->IsEnabled())
			{
				renderer->SetEnabled(false);
				hidden.emplace_back(renderer);
			}
}

}
