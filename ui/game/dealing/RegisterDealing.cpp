#include "ui/game/dealing/RegisterDealing.h"

#include "ui/game/dealing/UIDealingRequest.h"

namespace Talvaro
{

void RegisterDealingUi()
{
	RegisterClasses<UIDealingRequest>();
}

}
