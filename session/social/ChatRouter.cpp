/*
 * Takes a chat line from a client to its recipients. HandleChatAtServer checks the sender's name,
 * then the allowance, then fills in the group id and checks the target, and ReadChatMessage
 * delivers by channel. The line comes back to clients through HandleChatAtClient, so senders see
 * their own words only once the server has sent them.
 */
#include "session/social/ChatRouter.h"

#include "core/contracts/BaseGMCommands.h"
#include "core/game/GameInstance.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t maxLineSize = 1024; // bytes, with the receiver's name; the chat window allows 200 characters
// A burst is worth 5 * 2.0 = 10 seconds, the cost of five lines.
constexpr double secondsPerLine = 2.0, burstSeconds = 5 * secondsPerLine;

// Returns true if the line was run as a command, which keeps it from being shown. A command that
// the sender may not use returns false and goes out as ordinary local chat.
bool TryRunGMCommand(BasePlayerCharacterEntity &sender, const ChatMessage &message)
{
	BaseGMCommands *commands = GameInstance::Singleton()->GMCommands();
	std::string command;
	if (!commands || !commands->IsGMCommand(message.message, command) || !commands->CanUseGMCommand(&sender, command))
		return false;
	commands->HandleGMCommand(sender, message.message);
	return true;
}

}

void ChatRouter::EnterChat(ChatChannel channel, const std::string &message, const std::string &senderName,
						   const std::string &receiverName)
{
	// The channel id goes out as 0, because the server sets it for party and guild lines.
	GameNetworkTransportExtensions::SendEnterChat(manager, std::nullopt, MsgTypes::Chat, channel, message, senderName,
												  receiverName, 0);
}

ChatMessage ChatRouter::FillChatChannelId(ChatMessage message, const BasePlayerCharacterEntity &sender)
{
	// Overwrites the id that the client sent, so a line can only reach the sender's own group.
	// Other channels keep theirs.
	if (message.channel == ChatChannel::Party)
		message.channelId = sender.PartyId();
	else if (message.channel == ChatChannel::Guild)
		message.channelId = sender.GuildId();
	return message;
}

void ChatRouter::ReadChatMessage(const ChatMessage &message, BasePlayerCharacterEntity *sender)
{
	NetWriter line; // serialized once for all recipients
	line.Value(message);
	const auto sendTo = [&](const BasePlayerCharacterEntity &player)
	{ manager.SendToClient(player.GetConnectionId(), MsgTypes::Chat, line); };

	switch (message.channel)
	{
	case ChatChannel::Local:
		// Commands are recognized on this channel only. Without a sender there is no position to
		// search around, so the line is dropped.
		if (!sender || TryRunGMCommand(*sender, message))
			break;
		for (const BasePlayerCharacterEntity *neighbour :
			 sender->FindCharacters<BasePlayerCharacterEntity>(GameInstance::Singleton()->localChatDistance))
			if (neighbour != sender)
				sendTo(*neighbour);
		// The sender is skipped in the loop and served here, so they get the line exactly once.
		sendTo(*sender);
		break;
	case ChatChannel::Global:
		if (!message.sender.empty())
			manager.SendToAllClients(MsgTypes::Chat, line);
		break;
	case ChatChannel::Whisper:
		if (sender)
			sendTo(*sender);
		// The sender has already had their copy, so a whisper to oneself arrives once. The
		// receiver may still be missing here, and then only the sender sees the line.
		if (const BasePlayerCharacterEntity *receiver =
				manager.PlayerCharacters().TryGetPlayerCharacterByName(message.receiver);
			receiver && receiver != sender && !message.receiver.empty())
			sendTo(*receiver);
		break;
	case ChatChannel::Party:
		SendToGroup(manager.Parties().TryGetParty(message.channelId), line);
		break;
	case ChatChannel::Guild:
		SendToGroup(manager.Guilds().TryGetGuild(message.channelId), line);
		break;
	case ChatChannel::System:
		if (sender && sender->userLevel > 0)
			manager.SendToAllClients(MsgTypes::Chat, line);
		break;
	}
}

void ChatRouter::SendToGroup(const SocialGroupData *group, const NetWriter &line)
{
	if (!group)
		return;
	// Members without a character in this server's registry are skipped.
	for (const SocialCharacterData &member : group->GetMembers())
		if (const BasePlayerCharacterEntity *player = manager.PlayerCharacters().TryGetPlayerCharacterById(member.id))
			manager.SendToClient(player->GetConnectionId(), MsgTypes::Chat, line);
}

void ChatRouter::HandleChatAtServer(ConnectionId sender, NetReader &reader)
{
	auto message = reader.Read<ChatMessage>();
	BasePlayerCharacterEntity *player = manager.PlayerCharacters().TryGetPlayerCharacter(sender);
	// The name in the line must be that of the connection's own character, or a client could speak
	// as someone else.
	if (reader.HasFailed() || !player || player->CharacterName() != message.sender)
		return;
	// Comes before the group and whisper checks, so lines refused by those use up allowance too.
	if (!TakeAllowance(*player, message))
		return player->SendGameMessage(GameMessage::TooMuchChat);
	message = FillChatChannelId(std::move(message), *player);
	const bool isParty = message.channel == ChatChannel::Party;
	// An id of 0 or less means that the sender has no such group.
	if ((isParty || message.channel == ChatChannel::Guild) && message.channelId <= 0)
		return player->SendGameMessage(isParty ? GameMessage::NotJoinedParty : GameMessage::NotJoinedGuild);
	if (message.channel == ChatChannel::Whisper && !IsInGame(message.receiver))
		return player->SendGameMessage(GameMessage::NotFoundCharacter);
	ReadChatMessage(message, player);
}

bool ChatRouter::IsInGame(const std::string &characterName) const
{
	return manager.PlayerCharacters().TryGetPlayerCharacterByName(characterName) != nullptr;
}

bool ChatRouter::TakeAllowance(const BasePlayerCharacterEntity &sender, const ChatMessage &message)
{
	// Applies to the host's own player too, and costs no allowance. A 1000-byte message with a
	// 24-byte receiver name just passes; one byte more is refused.
	if (message.message.size() + message.receiver.size() > maxLineSize)
		return false;
	// The local connection is tested first, so the host's own lines never draw on the limiter.
	return sender.GetConnectionId() == manager.LocalConnection() ||
		   allowances.Take(sender.AllowanceId(), secondsPerLine, burstSeconds, manager.App().clock.UnscaledTime());
}

void ChatRouter::HandleChatAtClient(ConnectionId, NetReader &reader)
{
	const auto message = reader.Read<ChatMessage>();
	if (!reader.HasFailed())
		manager.onClientReceiveChat(message);
}

}
