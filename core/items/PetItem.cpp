#include "core/items/PetItem.h"

#include <algorithm>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterSummon.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void PetItem::Describe(ClassInfo<PetItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&PetItem::petEntity>();
}

void PetItem::UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem)
{
	if (character.CanUseItem())
		SummonPet(character, itemIndex, characterItem);
}

void PetItem::SummonPet(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem,
						float limit)
{
	// Copied: consuming the item may destroy the record.
	const std::int32_t dataId = characterItem.dataId;
	const std::int16_t level = characterItem.level;
	const int exp = characterItem.exp;
	if (level <= 0)
		return;
	if (!DecreaseItemsByIndex(character, itemIndex, 1))
		return;
	if (const int maxSummons = GameInstance::Singleton()->maxSummons; maxSummons > 0)
		limit = std::min<float>(limit, maxSummons);
	Records<CharacterSummon> &summons = character.Summons();
	if (!summons.IsEmpty() && summons.Count() >= limit)
		CharacterSummon::DismissOldest(character);
	const auto summon = CharacterSummon::Create(SummonType::Pet, dataId);
	summon->Summon(character, level, 0.0f, exp);
	summons.Add(summon);
}

void PetItem::PrepareRelatesData()
{
	GameInstance::AddCharacterEntities({petEntity});
}

}
