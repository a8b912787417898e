#pragma once

#include <string>
#include <vector>

#include "core/scene/PoolDescriptor.h"
#include "model/effects/EffectEmitters.h"

namespace Talvaro
{

class SoundClip;

// Particles and sounds that play for a fixed time or loop, optionally following a socket of a model. An effect from the
// pool plays when taken and returns by itself. One placed directly in a model is started with Play and deactivates.
class GameEffect : public PoolDescriptor
{
public:
	static void Describe(ClassInfo<GameEffect> &c);

	std::string effectSocket;                    // see GameEntityModel::InstantiateEffect
	bool isLoop = false;                         // plays until DestroyEffect
	float lifeTime = 0.0f;                       // scaled seconds; also the fade-out time after DestroyEffect
	std::vector<SoundClip *> randomSoundEffects; // each Play picks one as a one-shot

	// The effect copies the target's transform late in every frame, and ends when the target is null or destroyed.
	SceneObject *FollowingTarget() const { return followingTarget; }
	void SetFollowingTarget(SceneObject *target);

	// Changes whenever the effect starts or ends. Tells the holder of a pooled instance whether it is still theirs.
	unsigned Generation() const { return generation; }

	virtual void Play();
	// Stops looping and ends the effect after `lifeTime`.
	void DestroyEffect();

	void InitPrefab() override;
	void OnGetInstance() override;
	void PushBack() override;
	using PoolDescriptor::PushBack;

protected:
	void OnUpdate() override;
	void OnLateUpdate() override;

private:
	EffectEmitters emitters;
	Ref<SceneObject> followingTarget;
	double destroyTime = -1.0; // game time; negative: no scheduled end
	unsigned generation = 0;
	bool intendToFollowingTarget = false;
};

}
