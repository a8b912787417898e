#pragma once

namespace Talvaro
{

class NetworkSetup;

// A part of an entity that the entity itself drives: the engine's steps reach it only through there. It may be switched
// off, and then gets no start, frame, late or physics step, but still set-up and destruction.
class IGameEntityComponent
{
public:
	virtual bool IsComponentEnabled() const = 0;
	virtual void SetComponentEnabled(bool value) = 0;

	virtual void EntityOnSetup(NetworkSetup &net) = 0; // joins the network; may add remote functions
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
