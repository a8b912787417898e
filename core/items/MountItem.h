#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Calls an animal or a vehicle to ride; stays in the bag.
class MountItem : public BaseItem, public IMountItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<MountItem> &c);

	Ref<IVehicleEntity> mountEntity; // template

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_MOUNT); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Mount; }
	Ref<IVehicleEntity> MountEntity() const override { return mountEntity; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;

	void PrepareRelatesData() override;
};

}
