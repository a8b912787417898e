#pragma once

#include <limits>

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Summons a pet with the level and experience stored in the item.
class PetItem : public BaseItem, public IPetItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<PetItem> &c);

	Ref<IMonsterCharacterEntity> petEntity; // template

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_PET); }
	ItemType GetItemType() const override { return ItemType::Pet; }
	Ref<IMonsterCharacterEntity> PetEntity() const override { return petEntity; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;

	// Uses up one item of the stack and summons its pet. At `limit` or GameInstance::maxSummons summons of any type,
	// the oldest is dismissed.
	static void SummonPet(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem,
						  float limit = std::numeric_limits<float>::infinity());

	void PrepareRelatesData() override;
};

}
