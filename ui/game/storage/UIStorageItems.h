#pragma once

#include <cstdint>

#include "character/inventory/StorageId.h"
#include "core/language/TextKeys.h"
#include "ui/character/items/UIItemList.h"
#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameEntity;

// The items of the storage that the local player has open. It counts as open while its storage type is not None, and
// hiding it then closes the storage on the server. It hides itself when its building or the player is gone.
class UIStorageItems : public UIBase
{
public:
	static void Describe(ClassInfo<UIStorageItems> &c);

	UILocaleKeySetting formatKeyWeightLimit = UIFormatKeys::UI_FORMAT_CURRENT_WEIGHT;
	UILocaleKeySetting formatKeySlotLimit = UIFormatKeys::UI_FORMAT_CURRENT_SLOT;
	Ref<UICharacterItem> uiItemDialog;
	Ref<UICharacterItem> uiCharacterItemPrefab;
	Ref<SceneObject> uiCharacterItemContainer;
	TextRef uiTextWeightLimit, uiTextSlotLimit;
	TextRef uiTextBuildingTitle;

	StorageType GetStorageType() const { return storageType; }
	BaseGameEntity *TargetEntity() const;                    // the building, if the storage is one
	std::int16_t WeightLimit() const { return weightLimit; } // 0 or less: unlimited
	std::int16_t SlotLimit() const { return slotLimit; }
	float TotalWeight() const { return totalWeight; }
	std::int16_t UsedSlots() const { return usedSlots; }

	using UIBase::Show;
	// Shows the storage that the server has opened, with its items.
	void Show(StorageType type, BaseGameEntity *building, std::int16_t newWeightLimit, std::int16_t newSlotLimit);
	void Hide() override;
	// Hides without a request, for a storage that the server has already closed.
	void Dismiss();
	// Refills the list, if a storage is open.
	void UpdateData();

protected:
	void OnUpdate() override;
	// Called on showing and in every frame while a storage is open.
	virtual void UpdateUI();

private:
	UIItemList items{*this, uiCharacterItemPrefab, uiCharacterItemContainer, uiItemDialog};
	StorageType storageType = StorageType::None;
	Ref<BaseGameEntity> targetEntity;
	std::int16_t weightLimit = 0, slotLimit = 0;
	float totalWeight = 0.0f;
	std::int16_t usedSlots = 0;
};

}
