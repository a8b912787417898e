#include "core/skills/BaseAreaSkill.h"

#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "core/util/GameplayUtils.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

constexpr float groundDetectionDistance = 100.0f;

}

void BaseAreaSkill::Describe(ClassInfo<BaseAreaSkill> &c)
{
	c.Base<BaseSkill>();
	c.Fields<&BaseAreaSkill::castDistance, &BaseAreaSkill::areaDuration, &BaseAreaSkill::applyDuration,
			 &BaseAreaSkill::targetObjectPrefab>();
}

float BaseAreaSkill::GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const
{
	return castDistance.GetAmount(skillLevel) + skillUser.StoppingDistance();
}

std::optional<Vector3> BaseAreaSkill::UpdateAimControls(Vector2 aimAxes, short skillLevel)
{
	IPlayerController *controller = IPlayerController::Current();
	return controller ? controller->UpdateAreaSkillAimControls(aimAxes, *this, skillLevel, CacheTargetObject())
					  : std::nullopt;
}

void BaseAreaSkill::FinishAimControls(bool isCancel)
{
	if (SceneObject *marker = CacheTargetObject())
		marker->SetActive(false);
}

SceneObject *BaseAreaSkill::CacheTargetObject()
{
	if (!cacheTargetObject && targetObjectPrefab)
		cacheTargetObject = &Instantiate(*targetObjectPrefab, InstantiateOptions{.active = false});
	return cacheTargetObject;
}

Vector3 BaseAreaSkill::GetAreaPosition(ICharacterEntity &skillUser, short skillLevel,
									   std::optional<Vector3> aimPosition) const
{
	const Vector3 user = skillUser.MovementTransform().Position();
	const Vector3 clamped = GameplayUtils::ClampPosition(user, aimPosition.value_or(skillUser.AimPosition()),
														 castDistance.GetAmount(skillLevel));
	return SnapToGround(clamped);
}

Vector3 BaseAreaSkill::SnapToGround(Vector3 position)
{
	const GameInstance &game = *GameInstance::Singleton();
	if (game.GetDimensionType() == DimensionType::Dimension2D)
		return position;
	// Without the characters, or the area would climb onto whoever stands there.
	const int ground = game.GetMonsterSpawnGroundDetectionLayerMask() & game.GetItemDropGroundDetectionLayerMask();
	// A point on the ground itself would be missed by both rays, and snap to a roof above it.
	const Vector3 raised = position + Up * 0.01f;
	const Vector3 found = GameplayUtils::FindGround(raised, groundDetectionDistance, ground);
	return found == raised ? position : found;
}
}
