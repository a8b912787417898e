#pragma once

#include "core/scene/PoolDescriptor.h"
#include "model/effects/EffectEmitters.h"

namespace Talvaro
{

// The visual of a ray weapon's shot: flies straight ahead and returns to the pool after a given distance.
class ProjectileEffect : public PoolDescriptor
{
public:
	static void Describe(ClassInfo<ProjectileEffect> &c);

	float speed = 0.0f;    // m/s
	float lifeTime = 1.0f; // scaled seconds

	// Call on an instance just taken from the pool. Without a positive speed it returns at once.
	virtual void Setup(float distance, float flightSpeed);

	void InitPrefab() override;
	void OnGetInstance() override;

protected:
	void OnUpdate() override;

private:
	EffectEmitters emitters;
};

}
