#include "control/pointclick/WalkController.h"

#include "core/contracts/EntityTemplates.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/scene/Camera.h"
#include "entity/movement/RigidBodyEntityMovement2D.h"

namespace Talvaro
{

void WalkController::Describe(ClassInfo<WalkController> &c)
{
	c.Base<Component>();
	c.Field("boardingDistance", &WalkController::boardingDistance);
}

WalkController *WalkController::FindLocal(Application &app)
{
	for (WalkController *controller : app.scenes.All<WalkController>())
		if (controller->IsOwnerClient())
			return controller;
	return nullptr;
}

bool WalkController::Is2D() const
{
	return Get<RigidBodyEntityMovement2D>() != nullptr;
}

void WalkController::EntityUpdate()
{
	if (!IsOwnerClient() || App().Get<Ui>().IsTyping())
		return;
	HandleKeys();
	HandleClick();
	if (App().Get<Input>().WasButtonPressed("Activate"))
		ToggleVehicle();
}

void WalkController::HandleKeys()
{
	const Input &input = App().Get<Input>();
	BaseGameEntity &entity = GetEntity();

	const struct
	{
		const char *button;
		ExtraMovementState state;
	} postures[] = {{"Crouch", ExtraMovementState::IsCrouching}, {"Crawl", ExtraMovementState::IsCrawling}};
	for (const auto &[button, state] : postures)
		if (input.WasButtonPressed(button))
			posture = posture == state ? ExtraMovementState::None : state;
	const bool isSprinting = input.IsButtonHeld("Sprint");
	if (isSprinting)
		posture = ExtraMovementState::None;
	entity.SetExtraMovement(isSprinting ? ExtraMovementState::IsSprinting : posture);

	// Input is screen-aligned in 2D and camera-relative in 3D.
	const Camera *camera = Camera::Main(App());
	const bool is2D = Is2D();
	Vector3 forward = camera ? camera->Self().Forward() : Forward;
	const bool isSwimming = Has(entity.GetMovementState(), MovementState::IsUnderWater);
	if (is2D)
		forward = Up;
	else if (!isSwimming)
		forward.y = 0.0f;
	forward = Normalized(forward);
	const Vector3 right = camera ? camera->Self().Right() : Right;
	Vector3 direction = forward * input.RawAxis("Vertical") + right * input.RawAxis("Horizontal");
	if (Length(direction) > 1.0f)
		direction = Normalized(direction);

	MovementState state{};
	if (direction != Zero)
	{
		state |= MovementState::Forward;
		entity.SetLookRotation(LookRotation(is2D ? direction : Vector3(direction.x, 0.0f, direction.z)));
	}
	const bool jumps = input.WasButtonPressed("Jump");
	if (jumps)
	{
		state |= MovementState::IsJump;
		posture = ExtraMovementState::None;
	}
	// Releasing the keys stops the entity; without key input a point-and-click path continues.
	if (direction != Zero || wasMoving || jumps)
		entity.KeyMovement(direction, state);
	wasMoving = direction != Zero;
}

void WalkController::HandleClick()
{
	const Input &input = App().Get<Input>();
	const Camera *camera = Camera::Main(App());
	if (!camera || !input.WasPressed(Key::MouseLeft) || App().Get<Ui>().IsPointerOverUi())
		return;
	if (Is2D())
	{
		const Vector3 pointer(input.PointerPosition(), -camera->Position().z);
		return GetEntity().PointClickMovement(camera->ScreenToWorld(pointer));
	}
	LayerMask ground = DefaultRaycastLayers & ~MaskOf(Layers::Water);
	if (const GameInstance *instance = GameInstance::Singleton())
		ground &= ~instance->characterLayer.Mask();
	const Ray ray = camera->ScreenPointToRay(input.PointerPosition());
	if (const auto hit = App().Get<PhysicsWorld>().Raycast(ray.origin, ray.direction, 200.0f, ground, Triggers::Ignore))
		GetEntity().PointClickMovement(hit->point);
}

BaseGameEntity *WalkController::NearestVehicle() const
{
	BaseGameEntity *nearest = nullptr;
	float nearestDistance = boardingDistance;
	for (IVehicleEntity *vehicle : App().scenes.All<IVehicleEntity>())
	{
		BaseGameEntity *candidate = vehicle->Entity();
		const float distance = Distance(candidate->Position(), Position());
		if (distance < nearestDistance && vehicle->GetAvailableSeat())
		{
			nearestDistance = distance;
			nearest = candidate;
		}
	}
	return nearest;
}

void WalkController::ToggleVehicle()
{
	BaseGameEntity &entity = GetEntity();
	if (entity.PassengingVehicleEntity())
		entity.RequestExitVehicle();
	else if (const BaseGameEntity *vehicle = NearestVehicle())
		entity.RequestEnterVehicle(vehicle->GetObjectId());
}

}
