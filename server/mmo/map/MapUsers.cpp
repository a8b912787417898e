#include "server/mmo/map/MapUsers.h"

#include "character/social/SocialGroupData.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

MapPlayerRegistry::MapPlayerRegistry(MapNetworkManager &owner) : PlayerRegistry(owner), server(owner) {}

void MapPlayerRegistry::RegisterPlayerCharacter(BasePlayerCharacterEntity &player)
{
	PlayerRegistry::RegisterPlayerCharacter(player);
	SetAllowance(player.Id(), player.userId);
	// Also if the character is known already: that record is from the server that it has just left.
	if (TryGetPlayerCharacter(player.GetConnectionId()) == &player)
		server.UpdateMapUser(UpdateUserCharacterMessage::UpdateType::Add,
							 server.usersById[player.Id()] = MakeMapUser(player));
}

void MapPlayerRegistry::UnregisterPlayerCharacter(ConnectionId connection)
{
	if (BasePlayerCharacterEntity *player = TryGetPlayerCharacter(connection))
	{
		server.usersById.erase(player->Id());
		server.UpdateMapUser(UpdateUserCharacterMessage::UpdateType::Remove, MakeMapUser(*player));
	}
	PlayerRegistry::UnregisterPlayerCharacter(connection);
}

MapOnlineStatus::MapOnlineStatus(MapNetworkManager &owner) : OnlineStatus(owner), server(owner) {}

void MapOnlineStatus::UpdateOnlineCharacter(BasePlayerCharacterEntity &player)
{
	OnlineStatus::UpdateOnlineCharacter(player);
	if (server.IsChatConnected())
		server.UpdateMapUser(UpdateUserCharacterMessage::UpdateType::Online,
							 server.usersById[player.Id()] = MakeMapUser(player));
}

UserCharacterData MakeMapUser(BasePlayerCharacterEntity &player)
{
	const SocialCharacterData summary = SocialGroupData::CreateMemberData(player);
	UserCharacterData user;
	user.id = summary.id;
	user.userId = player.userId;
	user.characterName = summary.characterName;
	user.dataId = summary.dataId;
	user.level = summary.level;
	user.partyId = player.PartyId();
	user.guildId = player.GuildId();
	user.currentHp = summary.currentHp;
	user.maxHp = summary.maxHp;
	user.currentMp = summary.currentMp;
	user.maxMp = summary.maxMp;
	return user;
}

}
