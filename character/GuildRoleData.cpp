/*
 * Registers a guild role's fields by name and sends them over the network. The two network methods
 * must handle the fields in the same order, because the reader matches values by position.
 */
#include "character/GuildRoleData.h"

#include "engine/core/Describe.h"
#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

void GuildRoleData::Describe(ClassInfo<GuildRoleData> &c)
{
	c.Field("roleName", &GuildRoleData::roleName);
	c.Field("canInvite", &GuildRoleData::canInvite);
	c.Field("canKick", &GuildRoleData::canKick);
	c.Field("shareExpPercentage", &GuildRoleData::shareExpPercentage);
}

void GuildRoleData::Serialize(NetWriter &writer) const
{
	writer.Value(roleName);
	writer.Value(canInvite);
	writer.Value(canKick);
	writer.Value(shareExpPercentage);
}

void GuildRoleData::Deserialize(NetReader &reader)
{
	// Read into a temporary, so a failed read cannot leave a role with half of its permissions
	// changed.
	GuildRoleData read;
	reader.Value(read.roleName);
	reader.Value(read.canInvite);
	reader.Value(read.canKick);
	reader.Value(read.shareExpPercentage);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
