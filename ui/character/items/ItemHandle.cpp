#include "ui/character/items/ItemHandle.h"

#include "character/inventory/EquipWeapons.h"
#include "entity/character/CharacterLootComponent.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

ItemHandle::ItemHandle(const CharacterItem *item, InventoryType inventoryType, int index, ObjectId lootSource)
	: inventoryType(inventoryType), index(index), lootSource(lootSource)
{
	if (IsEmptySlot(item))
		return;
	id = item->id;
	dataId = item->dataId;
	level = item->level;
}

bool ItemHandle::IsSameItem(const ItemHandle &other) const
{
	return dataId == other.dataId && id == other.id && (!id.empty() || level == other.level) &&
		   lootSource == other.lootSource;
}

std::optional<ItemLocation> ItemHandle::Find(BasePlayerCharacterEntity &player) const
{
	if (IsEmpty() || index < 0)
		return std::nullopt;
	const auto findIn = [&](const Records<CharacterItem> &list) -> std::optional<ItemLocation>
	{
		if (index < list.Count() && Matches(list[index]))
			return ItemLocation{inventoryType, index, 0, list[index]};
		for (int i = 0; inventoryType != InventoryType::StorageItems && i < list.Count(); ++i)
			if (Matches(list[i]))
				return ItemLocation{inventoryType, i, 0, list[i]};
		return std::nullopt;
	};
	switch (inventoryType)
	{
	case InventoryType::NonEquipItems:
		return findIn(player.NonEquipItems());
	case InventoryType::EquipItems:
		return findIn(player.EquipItems());
	case InventoryType::StorageItems:
		return findIn(player.StorageItems());
	case InventoryType::LootItems:
		if (const DamageableEntity *source = player.Loot().GetDamageableEntity(lootSource))
			return findIn(source->LootBag());
		break;
	case InventoryType::EquipWeaponRight:
	case InventoryType::EquipWeaponLeft:
		for (int set = 0; set < player.SelectableWeaponSets().Count(); ++set)
			if (const Shared<EquipWeapons> &weapons = player.SelectableWeaponSets()[set])
			{
				const auto &hand =
					inventoryType == InventoryType::EquipWeaponLeft ? weapons->leftHand : weapons->rightHand;
				if (Matches(hand))
					return ItemLocation{inventoryType, index, static_cast<std::uint8_t>(set), hand};
			}
		break;
	}
	return std::nullopt;
}

bool ItemHandle::Matches(const Shared<CharacterItem> &item) const
{
	return NotEmptySlot(item) && item->dataId == dataId && item->id == id && (!id.empty() || item->level == level);
}

}
