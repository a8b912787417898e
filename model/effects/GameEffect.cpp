/*
 * Runs the life of an effect as a deadline in game time. Play sets the deadline, OnUpdate compares
 * it with the clock, and PushBack clears the state and hands the instance back or deactivates it.
 * Losing a followed target ends the effect early by the same route.
 */
#include "model/effects/GameEffect.h"

#include "core/actors/CharacterSounds.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"

namespace Talvaro
{

void GameEffect::Describe(ClassInfo<GameEffect> &c)
{
	c.Base<PoolDescriptor>();
	c.Fields<&GameEffect::effectSocket, &GameEffect::isLoop, &GameEffect::lifeTime, &GameEffect::randomSoundEffects>();
	c.Methods<&GameEffect::Play, &GameEffect::DestroyEffect>();
}

void GameEffect::SetFollowingTarget(SceneObject *target)
{
	followingTarget = target;
	intendToFollowingTarget = true;
}

void GameEffect::Play()
{
	++generation;
	Self().SetActive(true);
	// With a lifeTime of 2, an effect started at 10 ends in the first update at or after 12. A
	// looping one gets no deadline until DestroyEffect.
	destroyTime = isLoop ? -1.0 : App().clock.Time() + lifeTime;
	PlaySoundEffect(App(), PickRandomClip(App(), randomSoundEffects), Position());
	emitters.Play(Self());
}

void GameEffect::DestroyEffect()
{
	emitters.StopLooping();
	destroyTime = App().clock.Time() + lifeTime;
}

void GameEffect::InitPrefab()
{
	if (IsDestroyed())
		return LogWarning("The Game Effect is null, this should not happens {}", DisplayName());
	EffectEmitters::DisableAutoPlay(Self());
	PoolDescriptor::InitPrefab();
}

void GameEffect::OnGetInstance()
{
	Play();
	PoolDescriptor::OnGetInstance();
}

void GameEffect::PushBack()
{
	// A holder that noted the number after Play now sees another one and knows the instance is no
	// longer theirs.
	++generation;
	followingTarget = nullptr;
	intendToFollowingTarget = false;
	destroyTime = -1.0;
	OnPushBack();
	if (ObjectPrefab())
		PoolSystem::PushBack(*this);
	else
		Self().SetActive(false);
}

void GameEffect::OnUpdate()
{
	if (destroyTime >= 0.0 && App().clock.Time() >= destroyTime)
		PushBack();
}

void GameEffect::OnLateUpdate()
{
	if (followingTarget)
		Self().SetPositionAndRotation(followingTarget->Position(), followingTarget->Rotation());
	else if (intendToFollowingTarget)
		PushBack();
}

}
