#include "ui/game/hud/ShowTuto.h"

#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/language/TipsData.h"

namespace Talvaro
{

void ShowTuto::Describe(ClassInfo<ShowTuto> &c)
{
	c.Base<Component>();
	c.Field("tipsData", &ShowTuto::tipsData);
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
	showNextOrClose();
	if (GameInstance *game = GameInstance::Singleton())
		game->showTut = false;
}

}
