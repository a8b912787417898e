/*
 * Answers questions about the local player's character by asking BasePlayerCharacterController for
 * it at each call, so no pointer is kept here.
 */
#include "ui/framework/lists/UIDataForCharacter.h"

#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

bool CharacterRef::IsOwningCharacter() const
{
	const ICharacterData *player = LocalPlayerCharacter();
	// Without the check for a player, a null entity would equal a missing player and count as
	// owned.
	return player && entity == player;
}

BasePlayerCharacterEntity *LocalPlayerCharacter()
{
	return BasePlayerCharacterController::GetOwningCharacter();
}

ItemRequests &LocalItemRequests()
{
	return BasePlayerCharacterController::Singleton()->GetItemRequests();
}

bool HasLocalPlayerLeft(const BaseGameEntity *entity)
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// With a conversationDistance of 3, the window stays open up to and including a distance of 6.
	return !player || !entity ||
		   Distance(player->Position(), entity->Position()) > 2.0f * GameInstance::Singleton()->conversationDistance;
}
}
