#include "ui/RegisterUi.h"

#include "engine/core/object/Describe.h"
#include "ui/framework/RegisterFramework.h"
#include "ui/game/home/StartMenu.h"
#include "ui/game/hud/PlayMenu.h"

namespace Talvaro
{

void RegisterUi()
{
	RegisterUiFramework();
	RegisterClasses<PlayMenu, StartMenu, WorldEntry>();
}

}
