#include "session/social/OnlineStatus.h"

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
	const auto players = manager.PlayerCharacters().GetPlayerCharacters();
	std::vector<std::pair<ConnectionId, const PartyData *>> updatingPartyMembers;
	std::vector<std::pair<ConnectionId, const GuildData *>> updatingGuildMembers;
	for (BasePlayerCharacterEntity *player : players)
	{
		UpdateOnlineCharacter(*player);
		if (PartyData *party = player->PartyId() > 0 ? manager.Parties().TryGetParty(player->PartyId()) : nullptr)
		{
			party->UpdateMember(*player);
			updatingPartyMembers.emplace_back(player->GetConnectionId(), party);
		}
		if (GuildData *guild = player->GuildId() > 0 ? manager.Guilds().TryGetGuild(player->GuildId()) : nullptr)
		{
			guild->UpdateMember(*player);
			updatingGuildMembers.emplace_back(player->GetConnectionId(), guild);
		}
	}
	for (const auto &[connection, party] : updatingPartyMembers)
		manager.Parties().SendUpdatePartyMembersToClient(connection, *party);
	for (const auto &[connection, guild] : updatingGuildMembers)
		manager.Guilds().SendUpdateGuildMembersToClient(connection, *guild);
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
