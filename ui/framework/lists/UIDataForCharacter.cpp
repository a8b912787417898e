#include "ui/framework/lists/UIDataForCharacter.h"

#include "core/contracts/IPlayerController.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

bool CharacterRef::IsOwningCharacter() const
{
	const ICharacterData *player = LocalPlayerCharacter();
	return player && entity == player;
}

BasePlayerCharacterEntity *LocalPlayerCharacter()
{
	const IPlayerController *controller = IPlayerController::Current();
	return controller ? dynamic_cast<BasePlayerCharacterEntity *>(controller->OwningCharacter()) : nullptr;
}

}
