#pragma once

#include "core/items/BaseItem.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// Gives a buff and is gone.
class PotionItem : public BaseItem, public IPotionItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<PotionItem> &c);

	Talvaro::Buff buff;

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_POTION); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Potion; }
	const Talvaro::Buff &Buff() const override { return buff; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;
};

}
