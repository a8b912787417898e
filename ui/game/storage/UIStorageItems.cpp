#include "ui/game/storage/UIStorageItems.h"

#include "character/inventory/Inventory.h"
#include "engine/ui/widgets/Window.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerStorage.h"

namespace Talvaro
{

void UIStorageItems::Describe(ClassInfo<UIStorageItems> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIStorageItems::formatKeyWeightLimit, &UIStorageItems::formatKeySlotLimit, &UIStorageItems::uiItemDialog,
			 &UIStorageItems::uiCharacterItemPrefab, &UIStorageItems::uiCharacterItemContainer,
			 &UIStorageItems::uiTextWeightLimit, &UIStorageItems::uiTextSlotLimit,
			 &UIStorageItems::uiTextBuildingTitle>();
}

BaseGameEntity *UIStorageItems::TargetEntity() const
{
	return targetEntity;
}

void UIStorageItems::Show(StorageType type, BaseGameEntity *building, std::int16_t newWeightLimit,
						  std::int16_t newSlotLimit)
{
	// Activated first: a window that has never been active hides itself on creation.
	Show();
	if (auto *window = Get<Window>())
		window->BringToFront(); // of the bag, which opens with it and fills the screen of a phone
	storageType = type;
	targetEntity = building;
	weightLimit = newWeightLimit;
	slotLimit = newSlotLimit;
	items.Entries().ScrollToTop();
	UpdateData();
	UpdateUI();
}

void UIStorageItems::Hide()
{
	// Reset before the request: on a host the answer arrives inside the call.
	const bool wasOpen = std::exchange(storageType, StorageType::None) != StorageType::None;
	targetEntity = nullptr;
	weightLimit = slotLimit = 0;
	UIBase::Hide();
	if (BasePlayerCharacterEntity *player = wasOpen ? LocalPlayerCharacter() : nullptr)
		player->Storage().RequestCloseStorage();
}

void UIStorageItems::Dismiss()
{
	storageType = StorageType::None;
	if (IsVisible())
		Hide();
}

void UIStorageItems::UpdateData()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (storageType == StorageType::None || !player)
		return;
	totalWeight = GetTotalItemWeight(player->StorageItems());
	usedSlots = GetTotalItemSlot(player->StorageItems());
	items.Fill(player->StorageItems(), InventoryType::StorageItems, player);
}

void UIStorageItems::OnUpdate()
{
	if (storageType == StorageType::None)
		return;
	if (!LocalPlayerCharacter() || (storageType == StorageType::Building && !targetEntity))
		Hide();
	else
		UpdateUI();
}

void UIStorageItems::UpdateUI()
{
	if (weightLimit > 0)
		uiTextWeightLimit.Format(formatKeyWeightLimit, FormatNumber(totalWeight, 2), FormatNumber(weightLimit, 2));
	else
		uiTextWeightLimit.Format(UITextKeys::UI_LABEL_UNLIMIT_WEIGHT);
	if (slotLimit > 0)
		uiTextSlotLimit.Format(formatKeySlotLimit, usedSlots, slotLimit);
	else
		uiTextSlotLimit.Format(UITextKeys::UI_LABEL_UNLIMIT_SLOT);
	if (targetEntity)
		uiTextBuildingTitle.SetText(targetEntity->Title());
}

}
