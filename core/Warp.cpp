/*
 * Sends the player's own character to its respawn map and position through the current session, as
 * an operation that content can name.
 */
#include "core/Warp.h"

#include "character/ICharacterSession.h"
#include "core/ICharacterEntity.h"
#include "core/IPlayerController.h"
#include "core/WarpPortalDatabase.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void Warp::Describe(ClassInfo<Warp> &c)
{
	c.Base<Component>();
	c.Operation("warp", &Warp::warp);
}

void Warp::warp()
{
	IPlayerController *controller = IPlayerController::Current();
	IPlayerCharacterEntity *character = controller ? controller->OwningCharacter() : nullptr;
	ICharacterSession *session = ICharacterSession::Current();
	// Without a controlled character or a session the call does nothing.
	if (character && session)
		session->WarpCharacter(WarpPortalType::Default, *character, character->RespawnMapName(),
							   character->RespawnPosition());
}

}
