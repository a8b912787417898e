#include "ui/RegisterUi.h"

#include "engine/core/object/Describe.h"
#include "ui/game/home/StartMenu.h"
#include "ui/game/hud/PlayMenu.h"

namespace Talvaro
{

void RegisterUi()
{
	RegisterClasses<PlayMenu, StartMenu, WorldEntry>();
}

}
