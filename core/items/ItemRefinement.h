#pragma once

#include <cstdint>
#include <vector>

#include "core/game/GameMessage.h"

// Refining, repairing, socket enhancement and dismantling of a character's items. Server only: the requests come from
// clients, so an index may be any number. What cannot be done changes nothing and says why.
namespace Talvaro
{

class CharacterItem;
class BaseItem;
class ICharacterData;
class IPlayerCharacterData;
class ItemRepairPrice;
struct ItemAmount;

// Raises the item's level by one, or fails: then it loses levels or is gone. The price is paid either way.
void RefineRightHandItem(IPlayerCharacterData &character, GameMessage &gameMessage);
void RefineLeftHandItem(IPlayerCharacterData &character, GameMessage &gameMessage);
void RefineEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage);
void RefineNonEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage);
// Whether an item of this level could be refined now.
bool CanRefine(const BaseItem &item, IPlayerCharacterData &character, int level, GameMessage &gameMessage);

void RepairRightHandItem(IPlayerCharacterData &character, GameMessage &gameMessage);
void RepairLeftHandItem(IPlayerCharacterData &character, GameMessage &gameMessage);
void RepairEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage);
void RepairNonEquipItem(IPlayerCharacterData &character, int index, GameMessage &gameMessage);
bool CanRepair(const BaseItem &item, IPlayerCharacterData &character, float durability, float &maxDurability,
			   ItemRepairPrice &repairPrice, GameMessage &gameMessage);

// Puts a socket enhancer from the bag into the item. None means that it is done.
void EnhanceSocketRightHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage);
void EnhanceSocketLeftHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage);
void EnhanceSocketEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							GameMessage &gameMessage);
void EnhanceSocketNonEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							   GameMessage &gameMessage);

// What dismantling the whole stack gives: no more than 32767 in one entry.
std::vector<ItemAmount> GetDismantleReturnItems(const CharacterItem *dismantlingItem);

}
