#pragma once

#include "core/scene/PoolDescriptor.h"
#include "model/effects/EffectEmitters.h"

namespace Talvaro
{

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

	void InitPrefab() override; // keeps the instances silent while the pool is filled
	void OnGetInstance() override;
	void OnCreate() override;

protected:
	void OnPushBack() override { onDestroy(); }
	void StopEmitting() { emitters.StopLooping(); }

private:
	EffectEmitters emitters;
};

}
