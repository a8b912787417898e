#pragma once

#include "core/actors/MovementState.h"
#include "core/contracts/IEntityMovement.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class SceneObject;

// The operations of BaseGameEntity that game rules call. BaseGameEntity and ICharacterEntity both inherit this
// virtually, so a class that derives from the two has each operation once, already implemented. When rules need
// another operation of BaseGameEntity, declare it here: in ICharacterEntity it would be ambiguous.
class INetworkEntity : public virtual IEntityMovement
{
public:
	virtual ObjectId GetObjectId() const = 0;
	virtual bool IsServer() const = 0;

	// The scene object that movement acts on: the vehicle while riding, otherwise the entity's own.
	virtual SceneObject &MovementTransform() const = 0;
	virtual MovementState GetMovementState() const = 0;
	virtual ExtraMovementState GetExtraMovementState() const = 0;
};

}
