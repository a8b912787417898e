#include "control/RegisterControl.h"

#include "control/camera/FollowCamera.h"
#include "control/pointclick/WalkController.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void RegisterControl()
{
	RegisterClasses<FollowCamera, WalkController>();
}

}
