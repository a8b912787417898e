#pragma once

#include <utility>

#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

// Base class of the components that handle one subject of a player's requests. The entity adds them on creation and
// registers their remote functions.
class PlayerComponent : public Component
{
protected:
	BasePlayerCharacterEntity &Player() const;
	// Another player's character on this peer, or null.
	BasePlayerCharacterEntity *FindPlayer(ObjectId objectId) const;

	// Calls one of this component's remote functions. Returns true, so that it can end a chain of local checks.
	template <class T, class... Params, class... Args> bool Call(void (T::*function)(Params...), Args &&...args)
	{
		GetOrAdd<NetworkIdentity>().Call(*this, function, std::forward<Args>(args)...);
		return true;
	}
	template <class T, class... Params, class... Args> bool CallIfAlive(void (T::*function)(Params...), Args &&...args)
	{
		return !Player().IsDead() && Call(function, std::forward<Args>(args)...);
	}

private:
	mutable BasePlayerCharacterEntity *player = nullptr; // on the same object
};

}
