#include "ui/game/hud/ShowTuto.h"

#include <algorithm>

#include "control/input/InputManager.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/language/TipsData.h"
#include "engine/core/scene/Application.h"
#include "engine/platform/Preferences.h"
#include "engine/ui/layout/Ui.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

bool PlaysAsShooter()
{
	const IPlayerController *controller = IPlayerController::Current();
	return controller && controller->IsShooter();
}

// Of the preference that holds the index of the tip on show.
std::string PlaceKey()
{
	// The HUD is created before the controller knows its character.
	const BasePlayerCharacterEntity *player = BaseGameNetworkManager::OwningCharacter();
	return "TIP_" + (player ? player->Id() : std::string());
}

}

void ShowTuto::Describe(ClassInfo<ShowTuto> &c)
{
	c.Base<Component>();
	c.Fields<&ShowTuto::tipsData, &ShowTuto::shooterTipsData, &ShowTuto::tipText>();
	c.Methods<&ShowTuto::showNextOrClose>();
}

bool ShowTuto::HasBegun(Application &app)
{
	return app.Get<Preferences>().Has(PlaceKey());
}

void ShowTuto::showNextOrClose()
{
	App().Get<Preferences>().SetInt(PlaceKey(), static_cast<int>(nextTip));
	if (!tipsData || nextTip >= std::min(tipsData->tipKor.size(), tipsData->tipEng.size()))
	{
		Self().SetActive(false);
		return;
	}
	++nextTip;
	Apply();
	App().Get<Ui>().MarkReplaced(Self());
}

void ShowTuto::Apply()
{
	if (!tipsData)
		return;
	const bool isKorean = LanguageManager::CurrentLanguageKey() == "KOR";
	tipText.SetText((isKorean ? tipsData->tipKor : tipsData->tipEng)[nextTip - 1]);
}

void ShowTuto::OnStart()
{
	if (shooterTipsData && PlaysAsShooter())
		tipsData = shooterTipsData;
	nextTip = static_cast<std::size_t>(std::max(App().Get<Preferences>().GetInt(PlaceKey()), 0));
	showNextOrClose();
	if (GameInstance *game = GameInstance::Singleton())
		game->showTut = false;
}

// A shooter's cursor is locked, so it can't reach the button.
void ShowTuto::OnUpdate()
{
	LanguageFollower::OnUpdate();
	if (PlaysAsShooter() && InputManager::GetButtonDown("NextTip"))
		showNextOrClose();
}
}
