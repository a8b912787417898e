/*
 * Shows a recipe with its costs and sends the request to craft it at a workbench. Setup stores
 * crafter, target and recipe; UpdateData shows the product and UpdateCosts compares the price with
 * what the local player has. Changes to inventory or gold only mark the costs as dirty, and
 * OnLateUpdate then recalculates them.
 */
#include "ui/character/crafting/UICraftItem.h"

#include "character/inventory/Inventory.h"
#include "core/items/BaseItem.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/framework/lists/SubView.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICraftItem::Describe(ClassInfo<UICraftItem> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICraftItem::formatKeyRequireGold, &UICraftItem::formatKeyRequireGoldNotEnough,
			 &UICraftItem::uiCraftingItem, &UICraftItem::uiRequireItemAmounts, &UICraftItem::uiTextRequireGold,
			 &UICraftItem::costsObject, &UICraftItem::affordableObject, &UICraftItem::craftSound>();
	c.Methods<&UICraftItem::OnClickCraft>();
}

BaseGameEntity *UICraftItem::TargetEntity() const
{
	return targetEntity;
}

// Crafter and target are stored before the recipe, so they are already in place when the new data
// arrives.
void UICraftItem::Setup(CrafterType type, BaseGameEntity *target, ItemCraft recipe)
{
	crafterType = type;
	targetEntity = target;
	SetData(std::move(recipe));
}

void UICraftItem::OnClickCraft()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// The cast gives null for a missing target as well as for an entity of another kind, and the
	// test below covers both.
	const auto *workbench = dynamic_cast<WorkbenchEntity *>(targetEntity.Get());
	if (!player || !CraftingItem() || crafterType != CrafterType::Workbench || !workbench)
		return;
	if (!player->Building().IsInReach(*workbench))
	{
		if (BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton())
			hud->ShowNotice(Localize("UI_CRAFT_TOO_FAR"));
		return;
	}
	GameMessage refusal = GameMessage::None;
	// Checked before the request is sent, so the answer describes what the player has before
	// crafting.
	const bool canCraft = Data().CanCraft(*player, refusal);
	// The request comes first in the condition so that it is sent even if canCraft is false;
	// canCraft only decides about the sound. Swapping the two would suppress the request.
	if (player->Building().RequestCraftItemByWorkbench(workbench->GetObjectId(), CraftingItem()->DataId()) && canCraft)
		PlaySoundEffect(App(), craftSound, player->Position());
}

void UICraftItem::UpdateData()
{
	if (uiCraftingItem && CraftingItem())
	{
		uiCraftingItem->ShowGoods(CraftingItem());
		uiCraftingItem->Show();
	}
	else
		HideSubView(uiCraftingItem);
	UpdateCosts();
}

void UICraftItem::OnLateUpdate()
{
	// However many changes happened since the last pass, they cost one update. Comparing the
	// players also catches a character that appeared, vanished or was replaced.
	if (areCostsDirty || watchedPlayer.Get() != LocalPlayerCharacter())
		UpdateCosts();
}

void UICraftItem::Watch(BasePlayerCharacterEntity *player)
{
	// Keeps the handlers from being added again on each update of the costs for the same player.
	if (watchedPlayer.Get() == player)
		return;
	watchedPlayer = player;
	if (!player)
		return;
	player->onNonEquipItemsOperation.Add(this, [this](ListOperation, int) { areCostsDirty = true; });
	player->onGoldChange.Add(this, [this](std::int32_t) { areCostsDirty = true; });
}

void UICraftItem::UpdateCosts()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	Watch(player);
	areCostsDirty = false;

	if (uiRequireItemAmounts)
	{
		uiRequireItemAmounts->showAsRequirement = true;
		ShowSubView(uiRequireItemAmounts, Data().CacheCraftRequirements(), CraftingItem() != nullptr);
	}
	// Without a player the gold counts as 0. With 50 gold and a price of 80 the label gets the
	// "not enough" format with 50 and 80; with exactly 80 it gets the normal one.
	const int gold = player && CraftingItem() ? player->Gold() : 0;
	const int price = CraftingItem() ? Data().requireGold : 0;
	uiTextRequireGold.SetActive(price > 0);
	uiTextRequireGold.Format(gold < price ? formatKeyRequireGoldNotEnough : formatKeyRequireGold, gold, price);
	// Materials alone are enough to show the costs, even if the price is 0.
	SetActive(costsObject, price > 0 || !Data().craftRequirements.empty());
	if (affordableObject)
		affordableObject->SetActive(player && CraftingItem() && gold >= price &&
									HasItems(*player, Data().craftRequirements));
}

}
