#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "character/social/ChatMessage.h"
#include "engine/net/transport/NetworkManager.h"

// Reliable sends that work in both directions, for messages that clients and servers share. With a connection the
// manager sends as the server to that client; without one, as a client to its server.
namespace Talvaro::GameNetworkTransportExtensions
{

template <class M>
void Send(NetworkManager &manager, std::optional<ConnectionId> connection, std::uint16_t messageId, const M &message)
{
	if (connection)
		manager.SendToClient(*connection, messageId, message);
	else
		manager.SendToServer(messageId, message);
}

inline void SendEnterChat(NetworkManager &manager, std::optional<ConnectionId> connection, std::uint16_t messageId,
						  ChatChannel channel, std::string message, std::string senderName, std::string receiverName,
						  std::int32_t channelId)
{
	Send(manager, connection, messageId,
		 ChatMessage{channel, std::move(message), std::move(senderName), std::move(receiverName), channelId});
}

}
