#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "character/inventory/CharacterItem.h"
#include "character/records/CharacterBuff.h"
#include "character/records/CharacterSkillUsage.h"
#include "character/records/CharacterSummon.h"
#include "core/util/MinMaxFloat.h"

// Lookups in a character's data. The IndexOf functions return -1 if there is no match.
namespace Talvaro
{

class BaseCharacter;
class ICharacterData;
class ICharacterEntity;
class SceneObject;
struct DamageInfo;

// The container that holds an item. The values are part of the wire format.
enum class InventoryType : std::uint8_t
{
	NonEquipItems = 0,
	EquipItems = 1,
	EquipWeaponRight = 2,
	EquipWeaponLeft = 3,
	StorageItems = 4,
	LootItems = 5,
};

// Adds empty weapon sets until there is one at this index.
void FillWeaponSetsIfNeeded(ICharacterData &data, std::uint8_t equipWeaponSet);

// The weapon for the requested hand. Falls back to the other hand, updating `isLeftHand`, and then to the game's
// default weapon.
Shared<CharacterItem> GetAvailableWeapon(ICharacterData &data, bool &isLeftHand);
// These use the available weapon, or the definition of a monster.
const DamageInfo &GetWeaponDamageInfo(ICharacterData &data, bool &isLeftHand);
SceneObject *GetWeaponDamageTransform(ICharacterEntity &character, bool &isLeftHand); // origin of the attack
std::pair<DamageElement *, MinMaxFloat> GetWeaponDamage(ICharacterData &data, bool &isLeftHand);

struct ItemLocation
{
	InventoryType inventoryType = InventoryType::NonEquipItems;
	int itemIndex = -1;
	std::uint8_t equipWeaponSet = 0;
	Shared<CharacterItem> item = CharacterItem::Empty();
};
// Where the item is: worn, in a weapon set or in the inventory. Empty if the character doesn't have it.
ItemLocation LocateItem(ICharacterData &data, std::string_view id);
ItemLocation LocateItem(ICharacterData &data, std::int32_t dataId); // the first of its kind
// True if the item is worn or in a weapon set. `location` is that of LocateItem.
bool IsEquipped(ICharacterData &data, std::string_view id, ItemLocation &location);

int IndexOfEquipItem(ICharacterData &data, std::int32_t dataId);
int IndexOfEquipItem(ICharacterData &data, std::string_view id);
int IndexOfEquipItemByEquipPosition(ICharacterData &data, std::string_view equipPosition, std::uint8_t equipSlotIndex);
int IndexOfAttribute(ICharacterData &data, std::int32_t dataId);
int IndexOfSkill(ICharacterData &data, std::int32_t dataId);
// Without the levels that the character's class and equipment give.
std::int16_t GetLearnedSkillLevel(ICharacterData &data, std::int32_t dataId);
int IndexOfSkillUsage(ICharacterData &data, std::int32_t dataId, SkillUsageType type);
int IndexOfBuff(ICharacterData &data, std::int32_t dataId, BuffType type);
int IndexOfSummon(ICharacterData &data, std::uint32_t objectId);
int IndexOfSummon(ICharacterData &data, SummonType type);
int IndexOfSummon(ICharacterData &data, std::int32_t dataId, SummonType type);

// The character's class or monster definition. Logs a warning and returns null for an unknown data id.
BaseCharacter *GetDatabase(ICharacterData &data);
// The character's entity template. Logs a warning and returns null for an unknown entity id.
ICharacterEntity *GetEntityPrefab(ICharacterData &data);

// Experience needed for the next level; 0 at the maximum level.
int GetNextLevelExp(ICharacterData &data);

}
