#pragma once

#include <cstdint>

// The ids of the game session's messages. docs/session.md lists their payloads.
namespace Talvaro::MsgTypes
{

inline constexpr std::uint16_t GameMessage = 99;
inline constexpr std::uint16_t Warp = 100;
inline constexpr std::uint16_t Chat = 101;
inline constexpr std::uint16_t CashShopInfo = 102;
inline constexpr std::uint16_t CashShopBuy = 103;
inline constexpr std::uint16_t UpdatePartyMember = 106;
inline constexpr std::uint16_t UpdateParty = 107;
inline constexpr std::uint16_t UpdateGuildMember = 108;
inline constexpr std::uint16_t UpdateGuild = 109;
inline constexpr std::uint16_t UpdateMapInfo = 110;
inline constexpr std::uint16_t UpdateFoundCharacters = 111;
inline constexpr std::uint16_t UpdateFriends = 112;
inline constexpr std::uint16_t NotifyOnlineCharacter = 113;
inline constexpr std::uint16_t NotifyRewardExp = 114;
inline constexpr std::uint16_t NotifyRewardGold = 115;
inline constexpr std::uint16_t NotifyRewardItem = 116;
// LAN play only.
inline constexpr std::uint16_t SaveCharacter = 117;
inline constexpr std::uint16_t GuestChallenge = 118;
inline constexpr std::uint16_t GuestProof = 119;
inline constexpr std::uint16_t SavePending = 121;
inline constexpr std::uint16_t CharacterSaved = 122;
inline constexpr std::uint16_t Leave = 123;
// Online play only.
inline constexpr std::uint16_t Introduction = 120;
}
