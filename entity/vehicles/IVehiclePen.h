#pragma once

#include <string>

namespace Talvaro
{

// A building that keeps vehicles and gets them back when their driver gets off.
class IVehiclePen
{
public:
	virtual const std::string &BuildingId() const = 0;

protected:
	~IVehiclePen() = default;
};

}
