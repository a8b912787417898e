#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Talvaro::MMO
{

// How lists of numbers stand in one column.

// "12;-5;"
std::string WriteSockets(const std::vector<std::int32_t> &sockets);
// Throws a DatabaseError for what is no number.
std::vector<std::int32_t> ReadSockets(std::string_view text);

// "101:3;202:1;": data ids of monsters and how many were killed. What is no pair is skipped in reading.
std::string WriteKillMonsters(const std::map<std::int32_t, std::int32_t> &killMonsters);
std::map<std::int32_t, std::int32_t> ReadKillMonsters(std::string_view text);

}
