/*
 * Answers how far and how wide an attack reaches, choosing the fields by damage type, and prepares
 * what the attack will spawn. For custom damage the answers come from the linked
 * BaseCustomDamageInfo.
 */
#include "core/rules/DamageInfo.h"

#include "core/game/GameInstance.h"
#include "core/rules/BaseCustomDamageInfo.h"
#include "core/scene/ImpactEffects.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void DamageInfo::Describe(ClassInfo<DamageInfo> &c)
{
	c.Fields<&DamageInfo::damageType, &DamageInfo::hitOnlySelectedTarget, &DamageInfo::hitDistance, &DamageInfo::hitFov,
			 &DamageInfo::missileDistance, &DamageInfo::missileSpeed, &DamageInfo::missileDamageEntity,
			 &DamageInfo::projectileEffect, &DamageInfo::pierceThroughEntities, &DamageInfo::impactEffects,
			 &DamageInfo::customDamageInfo>();
}

// A custom type without its asset has a reach of 0 instead of dereferencing null.
float DamageInfo::GetDistance() const
{
	switch (damageType)
	{
	case DamageType::Melee:
		return hitDistance;
	case DamageType::Missile:
	case DamageType::Raycast:
		return missileDistance;
	case DamageType::Custom:
		return customDamageInfo ? customDamageInfo->GetDistance() : 0.0f;
	}
	// Reached only if damageType holds a value outside the enum.
	return 0.0f;
}

float DamageInfo::GetFov() const
{
	switch (damageType)
	{
	case DamageType::Melee:
		return hitFov;
	case DamageType::Missile:
	case DamageType::Raycast:
		// Missiles and raycasts use this fixed angle; hitFov has no effect on them.
		return 10.0f;
	case DamageType::Custom:
		return customDamageInfo ? customDamageInfo->GetFov() : 0.0f;
	}
	return 0.0f;
}

void DamageInfo::PrepareRelatesData() const
{
	GameInstance::AddPoolingObjects({missileDamageEntity, projectileEffect});
	// Both links are optional, so each is tested before it is followed.
	if (customDamageInfo)
		customDamageInfo->PrepareRelatesData();
	if (impactEffects)
		impactEffects->PrepareRelatesData();
}

}
