#pragma once

#include "core/contracts/IEntityMovement.h"
#include "entity/base/BaseGameEntityComponent.h"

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

	void EntityAwake() override;
	void EntityLateUpdate() override;

protected:
	// Whether this peer simulates the entity's rigid body or navigation agent.
	bool IsSimulatedLocally() const;
	// Whether input must be sent to the server instead of being applied locally.
	bool IsServerAuthoritative() const;

	void ComponentOnEnable() override;
	void ComponentOnDisable() override;

	NetworkTransform &NetTransform() const { return *netTransform; }

	// Calls a remote function of this component.
	template <class R, class T, class... Params, class... Args> void Call(R (T::*method)(Params...), Args &&...args)
	{
		CacheEntity().GetNetworkIdentity().Call(*this, method, std::forward<Args>(args)...);
	}

private:
	NetworkTransform *netTransform = nullptr; // on the same object
};

}
