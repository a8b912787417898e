#include "ui/game/hud/QuickButtonManager.h"

#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/language/TextKeys.h"
#include "core/util/GenericUtils.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/ui/layout/Ui.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

int UnlockedQuickPages()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	Attribute *attribute = GameInstance::Attributes().Find(GenericUtils::GenerateHashId("qqq"));
	const int pages = player && attribute ? CharacterDataCacheManager::GetCaches(*player).Attributes.Get(attribute) : 0;
	LogDevelopment("[QuickButtonManager] {} pages are unlocked", pages);
	return pages;
}

}

void QuickButtonManager::Describe(ClassInfo<QuickButtonManager> &c)
{
	c.Base<Component>();
	c.Fields<&QuickButtonManager::btn1, &QuickButtonManager::btn2, &QuickButtonManager::btn3,
			 &QuickButtonManager::btnGroup1, &QuickButtonManager::btnGroup2, &QuickButtonManager::btnGroup3>();
	c.Methods<&QuickButtonManager::OnButtonClick1, &QuickButtonManager::OnButtonClick2,
			  &QuickButtonManager::OnButtonClick3>();
}

void QuickButtonManager::OnButtonClick1()
{
	if (UnlockedQuickPages() >= 2)
		ShowPage(2);
	else if (BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton())
		hud->ShowNotice(Localize("UI_HUD_PAGE_LOCKED"));
}

// Any amount leads on: the attribute can fall while this page is open.
void QuickButtonManager::OnButtonClick2()
{
	ShowPage(UnlockedQuickPages() >= 3 ? 3 : 1);
}

void QuickButtonManager::ShowPage(int page)
{
	SetActive(btn1, page == 1);
	SetActive(btnGroup1, page == 1);
	SetActive(btn2, page == 2);
	SetActive(btnGroup2, page == 2);
	SetActive(btn3, page == 3);
	SetActive(btnGroup3, page == 3);
	App().Get<Ui>().AcceptNextPress();
}

}
