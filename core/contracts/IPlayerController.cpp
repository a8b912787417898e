#include "core/contracts/IPlayerController.h"

#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

struct CurrentController
{
	Ref<IPlayerController> controller;
};

}

IPlayerController *IPlayerController::Current()
{
	return Application::Current().Get<CurrentController>().controller;
}

void IPlayerController::SetCurrent(IPlayerController *controller)
{
	Application::Current().Get<CurrentController>().controller = controller;
}

}
