#include "ui/game/hud/PlayMenu.h"

#include "control/pointclick/WalkController.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/text/Text.h"
#include "session/lan/WalkSession.h"

namespace Talvaro
{

void PlayMenu::Describe(ClassInfo<PlayMenu> &c)
{
	c.Base<Component>();
	c.Field("window", &PlayMenu::window);
	c.Field("hint", &PlayMenu::hint);
	c.Field("hintText", &PlayMenu::hintText);
	c.Method("Resume", &PlayMenu::Resume);
	c.Method("LeaveWorld", &PlayMenu::LeaveWorld);
	c.Method("Quit", &PlayMenu::Quit);
}

void PlayMenu::OnUpdate()
{
	if (window && App().Get<Input>().WasPressed(Key::Escape))
		window->SetActive(!window->IsActiveSelf());
	const WalkController *player = WalkController::FindLocal(App());
	const char *text = !player                                         ? ""
					   : player->GetEntity().PassengingVehicleEntity() ? "Get off"
					   : player->NearestVehicle()                      ? "Get on"
																	   : "";
	if (hintText && *text)
		hintText->SetText(text);
	if (hint)
		hint->SetActive(*text != '\0');
}

void PlayMenu::Resume()
{
	if (window)
		window->SetActive(false);
}

void PlayMenu::LeaveWorld()
{
	WalkSession::Of(App()).StopHost();
}
void PlayMenu::Quit()
{
	App().Quit();
}

}
