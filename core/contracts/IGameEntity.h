#pragma once

namespace Talvaro
{

class BaseGameEntity;

// Something in the world that can act on others: an entity, or a part that stands for one.
class IGameEntity
{
public:
	virtual ~IGameEntity() = default;

	// The entity behind it.
	virtual BaseGameEntity *Entity() = 0;
};

}
