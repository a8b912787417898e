#pragma once

#include <cstdint>

#include "engine/core/content/Content.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class BaseCustomDamageInfo;
class ImpactEffects;
class PoolDescriptor;

enum class DamageType : std::uint8_t
{
	Melee = 0,
	Missile = 1,
	Raycast = 2,
	Custom = 255,
};

// How a weapon type, a monster or a skill delivers its damage. Distances in metres, angles in degrees.
struct DamageInfo
{
	DamageType damageType = DamageType::Melee;
	bool hitOnlySelectedTarget = false; // a missile flies through everybody else
	float hitDistance = 0.0f;           // melee
	float hitFov = 0.0f;                // melee
	float missileDistance = 0.0f;       // missile and raycast
	float missileSpeed = 0.0f;
	Ref<PoolDescriptor> missileDamageEntity; // template
	Ref<PoolDescriptor> projectileEffect;    // template of a raycast's tracer
	std::uint8_t pierceThroughEntities = 0;  // raycast: entities to pierce
	ImpactEffects *impactEffects = nullptr;
	BaseCustomDamageInfo *customDamageInfo = nullptr;

	static void Describe(ClassInfo<DamageInfo> &c);

	float GetDistance() const;
	float GetFov() const;
	void PrepareRelatesData() const;
};

}
