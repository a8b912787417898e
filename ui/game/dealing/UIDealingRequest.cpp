#include "ui/game/dealing/UIDealingRequest.h"

#include "world/dealing/PlayerDealing.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIDealingRequest::SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted)
{
	if (isAccepted)
		localPlayer.Dealing().RequestAcceptDealingRequest();
	else
		localPlayer.Dealing().RequestDeclineDealingRequest();
}

}
