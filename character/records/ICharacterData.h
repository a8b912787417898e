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

// What every character has, be it a plain record or an entity in the world. The operations on characters take this, so
// they serve both. Maxima, speeds and other figures that follow from it: CharacterDataCacheManager::GetCaches.
class ICharacterData
{
public:
	ICharacterData();
	virtual ~ICharacterData();
	ICharacterData(const ICharacterData &) = delete;
	ICharacterData &operator=(const ICharacterData &) = delete;

	virtual const std::string &Id() const = 0;
	virtual void SetId(std::string value) = 0;
	virtual std::int32_t DataId() const = 0; // of its class or monster
	virtual void SetDataId(std::int32_t value) = 0;
	virtual std::int32_t EntityId() const = 0; // of its entity template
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
	virtual std::uint8_t EquipWeaponSet() const = 0; // index of the set in use
	virtual void SetEquipWeaponSet(std::uint8_t value) = 0;

	// The lists themselves: what is written to them is seen by everybody who should see it.
	virtual Records<Talvaro::EquipWeapons> &SelectableWeaponSets() = 0;
	virtual Records<CharacterAttribute> &Attributes() = 0;
	virtual Records<CharacterSkill> &Skills() = 0;
	virtual Records<CharacterSkillUsage> &SkillUsages() = 0;
	virtual Records<CharacterBuff> &Buffs() = 0;
	virtual Records<CharacterItem> &EquipItems() = 0;    // worn
	virtual Records<CharacterItem> &NonEquipItems() = 0; // the bag
	virtual Records<CharacterSummon> &Summons() = 0;

	// Replaces what is worn. An entity leaves out what doesn't fit.
	virtual void SetEquipItems(std::vector<Shared<CharacterItem>> value);

	// The weapon set in use. Sets that are missing up to it are added first.
	const Shared<Talvaro::EquipWeapons> &EquipWeapons();
	void SetEquipWeapons(Shared<Talvaro::EquipWeapons> value);

private:
	friend class CharacterDataCacheManager;
	std::unique_ptr<CharacterDataCache> cache;
	enum class Recaching : std::uint8_t
	{
		Nothing,
		Bag, // what the bag weighs and holds
		All,
	} recaching = Recaching::All;
};

}
