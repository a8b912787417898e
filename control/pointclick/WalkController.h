#pragma once

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

// Turns the local player's input into movement of their entity, by keys or point-and-click, and enters vehicles.
class WalkController : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<WalkController> &c);

	float boardingDistance = 4.0f; // units

	// The controller of the local player's entity, or null.
	static WalkController *FindLocal(Application &app);
	BaseGameEntity &GetEntity() const { return CacheEntity(); }
	// The nearest vehicle with a free seat within boardingDistance, or null.
	BaseGameEntity *NearestVehicle() const;

	void EntityUpdate() override;

private:
	bool Is2D() const;
	void HandleKeys();
	void HandleClick();
	void ToggleVehicle();

	ExtraMovementState posture{}; // chosen by key
	bool wasMoving = false;
};

}
