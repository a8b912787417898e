#include "ui/game/home/SessionSwitch.h"

#include "core/contracts/UiServices.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

void SessionSwitch::Describe(ClassInfo<SessionSwitch> &c)
{
	c.Base<Component>();
	c.Fields<&SessionSwitch::sessionPrefab, &SessionSwitch::homeScene, &SessionSwitch::homeMobileScene>();
	c.Methods<&SessionSwitch::SwitchSession>();
}

void SessionSwitch::SwitchSession()
{
	GameInstance *game = GameInstance::Singleton();
	if (!game || !sessionPrefab || std::exchange(hasSwitched, true))
		return;
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
	{
		// A client may still be connecting. Stopping it must not reload the old home scene.
		session->offlineScene.clear();
		session->StopHost();
		session->Self().Root().Destroy();
	}
	Instantiate(*sessionPrefab);
	game->homeScene = homeScene;
	game->homeMobileScene = homeMobileScene;
	if (const auto &loadScene = App().Get<UiServices>().loadScene)
		loadScene(game->HomeSceneName());
	else
		App().scenes.Load(game->HomeSceneName());
}

}
