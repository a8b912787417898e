#pragma once

#include "core/skills/BaseSkill.h"

namespace Talvaro
{

// A skill that is aimed at a place on the ground. A marker shows the place to the player who aims.
class BaseAreaSkill : public BaseSkill
{
public:
	static void Describe(ClassInfo<BaseAreaSkill> &c);

	IncrementalFloat castDistance;       // metres from the user
	IncrementalFloat areaDuration;       // seconds
	IncrementalFloat applyDuration;      // seconds between two effects
	Ref<SceneObject> targetObjectPrefab; // template of the marker

	Talvaro::SkillType SkillType() const override { return Talvaro::SkillType::Active; }
	float GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const override;
	float GetCastFov(ICharacterEntity &, short, bool) const override { return 360.0f; }

	bool HasCustomAimControls() const override { return true; }
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	void FinishAimControls(bool isCancel) override;

protected:
	// Where an area aimed at this place lies: within reach and on the ground.
	Vector3 GetAreaPosition(ICharacterEntity &skillUser, short skillLevel, std::optional<Vector3> aimPosition) const;

private:
	// Made anew when it went with its scene.
	SceneObject *CacheTargetObject();

	Ref<SceneObject> cacheTargetObject;
};

}
