#pragma once

namespace Talvaro
{

// Marker interface: projectiles and attack raycasts ignore objects with such a component.
class IUnHittable
{
protected:
	virtual ~IUnHittable() = default;
};

}
