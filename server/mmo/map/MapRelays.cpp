// What a map server does with the messages that the chat server relays from the other map servers.

#include "server/mmo/map/MapChatRouter.h"
#include "server/mmo/map/MapGuildService.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/MapPartyService.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/OnlineStatus.h"

namespace Talvaro::MMO
{

void MapNetworkManager::OnChatMessageReceive(const ChatMessage &message)
{
	static_cast<MapChatRouter &>(Chat()).OnChatMessageReceive(message);
}

void MapNetworkManager::OnUpdateMapUser(const UpdateUserCharacterMessage &message)
{
	using Update = UpdateUserCharacterMessage::UpdateType;
	const UserCharacterData &user = message.data;
	if (PlayerCharacters().TryGetPlayerCharacterById(user.id))
		return; // a late report from the server that the player came from
	if (message.type == Update::Add)
	{
		usersById.try_emplace(user.id, user);
		return;
	}
	const auto known = usersById.find(user.id);
	if (known == usersById.end())
		return;
	if (message.type == Update::Remove)
	{
		// Their server may have died between storing a change and relaying it.
		MapParties().RefreshIfLoaded(known->second.partyId);
		MapGuilds().RefreshIfLoaded(known->second.guildId);
		usersById.erase(known);
	}
	else if (message.type == Update::Online)
	{
		Online().NotifyOnlineCharacter(user.id);
		if (PartyData *party = Parties().TryGetParty(user.partyId))
			party->UpdateMember(user.ToSocialCharacterData());
		if (GuildData *guild = Guilds().TryGetGuild(user.guildId))
			guild->UpdateMember(user.ToSocialCharacterData());
		known->second = user;
	}
}

void MapNetworkManager::OnUpdatePartyMember(const UpdateSocialMemberMessage &message)
{
	MapParties().OnUpdateMember(message);
}

void MapNetworkManager::OnUpdateParty(const UpdatePartyMessage &message)
{
	MapParties().OnUpdateParty(message);
}

void MapNetworkManager::OnUpdateGuildMember(const UpdateSocialMemberMessage &message)
{
	MapGuilds().OnUpdateMember(message);
}

void MapNetworkManager::OnUpdateGuild(const UpdateGuildMessage &message)
{
	MapGuilds().OnUpdateGuild(message);
}

}
