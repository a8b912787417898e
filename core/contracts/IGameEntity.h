#pragma once

namespace Talvaro
{

class BaseGameEntity;

// An entity, or a component that acts on behalf of one. Identifies attackers and buff appliers, for example.
class IGameEntity
{
public:
	virtual ~IGameEntity() = default;

	// The entity itself, or the component's entity.
	virtual BaseGameEntity *Entity() = 0;
};

}
