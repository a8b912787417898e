/*
 * Sends an object id and a one-byte seat index, and on reading replaces both together, or neither
 * if the read failed.
 */
#include "character/PassengingVehicle.h"

#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

void PassengingVehicle::Serialize(NetWriter &writer) const
{
	writer.Packed(objectId);
	writer.Value(seatIndex);
}

void PassengingVehicle::Deserialize(NetReader &reader)
{
	const auto readObject = reader.ReadPacked<std::uint32_t>();
	const auto readSeat = reader.Read<std::uint8_t>();
	if (!reader.HasFailed())
		*this = {readObject, readSeat};
}

}
