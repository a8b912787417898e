#pragma once

#include "character/social/SocialCharacterData.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/OnlineStatus.h"

// The session's services that tell the central and chat servers who is on this map server.
namespace Talvaro::MMO
{

class MapNetworkManager;

// Reports each player who enters or leaves.
class MapPlayerRegistry final : public PlayerRegistry
{
public:
	explicit MapPlayerRegistry(MapNetworkManager &owner);

	void RegisterPlayerCharacter(BasePlayerCharacterEntity &player) override;
	void UnregisterPlayerCharacter(ConnectionId connection) override;

private:
	MapNetworkManager &server;
};

// Reports each player's level, life and groups once a second.
class MapOnlineStatus final : public OnlineStatus
{
public:
	explicit MapOnlineStatus(MapNetworkManager &owner);

protected:
	void UpdateOnlineCharacter(BasePlayerCharacterEntity &player) override;

private:
	MapNetworkManager &server;
};

UserCharacterData MakeMapUser(BasePlayerCharacterEntity &player);

}
