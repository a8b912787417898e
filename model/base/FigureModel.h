#pragma once

#include "engine/core/scene/Component.h"
#include "entity/movement/IMoveableModel.h"

namespace Talvaro
{

class BaseGameEntity;
class Figure;

// Shows how an entity moves with the clips of a figure, which stands on this object or below it: the gait follows the
// speed at which the entity really goes, so that its feet stay on the ground.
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

	void ShowFlat(Vector2 direction);

	Ref<Figure> figure;
	Ref<BaseGameEntity> entity;
	float multiplier = 1.0f;
	float speed = 0.0f; // smoothed, units per second
	Vector3 velocity = Zero;
	Vector3 lastPosition = Zero;
	bool hasPosition = false;
	bool isFlat = false; // in a 2D game, whose figures turn towards where they go
	float jumpRemains = 0.0f;
	float airTime = 0.0f;
	std::string playing;
};

}
