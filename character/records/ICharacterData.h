#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "character/records/Records.h"
#include "character/records/Shared.h"

namespace Talvaro
{

class CharacterAttribute;
class CharacterBuff;
class CharacterDataCache;
class CharacterItem;
class CharacterSkill;
class CharacterSkillUsage;
class CharacterSummon;
class EquipWeapons;

// The data of any character, implemented by both the plain record and the entity, so that character operations work on
// either. For derived stats such as maxima and speeds, see CharacterDataCacheManager::GetCaches.
class ICharacterData
{
public:
	ICharacterData();
	virtual ~ICharacterData();
	ICharacterData(const ICharacterData &) = delete;
	ICharacterData &operator=(const ICharacterData &) = delete;

	virtual const std::string &Id() const = 0;
	virtual void SetId(std::string value) = 0;
	virtual std::int32_t DataId() const = 0; // id of its class or monster definition
	virtual void SetDataId(std::int32_t value) = 0;
	virtual std::int32_t EntityId() const = 0; // id of its entity template
	virtual void SetEntityId(std::int32_t value) = 0;
	virtual const std::string &CharacterName() const = 0;
	virtual void SetCharacterName(std::string value) = 0;
	virtual std::int16_t Level() const = 0;
	virtual void SetLevel(std::int16_t value) = 0;
	virtual std::int32_t Exp() const = 0;
	virtual void SetExp(std::int32_t value) = 0;
	virtual std::int32_t CurrentHp() const = 0;
	virtual void SetCurrentHp(std::int32_t value) = 0;
	virtual std::int32_t CurrentMp() const = 0;
	virtual void SetCurrentMp(std::int32_t value) = 0;
	virtual std::int32_t CurrentPirodo() const = 0; // fatigue
	virtual void SetCurrentPirodo(std::int32_t value) = 0;
	virtual std::int32_t CurrentFood() const = 0;
	virtual void SetCurrentFood(std::int32_t value) = 0;
	virtual std::int32_t CurrentWater() const = 0;
	virtual void SetCurrentWater(std::int32_t value) = 0;
	virtual std::uint8_t EquipWeaponSet() const = 0; // index of the active weapon set
	virtual void SetEquipWeaponSet(std::uint8_t value) = 0;

	// The live lists. On an entity, changes to them are replicated.
	virtual Records<EquipWeapons> &SelectableWeaponSets() = 0;
	virtual Records<CharacterAttribute> &Attributes() = 0;
	virtual Records<CharacterSkill> &Skills() = 0;
	virtual Records<CharacterSkillUsage> &SkillUsages() = 0;
	virtual Records<CharacterBuff> &Buffs() = 0;
	virtual Records<CharacterItem> &EquipItems() = 0;    // equipped armor
	virtual Records<CharacterItem> &NonEquipItems() = 0; // the inventory
	virtual Records<CharacterSummon> &Summons() = 0;

	// Replaces the equipped items. An entity skips those that cannot be equipped.
	virtual void SetEquipItems(std::vector<Shared<CharacterItem>> value);

	// The active weapon set, which reads as empty where the list has none at its index.
	const Shared<EquipWeapons> &GetEquipWeapons();
	void SetEquipWeapons(Shared<EquipWeapons> value); // first adds the sets that the list lacks

private:
	friend class CharacterDataCacheManager;
	std::unique_ptr<CharacterDataCache> cache;
	Shared<EquipWeapons> missingWeaponSet;
	enum class DirtyState : std::uint8_t
	{
		Clean,
		Inventory, // only the inventory's weight and slot count
		All,
	} dirtyState = DirtyState::All;
};

}
