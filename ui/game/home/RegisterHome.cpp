#include "ui/game/home/RegisterHome.h"

#include "ui/game/home/SessionSwitch.h"
#include "ui/game/home/UICharacterCreateWithRace.h"
#include "ui/game/home/UICharacterList.h"
#include "ui/game/home/UIDiscoveryList.h"
#include "ui/game/home/UILanConnection.h"
#include "ui/game/home/UISceneHome.h"
#include "ui/game/settings/AudioControls.h"

namespace Talvaro
{

void RegisterHomeUi()
{
	RegisterClasses<UIHistory, UISceneHome, SessionSwitch, UICharacterList, AudioSlider, AudioToggle>();
	RegisterClasses<UICharacterCreate, UICharacterCreateExtension, UICharacterCreateFeatures,
					UICharacterCreateWithRace>();
	RegisterClasses<UILanConnection, UIDiscoveryList, UIDiscoveryEntry, UIDiscoveryEntrySelectionManager>();
	RegisterClasses<UICharacter, UICharacterSelectionManager, UICharacterClass, UICharacterClassSelectionManager>();
	RegisterClasses<UIFaction, UIFactionSelectionManager>();
}

}
