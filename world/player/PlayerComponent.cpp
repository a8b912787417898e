/*
 * Resolves a component's own player once, on first use, and reaches other players through that
 * player's network manager.
 */
#include "world/player/PlayerComponent.h"

#include "engine/net/replication/NetworkGameManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

BasePlayerCharacterEntity &PlayerComponent::Player() const
{
	if (!player)
		player = Get<BasePlayerCharacterEntity>();
	return *player;
}

BasePlayerCharacterEntity *PlayerComponent::FindPlayer(ObjectId objectId) const
{
	const NetworkGameManager *manager = Player().Manager();
	// Without a manager nobody can be found.
	return manager ? manager->Find<BasePlayerCharacterEntity>(objectId) : nullptr;
}

}
