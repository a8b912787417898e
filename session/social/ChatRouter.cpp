#include "session/social/ChatRouter.h"

#include "core/contracts/BaseGMCommands.h"
#include "core/game/GameInstance.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"

namespace Talvaro
{

void ChatRouter::EnterChat(ChatChannel channel, const std::string &message, const std::string &senderName,
						   const std::string &receiverName)
{
	GameNetworkTransportExtensions::SendEnterChat(manager, std::nullopt, MsgTypes::Chat, channel, message, senderName,
												  receiverName, 0);
}

ChatMessage ChatRouter::FillChatChannelId(ChatMessage message) const
{
	return message;
}

void ChatRouter::ReadChatMessage(const ChatMessage &message) {}

void ChatRouter::SendToGroup(const SocialGroupData *group, const NetWriter &line) {}

void ChatRouter::HandleChatAtServer(ConnectionId sender, NetReader &reader) {}

void ChatRouter::HandleChatAtClient(ConnectionId, NetReader &reader)
{
	const auto message = reader.Read<ChatMessage>();
	if (!reader.HasFailed())
		manager.onClientReceiveChat(message);
}

}
