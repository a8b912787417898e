#pragma once

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

// Server-side wander behaviour: walks to random points around the spawn position while a client observes the entity.
class Wanderer : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<Wanderer> &c);

	float range = 12.0f;                    // units
	float minPause = 2.0f, maxPause = 7.0f; // seconds between two destinations

	void EntityStart() override;
	void EntityUpdate() override;

private:
	Vector3 spawnPosition = Zero;
	float pauseRemaining = 0.0f;
};

}
