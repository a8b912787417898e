#include "control/RegisterControl.h"

#include "control/FollowCamera.h"
#include "control/PlayMenu.h"
#include "control/StartMenu.h"
#include "control/WalkController.h"
#include "control/WalkSession.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void RegisterControl()
{
	RegisterClasses<FollowCamera, PlayMenu, StartMenu, WalkController, WalkSession, WorldEntry>();
}

}
