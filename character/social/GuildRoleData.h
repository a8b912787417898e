#pragma once

#include <cstdint>
#include <string>

namespace Talvaro
{

template <class T> class ClassInfo;
class NetReader;
class NetWriter;

// The permissions of a guild role.
struct GuildRoleData
{
	std::string roleName;
	bool canInvite = false;
	bool canKick = false;
	std::uint8_t shareExpPercentage = 0; // share of a member's experience that goes to the guild

	static void Describe(ClassInfo<GuildRoleData> &c);
	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const GuildRoleData &) const = default;
};

}
