#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Talvaro::MMO
{

// Encodes integer lists and maps as strings for a single column, and strings as search patterns.

// "12;-5;"
std::string WriteSockets(const std::vector<std::int32_t> &sockets);
// Throws DatabaseError for a non-numeric entry.
std::vector<std::int32_t> ReadSockets(std::string_view text);

// "101:3;202:1;": monster data ids and kill counts. Reading skips entries that are not pairs.
std::string WriteKillMonsters(const std::map<std::int32_t, std::int32_t> &killMonsters);
std::map<std::int32_t, std::int32_t> ReadKillMonsters(std::string_view text);

// The pattern that matches exactly this text, for LIKE ... ESCAPE '!'.
std::string EscapeLike(std::string_view text);
}
