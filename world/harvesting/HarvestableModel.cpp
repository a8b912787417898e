/*
 * Animates a harvestable's model by computing its pose from the time since the last hit or break.
 * Animate resets that time and enables the component; OnUpdate then poses a shake or a break,
 * depending on the state, and disables the component once the pose reports its end. SetBroken can
 * be called each frame, since it acts on changes only.
 */
#include "world/harvesting/HarvestableModel.h"

#include <algorithm>
#include <cmath>

#include "core/scene/PoolDescriptor.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void HarvestableModel::Describe(ClassInfo<HarvestableModel> &c)
{
	c.Base<Component>();
	c.Fields<&HarvestableModel::remains, &HarvestableModel::hitEffect, &HarvestableModel::breakEffect,
			 &HarvestableModel::effectHeight, &HarvestableModel::shakeAngle, &HarvestableModel::fallTime>();
}

void HarvestableModel::PlayHitAnimation()
{
	if (!isBroken.value_or(false))
		Animate(hitEffect);
}

void HarvestableModel::SetBroken(bool value)
{
	// An empty optional equals neither value, so the first call always gets past this.
	if (isBroken == value)
		return;
	const bool isWitnessed = isBroken.has_value() && value;
	isBroken = value;
	if (remains)
		remains->SetActive(value);
	// A node that was already broken when first shown is hidden at once, while a witnessed break
	// stays visible until PoseBreak has shrunk it.
	Self().SetActive(!value || isWitnessed);
	Self().SetLocalRotation(IdentityRotation);
	// A finished break leaves the model tilted and shrunk, so a regrown one needs its pose back.
	Self().SetLocalScale(restScale);
	if (isWitnessed)
		Animate(breakEffect);
}

void HarvestableModel::OnCreate()
{
	restScale = Self().LocalScale();
}

void HarvestableModel::OnUpdate()
{
	elapsed += DeltaTime();
	const bool isRunning = isBroken.value_or(false) ? PoseBreak() : PoseShake();
	// With the initial, huge elapsed time the shake is already over, so an untouched model stops
	// after one update.
	SetEnabled(isRunning);
}

void HarvestableModel::Animate(PoolDescriptor *effect)
{
	elapsed = 0.0f;
	SetEnabled(true);
	if (effect)
		PoolSystem::GetInstance(effect, Position() + Up * effectHeight);
}

// A damped oscillation.
bool HarvestableModel::PoseShake()
{
	constexpr float duration = 0.6f, angularFrequency = 28.0f;
	// The square makes the shake fade quickly: after 0.3 of 0.6 seconds half is left, and the
	// swing is a quarter of shakeAngle.
	const float left = std::max(1.0f - elapsed / duration, 0.0f);
	const float angle = left > 0.0f ? shakeAngle * left * left * std::sin(elapsed * angularFrequency) : 0.0f;
	Self().SetLocalRotation(FromEuler({angle, 0.0f, angle * 0.6f}));
	return left > 0.0f;
}

// Accelerates to the ground, bounces once, lies there a moment and shrinks away.
bool HarvestableModel::PoseBreak()
{
	constexpr float lyingAngle = 80.0f, bounceTime = 0.4f, lyingTime = 1.2f, shrinkTime = 0.3f;
	float shrinkStart = 0.0f;
	if (fallTime > 0.0f)
	{
		// The cube gives a slow start: halfway through the fall the angle is 80 * 0.125 = 10
		// degrees. The bounce lifts it by at most 20 * 0.25 = 5, from 80 to 75.
		const float fall = Clamp01(elapsed / fallTime), bounce = Clamp01((elapsed - fallTime) / bounceTime);
		const float angle = lyingAngle * fall * fall * fall - 20.0f * bounce * (1.0f - bounce);
		Self().SetLocalRotation(FromEuler({angle, 0.0f, 0.0f}));
		shrinkStart = fallTime + lyingTime;
	}
	// With a fallTime of 1 the shrinking runs from 2.2 to 2.5 seconds. With 0 it starts at once
	// and takes 0.3.
	const float size = 1.0f - Clamp01((elapsed - shrinkStart) / shrinkTime);
	if (size > 0.0f)
		Self().SetLocalScale(restScale * size);
	else
		Self().SetActive(false);
	return size > 0.0f;
}

}
