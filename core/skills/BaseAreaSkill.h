#pragma once

#include "core/skills/BaseSkill.h"

namespace Talvaro
{

// A ground-targeted skill. While the player aims, a marker shows the target position.
class BaseAreaSkill : public BaseSkill
{
public:
	static void Describe(ClassInfo<BaseAreaSkill> &c);

	IncrementalFloat castDistance;       // metres from the user
	IncrementalFloat areaDuration;       // seconds
	IncrementalFloat applyDuration;      // seconds between ticks
	Ref<SceneObject> targetObjectPrefab; // template of the marker

	SkillType GetSkillType() const override { return SkillType::Active; }
	float GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const override;
	float GetCastFov(ICharacterEntity &, short, bool) const override { return 360.0f; }

	bool HasCustomAimControls() const override { return true; }
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	void FinishAimControls(bool isCancel) override;

	// Shared by the aim marker and the placed area, so that both lie at the same point.
	static Vector3 SnapToGround(Vector3 position);

protected:
	// The aim position, clamped to the cast distance and snapped to the ground.
	Vector3 GetAreaPosition(ICharacterEntity &skillUser, short skillLevel, std::optional<Vector3> aimPosition) const;
	// Instantiates the marker on first use, and again after a scene change.
	SceneObject *CacheTargetObject();

private:
	Ref<SceneObject> cacheTargetObject;
};

}
