/*
 * Answers questions about a character from its record lists: which weapon it attacks with, where
 * an item is, at which index a record sits and which game definition it refers to. Item searches
 * go through worn items, then weapon sets, then the inventory, and stop at the first match. Damage
 * queries check for a monster first and otherwise use GetAvailableWeapon, which may change the
 * requested hand, so callers must read the flag back afterwards.
 */
#include "character/records/CharacterLookups.h"

#include "character/inventory/EquipWeapons.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterAttribute.h"
#include "character/records/CharacterSkill.h"
#include "core/actors/BaseCharacter.h"
#include "core/actors/MonsterCharacter.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// Monsters attack with the damage of their definition instead of a weapon.
const MonsterCharacter *MonsterOf(ICharacterData &data)
{
	// The cast gives null for a character that isn't a monster entity, such as a plain
	// CharacterData. A monster without a definition also gives null and is then handled like a
	// weapon user.
	const auto *monster = dynamic_cast<IMonsterCharacterEntity *>(&data);
	return monster ? monster->GetMonsterCharacter() : nullptr;
}

template <class F> ItemLocation FindItemLocation(ICharacterData &data, F &&matches)
{
	if (const int index = IndexOf(data.EquipItems(), matches); index >= 0)
		return {InventoryType::EquipItems, index, 0, data.EquipItems()[index]};
	// Weapons are addressed by set and hand, so itemIndex stays -1. A match in the left hand of
	// set 1 gives EquipWeaponLeft, -1, 1 and the item. Either hand may be null and is tested
	// before the predicate dereferences it.
	const auto &sets = data.SelectableWeaponSets();
	for (int i = 0; i < sets.Count(); ++i)
	{
		const auto set = static_cast<std::uint8_t>(i);
		if (sets[i]->rightHand && matches(*sets[i]->rightHand))
			return {InventoryType::EquipWeaponRight, -1, set, sets[i]->rightHand};
		if (sets[i]->leftHand && matches(*sets[i]->leftHand))
			return {InventoryType::EquipWeaponLeft, -1, set, sets[i]->leftHand};
	}
	const int index = IndexOf(data.NonEquipItems(), matches);
	// Both outcomes have the type NonEquipItems. Only the index of -1 and the empty item
	// distinguish a miss from an item in the inventory.
	return index >= 0 ? ItemLocation{.itemIndex = index, .item = data.NonEquipItems()[index]} : ItemLocation();
}

}

void FillWeaponSetsIfNeeded(ICharacterData &data, std::uint8_t equipWeaponSet)
{
	auto &sets = data.SelectableWeaponSets();
	// With one set and index 2, two passes bring the count to 3. An incomplete list is left alone,
	// so the requested set can still be absent afterwards.
	while (sets.Count() <= equipWeaponSet && sets.IsComplete())
		sets.Add(std::make_shared<EquipWeapons>());
}

Shared<CharacterItem> GetAvailableWeapon(ICharacterData &data, bool &isLeftHand)
{
	const EquipWeapons &weapons = *data.GetEquipWeapons();
	const bool hasRight = weapons.GetRightHandWeaponItem() != nullptr;
	const bool hasLeft = weapons.GetLeftHandWeaponItem() != nullptr;
	// The left hand is used if it has a weapon and was either requested or the right has none. A
	// left request with only a right weapon becomes false, and a right request with only a left
	// weapon becomes true. With no weapon at all it is false.
	isLeftHand = hasLeft && (isLeftHand || !hasRight);
	if (isLeftHand)
		return weapons.leftHand;
	if (hasRight)
		return weapons.rightHand;
	return CharacterItem::Create(GameInstance::Singleton()->DefaultWeaponItem()->DataId());
}

const DamageInfo &GetWeaponDamageInfo(ICharacterData &data, bool &isLeftHand)
{
	if (const MonsterCharacter *monster = MonsterOf(data))
	{
		// A monster's damage doesn't depend on a hand, so a left-hand request is cleared for the
		// caller.
		isLeftHand = false;
		return monster->damageInfo;
	}
	return GetAvailableWeapon(data, isLeftHand)->GetWeaponItem()->GetWeaponType()->damageInfo;
}

SceneObject *GetWeaponDamageTransform(ICharacterEntity &character, bool &isLeftHand)
{
	// This call may change isLeftHand, and the next one needs the corrected hand, so the order
	// matters.
	const DamageInfo &damageInfo = GetWeaponDamageInfo(character, isLeftHand);
	return character.GetDamageTransform(damageInfo, isLeftHand);
}

std::pair<DamageElement *, MinMaxFloat> GetWeaponDamage(ICharacterData &data, bool &isLeftHand)
{
	if (const MonsterCharacter *monster = MonsterOf(data))
	{
		isLeftHand = false;
		return GameDataHelpers::MakeDamage(monster->GetDamageAmount(), data.Level(), 1.0f, 0.0f);
	}
	return GetAvailableWeapon(data, isLeftHand)->GetDamageAmount(data);
}

ItemLocation LocateItem(ICharacterData &data, std::string_view id)
{
	// An empty id would match any item whose own id is empty, so it counts as not found.
	return id.empty() ? ItemLocation()
					  : FindItemLocation(data, [=](const CharacterItem &item) { return item.id == id; });
}

ItemLocation LocateItem(ICharacterData &data, std::int32_t dataId)
{
	return FindItemLocation(data, [=](const CharacterItem &item) { return item.dataId == dataId; });
}

bool IsEquipped(ICharacterData &data, std::string_view id, ItemLocation &location)
{
	location = LocateItem(data, id);
	// A miss keeps the default type NonEquipItems and therefore also returns false. The location
	// is overwritten in either case.
	return location.inventoryType != InventoryType::NonEquipItems;
}

// Searches worn items only. LocateItem also covers weapon sets and the inventory.
int IndexOfEquipItem(ICharacterData &data, std::int32_t dataId)
{
	return IndexOf(data.EquipItems(), [=](const CharacterItem &item) { return item.dataId == dataId; });
}

int IndexOfEquipItem(ICharacterData &data, std::string_view id)
{
	return id.empty() ? -1 : IndexOf(data.EquipItems(), [=](const CharacterItem &item) { return item.id == id; });
}

int IndexOfEquipItemByEquipPosition(ICharacterData &data, std::string_view equipPosition, std::uint8_t equipSlotIndex)
{
	if (equipPosition.empty())
		return -1;
	return IndexOf(data.EquipItems(),
				   [=](const CharacterItem &item)
				   {
					   // The slot is compared first, so the armor lookup runs only for items in
					   // the requested slot. An item that yields no armor never matches.
					   const IArmorItem *armor = item.equipSlotIndex == equipSlotIndex ? item.GetArmorItem() : nullptr;
					   return armor && armor->EquipPosition() == equipPosition;
				   });
}

int IndexOfAttribute(ICharacterData &data, std::int32_t dataId)
{
	return IndexOf(data.Attributes(), [=](const CharacterAttribute &record) { return record.dataId == dataId; });
}

int IndexOfSkill(ICharacterData &data, std::int32_t dataId)
{
	return IndexOf(data.Skills(), [=](const CharacterSkill &record) { return record.dataId == dataId; });
}

std::int16_t GetLearnedSkillLevel(ICharacterData &data, std::int32_t dataId)
{
	const int index = IndexOfSkill(data, dataId);
	return index < 0 ? std::int16_t{0} : data.Skills()[index]->level;
}

int IndexOfSkillUsage(ICharacterData &data, std::int32_t dataId, SkillUsageType type)
{
	return IndexOf(data.SkillUsages(),
				   [=](const CharacterSkillUsage &record) { return record.dataId == dataId && record.type == type; });
}

// The data id alone is ambiguous: a SkillBuff and a SkillDebuff from the same skill share it, so
// the type must match too.
int IndexOfBuff(ICharacterData &data, std::int32_t dataId, BuffType type)
{
	return IndexOf(data.Buffs(),
				   [=](const CharacterBuff &record) { return record.dataId == dataId && record.type == type; });
}

int IndexOfSummon(ICharacterData &data, std::uint32_t objectId)
{
	return IndexOf(data.Summons(), [=](const CharacterSummon &record) { return record.objectId == objectId; });
}

int IndexOfSummon(ICharacterData &data, SummonType type)
{
	return IndexOf(data.Summons(), [=](const CharacterSummon &record) { return record.type == type; });
}

int IndexOfSummon(ICharacterData &data, std::int32_t dataId, SummonType type)
{
	return IndexOf(data.Summons(),
				   [=](const CharacterSummon &record) { return record.dataId == dataId && record.type == type; });
}

BaseCharacter *GetDatabase(ICharacterData &data)
{
	// Id 0 returns null without the warning that other unresolved ids produce.
	if (data.DataId() == 0)
		return nullptr;
	BaseCharacter *found = GameInstance::Characters().Find(data.DataId());
	if (!found)
		LogWarning("[GetDatabase] Cannot find character database with id: {}", data.DataId());
	return found;
}

ICharacterEntity *GetEntityPrefab(ICharacterData &data)
{
	// The table is searched with an unsigned key, so an entity id of -1 is looked up as
	// 4294967295. Unlike GetDatabase, 0 gets no special treatment.
	ICharacterEntity *found = GameInstance::CharacterEntities().Find(static_cast<std::uint32_t>(data.EntityId()));
	if (!found)
		LogWarning("[GetEntityPrefab] Cannot find character entity with id: {}", data.EntityId());
	return found;
}

int GetNextLevelExp(ICharacterData &data)
{
	return SocialSystemSetting::GetNextLevelExp(GameInstance::Singleton()->ExpTree(), data.Level());
}

}
