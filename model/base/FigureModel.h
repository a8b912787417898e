#pragma once

#include "engine/core/scene/Component.h"
#include "entity/movement/IMoveableModel.h"

namespace Talvaro
{

class BaseGameEntity;
class SkinnedRenderer;

// Plays locomotion clips on the figure on this object or a child. The playback rate follows the entity's measured
// speed, which prevents foot sliding.
class FigureModel : public Component, public IMoveableModel, public IJumppableModel
{
public:
	static void Describe(ClassInfo<FigureModel> &c);

	void SetMoveAnimationSpeedMultiplier(float value) override { multiplier = value; }
	void SetMovementState(MovementState movementState, ExtraMovementState extraMovementState,
						  Vector2 direction2D) override;
	void PlayJumpAnimation() override;

protected:
	void OnCreate() override;

private:
	const char *ChooseClip(MovementState state, ExtraMovementState extra, Vector3 velocity, float speed) const;

	void FaceDirection2D(Vector2 direction);

	Ref<SkinnedRenderer> figure;
	Ref<BaseGameEntity> entity;
	float multiplier = 1.0f;
	float speed = 0.0f; // smoothed, units per second
	Vector3 velocity = Zero;
	Vector3 lastPosition = Zero;
	bool hasPosition = false;
	bool is2D = false; // in a 2D game the model itself turns to the movement direction
	float jumpRemains = 0.0f;
	float airTime = 0.0f;
	std::string playing;
};

}
