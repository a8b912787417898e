#include "ui/game/hud/RegisterHud.h"

#include "ui/character/equipment/UIAmmoAmount.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/game/buildings/UIConstructBuilding.h"
#include "ui/game/buildings/UICurrentBuilding.h"
#include "ui/game/chat/UIChatHandler.h"
#include "ui/game/hud/QuickButtonManager.h"
#include "ui/game/hud/ShowTuto.h"
#include "ui/game/hud/UIGameMessageHandler.h"
#include "ui/game/hud/UILootItems.h"
#include "ui/game/hud/UIPlayerActivateMenu.h"
#include "ui/game/hud/UISceneGameplay.h"
#include "ui/game/hud/UIWorldMap.h"
#include "ui/game/settings/webLink.h"

namespace Talvaro
{

void RegisterHudUi()
{
	RegisterClasses<QuickButtonManager, UIChatMessage>();
	RegisterClasses<UIAmmoAmount, UIChatHandler, UIConstructBuilding, UICurrentBuilding, UIGameMessageHandler,
					UISceneGameplay>();
	RegisterClasses<ShowTuto, UILootItems, UIPlayerActivateMenu, UIWorldMap, webLink>();
	RegisterClasses<UICharacterHotkey, UICharacterHotkeyJoystickEventHandler, UICharacterHotkeys>();
}

}
