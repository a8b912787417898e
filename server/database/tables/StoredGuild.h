#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "character/records/Shared.h"
#include "character/social/GuildRoleData.h"
#include "character/social/SocialCharacterData.h"

namespace Talvaro
{
class GuildData;
}

namespace Talvaro::MMO
{

// A guild's raw rows, safe to build on a worker thread.
struct StoredGuild
{
	std::int32_t id = 0;
	std::string guildName;
	std::string leaderId;
	std::int16_t level = 1;
	std::int32_t exp = 0;
	std::int16_t skillPoint = 0;
	std::string guildMessage;
	std::int32_t gold = 0;
	std::vector<std::pair<std::uint8_t, GuildRoleData>> roles;         // indexed by role
	std::vector<std::pair<SocialCharacterData, std::uint8_t>> members; // with their roles
	std::vector<std::pair<std::int32_t, std::int16_t>> skillLevels;    // by data id
};

// Builds the GuildData, or returns null for null. Main thread only: roles and skills depend on the game data.
Shared<GuildData> LoadGuild(const Shared<StoredGuild> &stored, const std::vector<GuildRoleData> &defaultGuildRoles);

}
