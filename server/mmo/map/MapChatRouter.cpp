/*
 * Splits chat by channel in both directions. An outgoing line is handled by the base router,
 * dropped, or sent over the chat link. A returning line goes to the connections of the characters
 * here, or to the base router together with its sender, if a character of that name is here.
 */
#include "server/mmo/map/MapChatRouter.h"

#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/protocol/MMOMessageTypes.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

MapChatRouter::MapChatRouter(MapNetworkManager &owner) : ChatRouter(owner), map(owner) {}

void MapChatRouter::ReadChatMessage(const ChatMessage &message, BasePlayerCharacterEntity *sender)
{
	// System lines are tested before the link, so one without the rights is dropped silently
	// whether or not the link is up.
	if (message.channel == ChatChannel::Local)
		ChatRouter::ReadChatMessage(message, sender);
	else if (message.channel == ChatChannel::System && (!sender || sender->userLevel <= 0))
		return;
	else if (map.IsChatConnected())
		map.ChatLink().SendToServer(MMOMessageTypes::Chat, message);
	else if (sender)
		sender->SendGameMessage(GameMessage::ServiceNotAvailable);
}

void MapChatRouter::OnChatMessageReceive(const ChatMessage &message)
{
	if (message.channel == ChatChannel::Global || message.channel == ChatChannel::System)
	{
		// Not to every connection: one that has no character here may have read the line on another server.
		NetWriter line;
		// Serialized once, then sent to each recipient.
		line.Value(message);
		for (const BasePlayerCharacterEntity *player : map.PlayerCharacters().GetPlayerCharacters())
			map.SendToClient(player->GetConnectionId(), MsgTypes::Chat, line);
	}
	else if (message.channel != ChatChannel::Local)
		ChatRouter::ReadChatMessage(message, map.PlayerCharacters().TryGetPlayerCharacterByName(message.sender));
}

bool MapChatRouter::IsInGame(const std::string &characterName) const
{
	return std::ranges::any_of(map.usersById,
							   [&](const auto &user) { return user.second.characterName == characterName; });
}
}
