#include "ui/game/storage/UICampfireItems.h"

#include <fmt/format.h>

#include "core/items/BaseItem.h"
#include "core/util/Saturate.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Hours, minutes and seconds, without whole days.
std::string FormatBurnTime(float elapsed)
{
	const int seconds = std::max(TruncateToInt(elapsed), 0);
	return fmt::format("{:02}:{:02}:{:02}", seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
}

std::string ListInputs(const CampFireEntity &campFire, bool isFuel)
{
	std::string names;
	for (const ConvertItem &rule : campFire.convertItems)
		if (rule.item.item && rule.isFuel == isFuel)
			names += (names.empty() ? "" : ", ") + rule.item.item->Title();
	return names;
}

std::string HintFor(const CampFireEntity &campFire, bool hasFuel)
{
	if (campFire.isFarm)
		return campFire.HasCrop() ? Localize("UI_CAMPFIRE_HINT_CROP")
								  : Localize("UI_CAMPFIRE_HINT_FARM", ListInputs(campFire, true));
	if (const std::string fuels = ListInputs(campFire, true); !fuels.empty())
		return Localize(hasFuel ? "UI_CAMPFIRE_HINT_FIRE" : "UI_CAMPFIRE_HINT_NO_FUEL", fuels,
						ListInputs(campFire, false));
	if (campFire.isWoori)
		return Localize("UI_CAMPFIRE_HINT_PEN");
	if (campFire.isStable)
		return Localize("UI_CAMPFIRE_HINT_STABLE");
	return campFire.isFishTank ? Localize("UI_CAMPFIRE_HINT_TANK") : std::string();
}
}

void UICampfireItems::Describe(ClassInfo<UICampfireItems> &c)
{
	c.Base<UIStorageItems>();
	c.Fields<&UICampfireItems::uiTextTurnOnElapsed, &UICampfireItems::turnOnObjects, &UICampfireItems::turnOffObjects,
			 &UICampfireItems::fireObjects, &UICampfireItems::farmObjects, &UICampfireItems::uiTextHint,
			 &UICampfireItems::buttonLight, &UICampfireItems::buttonSow>();
	c.Methods<&UICampfireItems::OnClickTurnOn, &UICampfireItems::OnClickTurnOff>();
}

CampFireEntity *UICampfireItems::CampFire() const
{
	return dynamic_cast<CampFireEntity *>(TargetEntity());
}

void UICampfireItems::OnClickTurnOn()
{
	RequestInReach(&PlayerBuilding::RequestTurnOnCampFire);
}

void UICampfireItems::OnClickTurnOff()
{
	RequestInReach(&PlayerBuilding::RequestTurnOffCampFire);
}

// The window stays open while the player walks about.
void UICampfireItems::RequestInReach(bool (PlayerBuilding::*request)(ObjectId))
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player || !CampFire())
		return;
	if (player->Building().IsInReach(*CampFire()))
		(player->Building().*request)(CampFire()->GetObjectId());
	else
		player->onRefusal(Localize(GameMessage::CharacterIsTooFar));
}

void UICampfireItems::UpdateUI()
{
	UIStorageItems::UpdateUI();
	const CampFireEntity *campFire = CampFire();
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!campFire || !player)
		return;
	uiTextTurnOnElapsed.SetText(FormatBurnTime(campFire->TurnOnElapsed()));
	const bool hasFuel = campFire->HasFuel(player->StorageItems());
	uiTextHint.SetText(HintFor(*campFire, hasFuel));
	if (buttonLight)
		buttonLight->SetInteractable(hasFuel && player->CanDoActions());
	if (buttonSow)
		buttonSow->SetInteractable(hasFuel && !campFire->HasCrop());
	SwitchObjects(turnOnObjects, turnOffObjects, campFire->IsTurnOn());
	SetActive(fireObjects, !campFire->isFarm && !campFire->convertItems.empty());
	SetActive(farmObjects, campFire->isFarm);
}

}
