/*
 * Keeps a timestamp per character id and derives the online state from its age. On the server,
 * Update() regularly stamps the players, refreshes their entries in party and guild and sends them
 * the member lists; a client gets its stamps from the answers to its requests and from those
 * lists. Each side stamps with its own clock, and a character goes offline simply because its
 * stamp is no longer renewed.
 */
#include "session/social/OnlineStatus.h"

#include <map>
#include <vector>

#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

bool OnlineStatus::IsCharacterOnline(std::string_view characterId) const
{
	// An unknown id is offline, and so is one that was only asked about, as its stamp is still
	// minus infinity. A stamp from 10.0 counts up to and including 12.0.
	const auto times = lastCharacterOnlineTimes.find(characterId);
	return times != lastCharacterOnlineTimes.end() && Now() - times->second.lastNotifyTime <= OnlineWindow;
}

void OnlineStatus::NotifyOnlineCharacter(const std::string &characterId)
{
	lastCharacterOnlineTimes[characterId].lastNotifyTime = Now();
}

void OnlineStatus::RequestOnlineCharacter(const std::string &characterId)
{
	if (manager.IsServer() || !manager.IsClientConnected())
		return;
	// The first request passes, since the age of minus infinity is infinite. After one at 5.0, a
	// call at 6.4 is dropped (1.4 < 1.5) and one at 6.5 is sent.
	double &lastRequestTime = lastCharacterOnlineTimes[characterId].lastRequestTime;
	if (Now() - lastRequestTime < RequestInterval)
		return;
	lastRequestTime = Now();
	manager.SendToServer(MsgTypes::NotifyOnlineCharacter, characterId);
}

void OnlineStatus::Update()
{
	if (Now() - lastUpdateOnlineCharacterTime <= UPDATE_ONLINE_CHARACTER_DURATION)
		return;
	if (manager.IsServer())
		UpdateOnlineCharacters();
	// Counts from now and not from the time that was due, so a long stall leads to one refresh
	// instead of a burst.
	lastUpdateOnlineCharacterTime = Now();
}

void OnlineStatus::HandleRequestOnlineCharacter(ConnectionId sender, NetReader &message)
{
	const auto characterId = message.Read<std::string>();
	if (!message.HasFailed() && IsCharacterOnline(characterId))
		manager.SendToClient(sender, MsgTypes::NotifyOnlineCharacter, characterId);
}

void OnlineStatus::HandleNotifyOnlineCharacterAtClient(ConnectionId, NetReader &message)
{
	const auto characterId = message.Read<std::string>();
	if (!message.HasFailed())
		NotifyOnlineCharacter(characterId);
}

// All players are stamped before any member list is sent, so that the lists already show them as online.
void OnlineStatus::UpdateOnlineCharacters()
{
	// The recipients by group id, so that each member list is serialized once.
	std::map<std::int32_t, std::vector<ConnectionId>> updatingPartyMembers, updatingGuildMembers;
	for (BasePlayerCharacterEntity *player : manager.PlayerCharacters().GetPlayerCharacters())
	{
		UpdateOnlineCharacter(*player);
		PartyData *party = manager.Parties().TryGetParty(player->PartyId());
		GuildData *guild = manager.Guilds().TryGetGuild(player->GuildId());
		if (!party && !guild)
			continue;
		const SocialCharacterData summary = SocialGroupData::CreateMemberData(*player);
		if (party)
		{
			// Stored in this loop but sent after it, so that a list also carries the fresh data of
			// members who come later.
			party->UpdateMember(summary);
			updatingPartyMembers[party->id].push_back(player->GetConnectionId());
		}
		if (guild)
		{
			guild->UpdateMember(summary);
			updatingGuildMembers[guild->id].push_back(player->GetConnectionId());
		}
	}
	// The ids come from groups found in the loop above, which is why the lookups are dereferenced
	// without a check.
	for (const auto &[id, recipients] : updatingPartyMembers)
		manager.Parties().SendUpdateMembersToClients(*manager.Parties().TryGetParty(id), recipients);
	for (const auto &[id, recipients] : updatingGuildMembers)
		manager.Guilds().SendUpdateMembersToClients(*manager.Guilds().TryGetGuild(id), recipients);
}

void OnlineStatus::UpdateOnlineCharacter(BasePlayerCharacterEntity &player)
{
	NotifyOnlineCharacter(player.Id());
}

double OnlineStatus::Now() const
{
	return manager.App().clock.UnscaledTime();
}

}
