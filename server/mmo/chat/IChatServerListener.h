#pragma once

namespace Talvaro
{
struct ChatMessage;
struct UpdateGuildMessage;
struct UpdatePartyMessage;
struct UpdateSocialMemberMessage;
}

namespace Talvaro::MMO
{

struct UpdateUserCharacterMessage;

// The map server's end of the chat link.
class IChatServerListener
{
public:
	// The link is open, also after a loss. The chat server then sends an Add for each character on other servers.
	virtual void OnChatServerConnected() = 0;
	virtual void OnChatMessageReceive(const ChatMessage &message) = 0;
	virtual void OnUpdateMapUser(const UpdateUserCharacterMessage &message) = 0;
	virtual void OnUpdatePartyMember(const UpdateSocialMemberMessage &message) = 0;
	virtual void OnUpdateParty(const UpdatePartyMessage &message) = 0;
	virtual void OnUpdateGuildMember(const UpdateSocialMemberMessage &message) = 0;
	virtual void OnUpdateGuild(const UpdateGuildMessage &message) = 0;

protected:
	~IChatServerListener() = default;
};

}
