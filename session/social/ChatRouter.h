#pragma once

#include <string>

#include "character/social/ChatMessage.h"
#include "core/util/RateLimiter.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;
class SocialGroupData;

// Chat. Clients send each line to the server, which picks the recipients by channel or runs the line as a GM command.
// Received lines raise the manager's onClientReceiveChat. A whisper to nobody, a line to a group that the sender isn't
// in, or one beyond their allowance is refused with a message; others that cannot be delivered are dropped silently.
class ChatRouter
{
public:
	explicit ChatRouter(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~ChatRouter() = default;

	// Client. `senderName` must be the name of the player's own character; `receiverName` is for whispers.
	virtual void EnterChat(ChatChannel channel, const std::string &message, const std::string &senderName,
						   const std::string &receiverName);

	// Server: sets the sender's party or guild id on a line of those channels.
	static ChatMessage FillChatChannelId(ChatMessage message, const BasePlayerCharacterEntity &sender);
	// Server: delivers a line whose sender has been verified. The sender is null if they are on another server.
	virtual void ReadChatMessage(const ChatMessage &message, BasePlayerCharacterEntity *sender);

	virtual void HandleChatAtServer(ConnectionId sender, NetReader &reader);
	virtual void HandleChatAtClient(ConnectionId sender, NetReader &reader);

protected:
	// Server.
	virtual bool IsInGame(const std::string &characterName) const;

	BaseGameNetworkManager &manager;

private:
	bool TakeAllowance(const BasePlayerCharacterEntity &sender, const ChatMessage &message);
	void SendToGroup(const SocialGroupData *group, const NetWriter &line);

	RateLimiter allowances; // server; they outlast a reconnect
};

}
