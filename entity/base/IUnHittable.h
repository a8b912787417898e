#pragma once

namespace Talvaro
{

// Marks what shots pass through.
class IUnHittable
{
protected:
	virtual ~IUnHittable() = default;
};

}
