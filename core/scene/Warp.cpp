#include "core/scene/Warp.h"

#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/ICharacterSession.h"
#include "core/contracts/IPlayerController.h"
#include "core/maps/WarpPortalDatabase.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Warp::Describe(ClassInfo<Warp> &c)
{
	c.Base<Component>();
	c.Methods<&Warp::warp>();
}

void Warp::warp()
{
	IPlayerController *controller = IPlayerController::Current();
	IPlayerCharacterEntity *character = controller ? controller->OwningCharacter() : nullptr;
	ICharacterSession *session = ICharacterSession::Current();
	if (character && session)
		session->WarpCharacter(WarpPortalType::Default, *character, character->RespawnMapName(),
							   character->RespawnPosition());
}

}
