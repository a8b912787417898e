#pragma once

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

// Lets the player of this peer walk his own entity, by keys or by a click on the ground, and board what has seats.
class WalkController : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<WalkController> &c);

	float boardingDistance = 4.0f; // units

	// Of the entity that this peer's player owns, or none.
	static WalkController *Own(Application &app);
	BaseGameEntity &GetEntity() const { return CacheEntity(); }
	// With a free seat, near enough to board it; or none.
	BaseGameEntity *NearestVehicle() const;

	void EntityUpdate() override;

private:
	bool IsFlat() const; // in a 2D game
	void Walk();
	void Click();
	void Board();

	ExtraMovementState posture{}; // chosen by key
	bool wasMoving = false;
};

}
