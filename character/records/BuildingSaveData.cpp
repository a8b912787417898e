/*
 * Writes and reads a building through one shared field list, which keeps both directions in the
 * same order. The extension hooks run last, so their data follows the built-in fields.
 */
#include "character/records/BuildingSaveData.h"

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// `angles`: the rotation is serialized as Euler angles.
template <class Stream, class Building> void Fields(Stream &stream, Building &building, Vector3 &angles)
{
	// Changing this order changes the network format for both sides. creatorUserId is not in the
	// list, so it is not sent and keeps its old value on reading.
	stream.Value(building.id);
	stream.Value(building.parentId);
	stream.Value(building.dataId);
	stream.Value(building.currentHp);
	stream.Value(building.isLocked);
	stream.Value(building.lockPassword);
	stream.Value(building.position);
	stream.Value(angles);
	stream.Value(building.creatorId);
	stream.Value(building.creatorName);
	stream.Value(building.extraData);
	stream.Value(building.processingTime);
	stream.Value(building.farmData);
}

}

void BuildingSaveData::Serialize(NetWriter &writer) const
{
	Vector3 angles = ToEuler(rotation);
	Fields(writer, *this, angles);
	BuildingSaveDataHooks::SerializeBuildingSaveData(*this, writer);
}

void BuildingSaveData::Deserialize(NetReader &reader)
{
	Vector3 angles{0.0f};
	Fields(reader, *this, angles);
	rotation = FromEuler(angles);
	BuildingSaveDataHooks::DeserializeBuildingSaveData(*this, reader);
}

}
