#include "ui/game/dealing/RegisterDealing.h"

#include "ui/game/dealing/UIDealing.h"
#include "ui/game/dealing/UIDealingRequest.h"

namespace Talvaro
{

void RegisterDealingUi()
{
	RegisterClasses<UIDealing, UIDealingItemDropHandler, UIDealingRequest>();
}

}
