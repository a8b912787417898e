#pragma once

#include "core/contracts/IEntityMovement.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class NetworkTransform;

// Moves an entity. One peer simulates: the server, or the owner's client of an entity that is NotSecure. The others
// follow by the transform synchroniser on the same object.
class BaseEntityMovement : public BaseGameEntityComponent<BaseGameEntity>, public virtual IEntityMovement
{
public:
	static void Describe(ClassInfo<BaseEntityMovement> &c);

	BaseGameEntity *Entity() final { return &CacheEntity(); }

	void EntityAwake() override;
	void EntityLateUpdate() override;

protected:
	// Whether this peer runs the physics or the agent of the entity.
	bool IsSimulatedHere() const;
	// Owners of entities that the server moves ask it; all others act here.
	bool MustAskServer() const;

	void ComponentOnEnable() override;
	void ComponentOnDisable() override;

	NetworkTransform &NetTransform() const { return *netTransform; }

	// Runs a remote function of this mover.
	template <class R, class T, class... Params, class... Args> void Call(R (T::*method)(Params...), Args &&...args)
	{
		CacheEntity().Identity().Call(*this, method, std::forward<Args>(args)...);
	}

private:
	NetworkTransform *netTransform = nullptr; // of the same object
};

}
