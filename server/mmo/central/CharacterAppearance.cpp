/*
 * Carries a new character's look from the client's request to the server's record through two
 * hooks. The writer sends the look items among the first seven equip items, and the reader expects
 * exactly seven, in slot order. A failed reader is how a bad look is reported, and the creation
 * request is then answered with InvalidData.
 */
#include "server/mmo/central/CharacterAppearance.h"

#include <algorithm>
#include <mutex>

#include "character/records/PlayerCharacterData.h"
#include "core/items/ArmorType.h"
#include "core/items/IItem.h"
#include "server/mmo/central/CentralNetworkManager.h"

namespace Talvaro::MMO
{

namespace
{

// Null unless the item is part of a look.
const ArmorType *AppearanceTypeOf(const CharacterItem &item)
{
	const IArmorItem *armor = item.GetArmorItem();
	return armor && CheckItem(armor->GetArmorType()) ? armor->GetArmorType() : nullptr;
}

void SerializeCreateCharacterExtra_Custom(CentralNetworkManager &, PlayerCharacterData &character, NetWriter &writer)
{
	for (int i = 0; i < std::min(appearanceSlotCount, character.equipItems.Count()); ++i)
		if (AppearanceTypeOf(*character.equipItems[i]))
			character.equipItems[i]->Serialize(writer);
}

// The items come from a client: only their data ids count, and each must be of the type that the class wears there.
void DeserializeCreateCharacterExtra_Custom(CentralNetworkManager &, PlayerCharacterData &character, NetReader &reader)
{
	if (character.equipItems.Count() < appearanceSlotCount)
		return reader.Fail();
	for (int i = 0; i < appearanceSlotCount; ++i)
	{
		CharacterItem chosen;
		chosen.Deserialize(reader);
		const ArmorType *type = AppearanceTypeOf(chosen);
		// The types are compared by pointer, slot by slot, with the items that the character
		// already wears. Valid items in the wrong order, such as hair and face swapped, therefore
		// fail.
		if (!type || type != AppearanceTypeOf(*character.equipItems[i]))
			return reader.Fail();
		// Built anew from the data id, so nothing else that the client sent for the item gets into
		// the record.
		character.equipItems.Set(i, CharacterItem::Create(chosen.dataId));
	}
}

}

bool CheckItem(const ArmorType *armorType)
{
	constexpr std::string_view names[] = {"Hair", "EyeColor", "Eyebrow", "Face", "BodyColor", "HairColor", "Beard"};
	return armorType && std::ranges::find(names, armorType->Name()) != std::end(names);
}

void RegisterCharacterAppearance()
{
	// A second subscription would write the items twice and make the reader expect fourteen.
	static std::once_flag once;
	std::call_once(
		once,
		[]
		{
			CentralNetworkManager::serializeCreateCharacterExtraHook.Add(SerializeCreateCharacterExtra_Custom);
			CentralNetworkManager::deserializeCreateCharacterExtraHook.Add(DeserializeCreateCharacterExtra_Custom);
		});
}

}
