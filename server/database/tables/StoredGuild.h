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

// A guild as the database has it.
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
	std::vector<std::pair<std::uint8_t, GuildRoleData>> roles;         // by number
	std::vector<std::pair<SocialCharacterData, std::uint8_t>> members; // with their roles
	std::vector<std::pair<std::int32_t, std::int16_t>> skillLevels;    // by data id
};

// On the main loop, since roles and skills go by the game's settings and data. None for none.
Shared<GuildData> LoadGuild(const Shared<StoredGuild> &stored, const std::vector<GuildRoleData> &defaultGuildRoles);

}
