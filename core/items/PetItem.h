#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Calls a pet that lives on with what it has learned.
class PetItem : public BaseItem, public IPetItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<PetItem> &c);

	Ref<IMonsterCharacterEntity> petEntity; // template

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_PET); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Pet; }
	Ref<IMonsterCharacterEntity> PetEntity() const override { return petEntity; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;

	void PrepareRelatesData() override;
};

}
