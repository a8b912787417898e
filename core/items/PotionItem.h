#pragma once

#include "core/items/BaseItem.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// A consumable that applies a buff.
class PotionItem : public BaseItem, public IPotionItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<PotionItem> &c);

	Buff buff;

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_POTION); }
	ItemType GetItemType() const override { return ItemType::Potion; }
	const Buff &GetBuff() const override { return buff; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;
};

}
