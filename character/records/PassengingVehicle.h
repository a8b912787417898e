#pragma once

#include <cstdint>

namespace Talvaro
{

class NetReader;
class NetWriter;

// The seat that a character has taken.
struct PassengingVehicle
{
	std::uint32_t objectId = 0; // of the vehicle; 0 for none
	std::uint8_t seatIndex = 0;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const PassengingVehicle &) const = default;
};

}
