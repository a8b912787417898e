#include "ui/framework/lists/UIDataForCharacter.h"

#include "control/base/BasePlayerCharacterController.h"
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
	return BasePlayerCharacterController::GetOwningCharacter();
}

}
