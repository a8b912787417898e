/*
 * Moves a shot's visual forward each frame and schedules its return from distance and speed;
 * nothing is hit or tested on the way.
 */
#include "model/effects/ProjectileEffect.h"

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

void ProjectileEffect::Describe(ClassInfo<ProjectileEffect> &c)
{
	c.Base<PoolDescriptor>();
	c.Fields<&ProjectileEffect::speed, &ProjectileEffect::lifeTime>();
}

void ProjectileEffect::Setup(float distance, float flightSpeed)
{
	speed = flightSpeed;
	// 30 m at 60 m/s gives 0.5 s. A speed of zero or less gives 0, which leads to the immediate
	// return below.
	lifeTime = speed > 0.0f ? distance / speed : 0.0f;
	if (lifeTime > 0.0f && IsFinite(lifeTime))
		PushBack(lifeTime);
	else
		PushBack();
}

void ProjectileEffect::InitPrefab()
{
	if (IsDestroyed())
		return LogWarning("The Projectile Effect is null, this should not happens {}", DisplayName());
	EffectEmitters::DisableAutoPlay(Self());
	PoolDescriptor::InitPrefab();
}

void ProjectileEffect::OnGetInstance()
{
	emitters.Play(Self());
	PoolDescriptor::OnGetInstance();
}

void ProjectileEffect::OnUpdate()
{
	SetPosition(Position() + Self().Forward() * (speed * DeltaTime()));
}

}
