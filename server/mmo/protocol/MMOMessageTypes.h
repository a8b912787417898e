/*
 * Numbers the cluster's messages: pairs of request and response up to 21, then messages without a
 * response id. The numbers go over the wire, so both ends must agree on them, and changing one
 * breaks the exchange with servers built before.
 */
#pragma once

#include <cstdint>

// The ids of the cluster's messages. docs/cluster.md lists their payloads.
namespace Talvaro::MMO::MMOMessageTypes
{

// Acknowledged: a response has its request's id plus one.
inline constexpr std::uint16_t RequestAppServerRegister = 0;
inline constexpr std::uint16_t ResponseAppServerRegister = 1;
inline constexpr std::uint16_t RequestAppServerAddress = 2;
inline constexpr std::uint16_t ResponseAppServerAddress = 3;
// For example, a login goes out as 4 and is answered as 5. A new pair therefore needs two
// neighbouring free ids, with the request first.
inline constexpr std::uint16_t RequestUserLogin = 4;
inline constexpr std::uint16_t ResponseUserLogin = 5;
inline constexpr std::uint16_t RequestUserRegister = 6;
inline constexpr std::uint16_t ResponseUserRegister = 7;
inline constexpr std::uint16_t RequestUserLogout = 8;
inline constexpr std::uint16_t ResponseUserLogout = 9;
inline constexpr std::uint16_t RequestCharacters = 10;
inline constexpr std::uint16_t ResponseCharacters = 11;
inline constexpr std::uint16_t RequestCreateCharacter = 12;
inline constexpr std::uint16_t ResponseCreateCharacter = 13;
inline constexpr std::uint16_t RequestDeleteCharacter = 14;
inline constexpr std::uint16_t ResponseDeleteCharacter = 15;
inline constexpr std::uint16_t RequestSelectCharacter = 16;
inline constexpr std::uint16_t ResponseSelectCharacter = 17;
inline constexpr std::uint16_t RequestSpawnMap = 18;
inline constexpr std::uint16_t ResponseSpawnMap = 19;
inline constexpr std::uint16_t RequestValidateAccessToken = 20;
inline constexpr std::uint16_t ResponseValidateAccessToken = 21;

// Plain.
inline constexpr std::uint16_t UpdateMapUser = 22;
inline constexpr std::uint16_t Chat = 23;
// Named like requests, but outside the pairs: 25 is not the response to 24.
inline constexpr std::uint16_t RequestSocialLogin = 24;   // reserved
inline constexpr std::uint16_t RequestPlatformLogin = 25; // reserved
inline constexpr std::uint16_t UpdatePartyMember = 26;
inline constexpr std::uint16_t UpdateParty = 27;
// The ids skip 28, so don't derive one by counting lines.
inline constexpr std::uint16_t UpdateGuildMember = 29;
inline constexpr std::uint16_t UpdateGuild = 30;

}
