#include "core/items/PotionItem.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterBuff.h"
#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void PotionItem::Describe(ClassInfo<PotionItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&PotionItem::buff>();
}

void PotionItem::UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem)
{
	// Copied: consuming the item may destroy the record.
	const std::int16_t level = characterItem.level;
	if (!character.CanUseItem() || level <= 0)
		return;
	if (DecreaseItemsByIndex(character, itemIndex, 1))
		character.ApplyBuff(DataId(), BuffType::PotionBuff, level, &character);
}

}
