#pragma once

#include "session/social/ChatRouter.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A map server's chat. Local lines stay here. All others go to the chat server and are delivered when they come back,
// on every map server alike; without the chat link they are refused with a message.
class MapChatRouter final : public ChatRouter
{
public:
	explicit MapChatRouter(MapNetworkManager &owner);

	void ReadChatMessage(const ChatMessage &message, BasePlayerCharacterEntity *sender) override;
	// A line from the chat server. The sender's own map server has checked their name and rights.
	void OnChatMessageReceive(const ChatMessage &message);

protected:
	bool IsInGame(const std::string &characterName) const override; // on any map server

private:
	MapNetworkManager &map;
};

}
