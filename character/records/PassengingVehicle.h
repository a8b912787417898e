#pragma once

#include <cstdint>

namespace Talvaro
{

class NetReader;
class NetWriter;

// The vehicle seat that a character occupies.
struct PassengingVehicle
{
	std::uint32_t objectId = 0; // the vehicle's network id; 0 for none
	std::uint8_t seatIndex = 0;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const PassengingVehicle &) const = default;
};

}
