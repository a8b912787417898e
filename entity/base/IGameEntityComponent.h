#pragma once

#include "engine/core/scene/UpdatePhases.h"

namespace Talvaro
{

class NetworkSetup;

// A component that receives its lifecycle callbacks from its entity, not from the engine. While disabled it gets no
// start, update, late update or fixed update, but still gets network setup and destruction.
class IGameEntityComponent
{
public:
	virtual bool IsComponentEnabled() const = 0;
	virtual void SetComponentEnabled(bool value) = 0;

	// The callbacks that the class overrides. The entity skips the others, which saves a cache miss for each.
	virtual unsigned GetUpdatePhases() const = 0;

	virtual void EntityOnSetup(NetworkSetup &net) = 0; // network setup: register remote functions here
	virtual void EntityAwake() = 0;
	virtual void EntityStart() = 0;
	virtual void EntityUpdate() = 0;
	virtual void EntityLateUpdate() = 0;
	virtual void EntityFixedUpdate() = 0;
	virtual void EntityOnDestroy() = 0;

protected:
	~IGameEntityComponent() = default;
};

}
