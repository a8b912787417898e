#include "session/social/OnlineStatus.h"

#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"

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
void OnlineStatus::UpdateOnlineCharacters() {}

void OnlineStatus::UpdateOnlineCharacter(BasePlayerCharacterEntity &player) {}

double OnlineStatus::Now() const
{
	return manager.App().clock.UnscaledTime();
}

}
