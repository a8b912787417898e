#pragma once

#include <functional>
#include <optional>

#include "core/contracts/IEntityMovement.h"
#include "engine/physics/collision/Query.h"
#include "entity/base/BaseGameEntityComponent.h"
#include "entity/movement/InputThrottle.h"

namespace Talvaro
{

class NetworkTransform;

// Base class of movement components. One peer simulates the movement: the server, or the owning client of a NotSecure
// entity. The other peers interpolate the NetworkTransform on the same object.
class BaseEntityMovement : public BaseGameEntityComponent<BaseGameEntity>, public virtual IEntityMovement
{
public:
	static void Describe(ClassInfo<BaseEntityMovement> &c);

	BaseGameEntity *Entity() final { return &CacheEntity(); }

	// The position that the simulating peer last reported, without the lag of interpolation.
	Vector3 LatestPosition() const;

	void EntityAwake() override;
	void EntityLateUpdate() override;

protected:
	// Whether this peer simulates the entity's rigid body or navigation agent.
	bool IsSimulatedLocally() const;
	// Whether input must be sent to the server instead of being applied locally.
	bool IsServerAuthoritative() const;
	// The most that its owner can move at present, in units per second; 0 if there is no limit.
	virtual float MaxSpeed() const;

	void ComponentOnEnable() override;
	void ComponentOnDisable() override;

	NetworkTransform &NetTransform() const { return *netTransform; }

	// Puts the entity back if others have pressed its body into a wall since the last call. Belongs into every physics
	// step, with the middle of its collider.
	using RaycastToWall = std::function<std::optional<QueryHit>(Vector3 from, Vector3 direction, float length)>;
	void StayBeforeWalls(Vector3 center, const RaycastToWall &raycast);
	std::optional<Vector3> previousCenter; // one physics step ago; none right after a teleport

	// Calls a remote function of this component.
	template <class R, class T, class... Params, class... Args> void Call(R (T::*method)(Params...), Args &&...args)
	{
		CacheEntity().GetNetworkIdentity().Call(*this, method, std::forward<Args>(args)...);
	}
	// Like Call, for input that a controller repeats in every frame.
	template <class T, class... Params, class... Args>
	void CallThrottled(MovementInput input, const InputValue &value, void (T::*method)(Params...), Args... args)
	{
		if (IsServer())
			Call(method, args...);
		else
			CacheEntity().SendInput(input, value, [this, method, args...] { Call(method, args...); });
	}
	static InputValue KeyInput(Vector3 direction, MovementState state)
	{
		return {static_cast<int>(state) * 2 + (direction != Zero), direction};
	}
	static InputValue DestinationInput(Vector3 position) { return {1, position}; } // a stop is the empty value
	static InputValue LookInput(std::int16_t yaw) { return {0, FromEuler({0.0f, yaw, 0.0f}) * Forward}; }

private:
	bool CanHaveMoved(Vector3 from, Vector3 to);

	NetworkTransform *netTransform = nullptr; // on the same object
	// Server.
	double nextSearchTime = 0.0;
	bool isBeyondWall = false; // for its owner, who must be put back
};

}
