#include "core/items/PetItem.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterSummon.h"
#include "character/records/PetHotkeys.h"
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
	const std::int16_t level = characterItem.level;
	const int exp = characterItem.exp;
	if (!character.CanUseItem() || level <= 0)
		return;
	ReservePetHotkeys(character, characterItem);
	if (!DecreaseItemsByIndex(character, itemIndex, 1))
		return;
	const auto summon = CharacterSummon::Create(SummonType::Pet, DataId());
	summon->Summon(character, level, 0.0f, exp);
	character.Summons().Add(summon);
}

void PetItem::PrepareRelatesData()
{
	GameInstance::AddCharacterEntities({petEntity});
}

}
