#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "character/social/ChatMessage.h"
#include "character/social/SocialCharacterData.h"
#include "engine/net/transport/NetworkManager.h"

// Reliable sends that work in both directions, for messages that clients and servers share. With a connection the
// manager sends as the server to that client; without one, as a client to its server.
namespace Talvaro::GameNetworkTransportExtensions
{

using Recipient = std::optional<ConnectionId>;

template <class M> void Send(NetworkManager &manager, Recipient connection, std::uint16_t messageId, const M &message)
{
	if (connection)
		manager.SendToClient(*connection, messageId, message);
	else
		manager.SendToServer(messageId, message);
}

inline void SendEnterChat(NetworkManager &manager, Recipient connection, std::uint16_t messageId, ChatChannel channel,
						  std::string message, std::string senderName, std::string receiverName, std::int32_t channelId)
{
	Send(manager, connection, messageId,
		 ChatMessage{channel, std::move(message), std::move(senderName), std::move(receiverName), channelId});
}

// One for each kind of change of a group. `id` is the party's or the guild's.
void SendAddSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						 const std::string &characterId, const std::string &characterName, std::int32_t dataId,
						 std::int16_t level);
void SendUpdateSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							bool isOnline, const SocialCharacterData &data);
void SendRemoveSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							const std::string &characterId);
void SendClearSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id);
void SendSocialMembers(NetworkManager &manager, Recipient connection, std::uint16_t messageId,
					   std::vector<SocialCharacterData> members);

void SendCreateParty(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					 bool shareExp, bool shareItem, const std::string &characterId);
void SendChangePartyLeader(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						   const std::string &characterId);
void SendPartySetting(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  bool shareExp, bool shareItem);
void SendPartyTerminate(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id);

void SendCreateGuild(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					 const std::string &guildName, const std::string &characterId);
void SendChangeGuildLeader(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						   const std::string &characterId);
void SendSetGuildMessage(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						 const std::string &guildMessage);
void SendSetGuildRole(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  std::uint8_t guildRole, const std::string &roleName, bool canInvite, bool canKick,
					  std::uint8_t shareExpPercentage);
void SendSetGuildMemberRole(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							const std::string &characterId, std::uint8_t guildRole);
void SendGuildTerminate(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id);
void SendGuildLevelExpSkillPoint(NetworkManager &manager, Recipient connection, std::uint16_t messageId,
								 std::int32_t id, std::int16_t level, std::int32_t exp, std::int16_t skillPoint);
void SendSetGuildSkillLevel(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							std::int32_t dataId, std::int16_t level);
void SendSetGuildGold(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  std::int32_t gold);
}
