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

// Finds things in a character's data. An index of -1 means none.
namespace Talvaro
{

class BaseCharacter;
class ICharacterData;
class ICharacterEntity;
class SceneObject;
struct DamageInfo;

// A place for an item. The numbers travel over the network.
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

// The weapon to use for a hand: the other hand's when only that one holds a weapon, which `isLeftHand` then tells, and
// the game's default weapon when neither does.
Shared<CharacterItem> GetAvailableWeapon(ICharacterData &data, bool &isLeftHand);
// Of that weapon, or of a monster itself.
const DamageInfo &GetWeaponDamageInfo(ICharacterData &data, bool &isLeftHand);
SceneObject *GetWeaponDamageTransform(ICharacterEntity &character, bool &isLeftHand); // where its damage begins
std::pair<DamageElement *, MinMaxFloat> GetWeaponDamage(ICharacterData &data, bool &isLeftHand);

struct ItemPlace
{
	InventoryType inventoryType = InventoryType::NonEquipItems;
	int itemIndex = -1;
	std::uint8_t equipWeaponSet = 0;
	Shared<CharacterItem> item = CharacterItem::Empty();
};
// True when the item is worn or in a weapon set. `place` tells where it is, in the bag as well.
bool IsEquipped(ICharacterData &data, std::string_view id, ItemPlace &place);

int IndexOfEquipItem(ICharacterData &data, std::int32_t dataId);
int IndexOfEquipItem(ICharacterData &data, std::string_view id);
int IndexOfEquipItemByEquipPosition(ICharacterData &data, std::string_view equipPosition, std::uint8_t equipSlotIndex);
int IndexOfAttribute(ICharacterData &data, std::int32_t dataId);
int IndexOfSkill(ICharacterData &data, std::int32_t dataId);
int IndexOfSkillUsage(ICharacterData &data, std::int32_t dataId, SkillUsageType type);
int IndexOfBuff(ICharacterData &data, std::int32_t dataId, BuffType type);
int IndexOfSummon(ICharacterData &data, std::uint32_t objectId);
int IndexOfSummon(ICharacterData &data, SummonType type);
int IndexOfSummon(ICharacterData &data, std::int32_t dataId, SummonType type);

// Its class or monster; none, with a warning when it has a data id that nobody knows.
BaseCharacter *GetDatabase(ICharacterData &data);
// Its entity template; none, with a warning, when nobody knows it.
ICharacterEntity *GetEntityPrefab(ICharacterData &data);

// Experience for the next level; 0 when there is none.
int GetNextLevelExp(ICharacterData &data);

}
