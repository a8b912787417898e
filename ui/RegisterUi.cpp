#include "ui/RegisterUi.h"

#include "engine/core/object/Describe.h"
#include "ui/character/RegisterSheet.h"
#include "ui/character/items/RegisterItems.h"
#include "ui/framework/RegisterFramework.h"
#include "ui/game/dealing/RegisterDealing.h"
#include "ui/game/home/RegisterHome.h"
#include "ui/game/hud/RegisterHud.h"
#include "ui/game/npc/RegisterNpcUi.h"
#include "ui/game/social/RegisterSocial.h"
#include "ui/game/stage/ModelStage.h"
#include "ui/game/storage/RegisterStorage.h"

namespace Talvaro
{

void RegisterUi()
{
	RegisterUiFramework();
	RegisterSheetUi();
	RegisterItemUi();
	RegisterDealingUi();
	RegisterHomeUi();
	RegisterHudUi();
	RegisterNpcUi();
	RegisterSocialUi();
	RegisterStorageUi();
	RegisterClasses<ModelStage>();
}

}
