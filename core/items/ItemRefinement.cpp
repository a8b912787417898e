#include "core/items/ItemRefinement.h"

#include <algorithm>
#include <limits>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/EquipWeapons.h"
#include "character/inventory/Inventory.h"
#include "character/records/IPlayerCharacterData.h"
#include "core/game/GameInstance.h"
#include "core/items/ItemAs.h"
#include "core/items/ItemRefine.h"
#include "core/rules/BaseGameplayRule.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

BaseGameplayRule &Rule()
{
	return *GameInstance::Singleton()->GameplayRule();
}

// An item's location, a hand or an entry of an item list, through which changes are written back.
class ItemSlotRef
{
public:
	ItemSlotRef(IPlayerCharacterData &character, Shared<CharacterItem> EquipWeapons::*hand)
		: character(character), hand(hand), item((*character.GetEquipWeapons()).*hand)
	{
	}
	ItemSlotRef(IPlayerCharacterData &character, Records<CharacterItem> &list, int index)
		: character(character), list(&list), item(index >= 0 && index < list.Count() ? list[index] : nullptr)
	{
	}

	const Shared<CharacterItem> &Item() const { return item; }

	void WriteBack() { Store(item); }
	void Destroy()
	{
		if (list && !GameInstance::Singleton()->IsLimitInventorySlot())
			list->RemoveAt(Index());
		else
			Store(CharacterItem::Empty());
	}

private:
	// Searched each time: consuming other items can shift the index.
	int Index() const { return static_cast<int>(std::find(list->begin(), list->end(), item) - list->begin()); }
	void Store(const Shared<CharacterItem> &value)
	{
		if (list)
		{
			if (const int index = Index(); index < list->Count())
				list->Set(index, value);
			return;
		}
		const Shared<EquipWeapons> weapons = character.GetEquipWeapons();
		(*weapons).*hand = value;
		character.SetEquipWeapons(weapons);
	}

	IPlayerCharacterData &character;
	Records<CharacterItem> *list = nullptr;
	Shared<CharacterItem> EquipWeapons::*hand = nullptr;
	Shared<CharacterItem> item;
};

void RefineItem(IPlayerCharacterData &character, ItemSlotRef slot, GameMessage &gameMessage)
{
	gameMessage = GameMessage::CannotRefine;
	const Shared<CharacterItem> &item = slot.Item();
	if (IsEmptySlot(item) || !CanRefine(*item->GetItem(), character, item->level, gameMessage))
		return;
	const ItemRefineLevel &refine = item->GetItem()->GetItemRefine()->levels[static_cast<std::size_t>(item->level) - 1];

	if (Application::Current().random.Value() <= refine.successRate)
	{
		gameMessage = GameMessage::RefineSuccess;
		++item->level;
		slot.WriteBack();
	}
	else
	{
		gameMessage = GameMessage::RefineFail;
		if (refine.refineFailDestroyItem)
			slot.Destroy();
		else
		{
			item->level = static_cast<std::int16_t>(std::max(item->level - refine.refineFailDecreaseLevels, 1));
			slot.WriteBack();
		}
	}
	TakeItems(character, refine.requireItems);
	Rule().DecreaseCurrenciesWhenRefineItem(character, refine);
}

void RepairItem(IPlayerCharacterData &character, ItemSlotRef slot, GameMessage &gameMessage)
{
	gameMessage = GameMessage::CannotRepair;
	const Shared<CharacterItem> &item = slot.Item();
	float maxDurability;
	ItemRepairPrice price;
	if (IsEmptySlot(item) ||
		!CanRepair(*item->GetItem(), character, item->durability, maxDurability, price, gameMessage))
		return;
	gameMessage = GameMessage::RepairSuccess;
	item->durability = maxDurability;
	slot.WriteBack();
	Rule().DecreaseCurrenciesWhenRepairItem(character, price);
}

void EnhanceSocketItem(IPlayerCharacterData &character, ItemSlotRef slot, std::int32_t enhancerId,
					   GameMessage &gameMessage)
{
	gameMessage = GameMessage::CannotEnhanceSocket;
	const Shared<CharacterItem> &item = slot.Item();
	const IEquipmentItem *equipment = IsEmptySlot(item) ? nullptr : item->GetEquipmentItem();
	if (!equipment || item->sockets.size() >= equipment->MaxSocket() ||
		!ItemAs<ISocketEnhancerItem>(GameInstance::Items().Find(enhancerId)))
		return;
	if (!DecreaseItems(character, enhancerId, 1, GameInstance::Singleton()->IsLimitInventorySlot()))
	{
		gameMessage = GameMessage::NotEnoughSocketEnchaner;
		return;
	}
	FillEmptySlots(character, false);
	gameMessage = GameMessage::None;
	item->sockets.push_back(enhancerId);
	slot.WriteBack();
}

}

void RefineRightHandItem(IPlayerCharacterData &character, GameMessage &gameMessage)
{
	RefineItem(character, {character, &EquipWeapons::rightHand}, gameMessage);
}

void RefineLeftHandItem(IPlayerCharacterData &character, GameMessage &gameMessage)
{
	RefineItem(character, {character, &EquipWeapons::leftHand}, gameMessage);
}

void RefineEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage)
{
	RefineItem(character, {character, character.EquipItems(), index}, gameMessage);
}

void RefineNonEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage)
{
	RefineItem(character, {character, character.NonEquipItems(), index}, gameMessage);
}

bool CanRefine(const BaseItem &item, IPlayerCharacterData &character, int level, GameMessage &gameMessage)
{
	gameMessage = GameMessage::CannotRefine;
	if (!ItemExtension::IsEquipment(item) || !item.GetItemRefine() || level < 1)
		return false;
	const auto &levels = item.GetItemRefine()->levels;
	if (level >= static_cast<int>(levels.size()))
	{
		gameMessage = GameMessage::RefineItemReachedMaxLevel;
		return false;
	}
	return levels[static_cast<std::size_t>(level) - 1].CanRefine(character, gameMessage);
}

void RepairRightHandItem(IPlayerCharacterData &character, GameMessage &gameMessage)
{
	RepairItem(character, {character, &EquipWeapons::rightHand}, gameMessage);
}

void RepairLeftHandItem(IPlayerCharacterData &character, GameMessage &gameMessage)
{
	RepairItem(character, {character, &EquipWeapons::leftHand}, gameMessage);
}

void RepairEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage)
{
	RepairItem(character, {character, character.EquipItems(), index}, gameMessage);
}

void RepairNonEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage)
{
	RepairItem(character, {character, character.NonEquipItems(), index}, gameMessage);
}

bool CanRepair(const BaseItem &item, IPlayerCharacterData &character, float durability, float &maxDurability,
			   ItemRepairPrice &repairPrice, GameMessage &gameMessage)
{
	maxDurability = 0.0f;
	repairPrice = {};
	gameMessage = GameMessage::CannotRepair;
	const IEquipmentItem *equipment = ItemAs<IEquipmentItem>(const_cast<BaseItem *>(&item));
	if (!equipment || !item.GetItemRefine())
		return false;
	maxDurability = equipment->MaxDurability();
	if (maxDurability <= 0.0f || durability >= maxDurability)
		return false;
	// Use the first price bracket above the current durability, or else the last.
	for (const ItemRepairPrice &price : item.GetItemRefine()->repairPrices)
	{
		repairPrice = price;
		if (durability / maxDurability < price.durabilityRate)
			break;
	}
	return repairPrice.CanRepair(character, gameMessage);
}

void EnhanceSocketRightHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage)
{
	EnhanceSocketItem(character, {character, &EquipWeapons::rightHand}, enhancerId, gameMessage);
}

void EnhanceSocketLeftHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage)
{
	EnhanceSocketItem(character, {character, &EquipWeapons::leftHand}, enhancerId, gameMessage);
}

void EnhanceSocketEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							GameMessage &gameMessage)
{
	EnhanceSocketItem(character, {character, character.EquipItems(), index}, enhancerId, gameMessage);
}

void EnhanceSocketNonEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							   GameMessage &gameMessage)
{
	EnhanceSocketItem(character, {character, character.NonEquipItems(), index}, enhancerId, gameMessage);
}

std::vector<ItemAmount> GetDismantleReturnItems(const CharacterItem *dismantlingItem)
{
	std::vector<ItemAmount> result;
	if (IsEmptySlot(dismantlingItem))
		return result;
	for (const ItemAmount &part : dismantlingItem->GetItem()->dismantleReturnItems)
	{
		constexpr int maxAmount = std::numeric_limits<std::int16_t>::max();
		for (int remaining = part.item ? part.amount * dismantlingItem->amount : 0; remaining > 0;
			 remaining -= maxAmount)
			result.push_back({part.item, static_cast<std::int16_t>(std::min(remaining, maxAmount))});
	}
	for (const std::int32_t socket : dismantlingItem->sockets)
		if (BaseItem *enhancer = GameInstance::Items().Find(socket))
			result.push_back({enhancer, 1});
	return result;
}

}
