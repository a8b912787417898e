#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Summons a mount and seats the user on it. The item is not consumed.
class MountItem : public BaseItem, public IMountItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<MountItem> &c);

	Ref<IVehicleEntity> mountEntity; // template

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_MOUNT); }
	ItemType GetItemType() const override { return ItemType::Mount; }
	Ref<IVehicleEntity> MountEntity() const override { return mountEntity; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;

	void PrepareRelatesData() override;
};

}
