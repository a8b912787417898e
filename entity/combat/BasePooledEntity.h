#pragma once

#include <cstdint>

#include "core/scene/PoolDescriptor.h"
#include "model/effects/EffectEmitters.h"

namespace Talvaro
{

class BaseSkill;
class IGameEntity;

// Base class of missiles and areas. They are not replicated: every peer that plays an attack or skill takes its own
// instance from the pool, and only the server's changes game state. Each use restarts the particles and sounds.
class BasePooledEntity : public PoolDescriptor
{
public:
	static void Describe(ClassInfo<BasePooledEntity> &c);

	Event<> onDestroy; // raised when it returns to the pool

	// The role of this peer.
	bool IsServer() const;
	bool IsClient() const;

	// Returns to the pool what `user` has launched with `skill` on this peer since the unscaled time `since`.
	static void Recall(Application &app, const IGameEntity &user, const BaseSkill &skill, double since);

	void InitPrefab() override; // keeps the instances silent while the pool is filled
	void OnGetInstance() override;
	void OnCreate() override;

protected:
	void OnPushBack() override { onDestroy(); }
	void StopEmitting() { emitters.StopLooping(); }

	Ref<IGameEntity> launcher;
	BaseSkill *skill = nullptr;
	std::int16_t skillLevel = 0;
	double launchTime = 0.0; // unscaled

	void SetLauncher(IGameEntity *user, BaseSkill *usedSkill, std::int16_t level);

private:
	EffectEmitters emitters;
};

}
