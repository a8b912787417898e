/*
 * Serializes a guild role through one field list for both directions, and passes the same four
 * members to ClassInfo.
 */
#include "character/social/GuildRoleData.h"

#include "character/records/RecordSerialization.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<GuildRoleData> Record> void Fields(Stream &stream, Record &record)
{
	stream.Value(record.roleName);
	stream.Value(record.canInvite);
	stream.Value(record.canKick);
	stream.Value(record.shareExpPercentage);
}

}

void GuildRoleData::Describe(ClassInfo<GuildRoleData> &c)
{
	c.Fields<&GuildRoleData::roleName, &GuildRoleData::canInvite, &GuildRoleData::canKick,
			 &GuildRoleData::shareExpPercentage>();
}

void GuildRoleData::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void GuildRoleData::Deserialize(NetReader &reader)
{
	// If the stream fails partway, the role keeps all its old values instead of a mix of old and
	// new permissions.
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
