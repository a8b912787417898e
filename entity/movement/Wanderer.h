#pragma once

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

// Sends its entity about near the place where it began, as long as somebody sees it.
class Wanderer : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<Wanderer> &c);

	float range = 12.0f;                       // units
	float leastPause = 2.0f, mostPause = 7.0f; // seconds between two ways

	void EntityStart() override;
	void EntityUpdate() override;

private:
	Vector3 home = Zero;
	float pause = 0.0f;
};

}
