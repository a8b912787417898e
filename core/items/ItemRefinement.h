#pragma once

#include <cstdint>
#include <vector>

#include "core/game/GameMessage.h"

// Refining, repairing, socketing and dismantling a character's items. Server only. Indices come from clients and are
// validated here. A rejected operation changes nothing and reports the reason in `gameMessage`.
namespace Talvaro
{

class CharacterItem;
class BaseItem;
class IPlayerCharacterData;
class ItemRepairPrice;
struct ItemAmount;

// On success the item gains a level; on failure it loses levels or is destroyed. The cost is paid either way.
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

// Moves a socket enhancer from the inventory into the item. GameMessage::None means success.
void EnhanceSocketRightHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage);
void EnhanceSocketLeftHandItem(IPlayerCharacterData &character, std::int32_t enhancerId, GameMessage &gameMessage);
void EnhanceSocketEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							GameMessage &gameMessage);
void EnhanceSocketNonEquipItem(IPlayerCharacterData &character, int index, std::int32_t enhancerId,
							   GameMessage &gameMessage);

// The yield of dismantling the whole stack, split into entries of at most 32767.
std::vector<ItemAmount> GetDismantleReturnItems(const CharacterItem *dismantlingItem);

}
