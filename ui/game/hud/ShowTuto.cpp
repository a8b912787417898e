#include "ui/game/hud/ShowTuto.h"

#include "control/input/InputManager.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/language/TipsData.h"

namespace Talvaro
{

namespace
{

bool PlaysAsShooter()
{
	const IPlayerController *controller = IPlayerController::Current();
	return controller && controller->IsShooter();
}

}

void ShowTuto::Describe(ClassInfo<ShowTuto> &c)
{
	c.Base<Component>();
	c.Field("tipsData", &ShowTuto::tipsData);
	c.Field("shooterTipsData", &ShowTuto::shooterTipsData);
	c.Field("tipText", &ShowTuto::tipText);
	c.Method("showNextOrClose", &ShowTuto::showNextOrClose);
}

void ShowTuto::showNextOrClose()
{
	if (!tipsData || nextTip >= std::min(tipsData->tipKor.size(), tipsData->tipEng.size()))
	{
		Self().SetActive(false);
		return;
	}
	const std::string &language = LanguageManager::CurrentLanguageKey();
	if (language == "ENG" || language == "KOR")
		tipText.SetText((language == "KOR" ? tipsData->tipKor : tipsData->tipEng)[nextTip]);
	++nextTip;
}

void ShowTuto::OnStart()
{
	if (shooterTipsData && PlaysAsShooter())
		tipsData = shooterTipsData;
	showNextOrClose();
	if (GameInstance *game = GameInstance::Singleton())
		game->showTut = false;
}

// A shooter's cursor is locked, so it can't reach the button.
void ShowTuto::OnUpdate()
{
	if (PlaysAsShooter() && InputManager::GetButtonDown("NextTip"))
		showNextOrClose();
}
}
