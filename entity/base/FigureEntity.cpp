#include "entity/base/FigureEntity.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void FigureEntity::Describe(ClassInfo<FigureEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Field("moveSpeed", &FigureEntity::moveSpeed);
	c.Field("sprintSpeed", &FigureEntity::sprintSpeed);
	c.Field("crouchSpeed", &FigureEntity::crouchSpeed);
	c.Field("crawlSpeed", &FigureEntity::crawlSpeed);
	c.Field("swimSpeed", &FigureEntity::swimSpeed);
	c.Field("canChangePosture", &FigureEntity::canChangePosture);
}

void FigureEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	if (const GameInstance *instance = CurrentGameInstance())
		Self().SetLayer(instance->characterLayer);
}

float FigureEntity::GetMoveSpeed() const
{
	if (Has(GetMovementState(), MovementState::IsUnderWater))
		return swimSpeed;
	switch (GetExtraMovementState())
	{
	case ExtraMovementState::IsSprinting:
		return sprintSpeed;
	case ExtraMovementState::IsCrouching:
		return crouchSpeed;
	case ExtraMovementState::IsCrawling:
		return crawlSpeed;
	default:
		return moveSpeed;
	}
}

}
