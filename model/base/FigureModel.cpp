#include "model/base/FigureModel.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/movement/RigidBodyEntityMovement2D.h"

namespace Talvaro
{

namespace
{
constexpr float jumpTime = 0.5f; // seconds of the jump clip before the fall clip takes over
}

void FigureModel::Describe(ClassInfo<FigureModel> &c)
{
	c.Base<Component>();
}

void FigureModel::OnCreate()
{
	figure = GetInChildren<SkinnedRenderer>(true);
	entity = Get<BaseGameEntity>();
	is2D = Get<RigidBodyEntityMovement2D>() != nullptr;
}

void FigureModel::PlayJumpAnimation()
{
	if (!figure)
		return;
	figure->playbackSpeed = 1.0f;
	figure->Play("Jump");
	playing = "Jump";
	jumpRemains = jumpTime;
}

void FigureModel::SetMovementState(MovementState state, ExtraMovementState extra, Vector2 direction2D)
{
	if (!figure)
		return;
	const float time = std::max(DeltaTime(), 1e-4f);
	const Vector3 now = Position();
	if (hasPosition)
	{
		// Low-pass filter the measured velocity, so that jitter in replicated positions does not reach the gait.
		const Vector3 moved = (now - lastPosition) / time;
		velocity = Lerp(velocity, Length(moved) < 30.0f ? moved : velocity, std::min(time * 10.0f, 1.0f));
	}
	hasPosition = true;
	lastPosition = now;
	speed = Length(is2D ? velocity : Vector3(velocity.x, 0.0f, velocity.z));
	if (is2D)
		FaceDirection2D(direction2D);
	jumpRemains = std::max(jumpRemains - time, 0.0f);
	airTime = Has(state, MovementState::IsGrounded) ? 0.0f : airTime + time;

	const char *clip = ChooseClip(state, extra, velocity, speed);
	if (playing != clip)
	{
		figure->Play(clip);
		playing = clip;
	}
	const AnimationClip *found = figure->rig ? figure->rig->FindClip(playing) : nullptr;
	const float clipSpeed = found ? Length(found->speed) : 0.0f;
	const float height = figure->height > 0.0f ? figure->height : 1.0f;
	figure->playbackSpeed =
		(clipSpeed > 0.0f ? std::clamp(speed / (clipSpeed * height), 0.4f, 2.2f) : 1.0f) * multiplier;
}

void FigureModel::FaceDirection2D(Vector2 direction)
{
	if (direction.x == 0.0f && direction.y == 0.0f)
		direction.y = -1.0f;
	const float yaw = glm::degrees(std::atan2(direction.x, direction.y)); // up is away from the viewer
	SceneObject &body = figure->Self();
	body.SetLocalRotation(RotateTowards(body.LocalRotation(), FromEuler({0.0f, yaw, 0.0f}), DeltaTime() * 720.0f));
}

const char *FigureModel::ChooseClip(MovementState state, ExtraMovementState extra, Vector3 moveVelocity,
									float moveSpeed) const
{
	const bool isMoving = moveSpeed > 0.15f;
	const auto has = [this](const char *name)
	{ return figure->rig && figure->rig->clips && figure->rig->clips->clips.contains(name); };
	if (!has("Swim")) // an animal
		return !isMoving ? "Idle" : moveSpeed < 2.6f ? "Walk" : "Run";
	if (entity && entity->PassengingVehicleEntity())
		return "Sit";
	if (Has(state, MovementState::IsUnderWater))
		return "Swim";
	if (jumpRemains > 0.0f)
		return "Jump";
	if (airTime > 0.15f)
		return "Fall";
	if (extra == ExtraMovementState::IsCrawling)
		return "Crawl";
	if (extra == ExtraMovementState::IsCrouching)
		return isMoving ? "CrouchWalk" : "Crouch";
	if (!isMoving)
		return "Idle";
	if (is2D)
		return moveSpeed < 2.6f ? "Walk" : "Run";
	const Vector3 local = glm::conjugate(Rotation()) * moveVelocity;
	if (local.z < -std::abs(local.x))
		return "WalkBack";
	if (std::abs(local.x) > std::abs(local.z) * 1.5f && moveSpeed < 2.2f)
		return local.x < 0.0f ? "WalkLeft" : "WalkRight";
	return moveSpeed < 2.6f ? "Walk" : "Run";
}

}
