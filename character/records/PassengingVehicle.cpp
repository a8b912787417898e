/*
 * Writes and reads a vehicle seat through one Fields template, which keeps the order the same both
 * ways: the packed object id, then the seat index.
 */
#include "character/records/PassengingVehicle.h"

#include "character/records/RecordSerialization.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<PassengingVehicle> Record> void Fields(Stream &stream, Record &record)
{
	stream.Packed(record.objectId);
	stream.Value(record.seatIndex);
}

}

void PassengingVehicle::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void PassengingVehicle::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
