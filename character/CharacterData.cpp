/*
 * Copies a character's record and holds the setters of fields that need the caches marked. Each
 * change made here stores its values first and then marks the caches through
 * CharacterDataCacheManager, so code that writes such a field directly has to mark them itself.
 */
#include "character/CharacterData.h"

#include "character/CharacterDataCache.h"
#include "character/CopyRecords.h"

namespace Talvaro
{

CharacterData::CharacterData(const CharacterData &other) : ICharacterData()
{
	*this = other;
}

CharacterData &CharacterData::operator=(const CharacterData &other)
{
	if (this == &other)
		return *this;
	id = other.id;
	dataId = other.dataId;
	entityId = other.entityId;
	characterName = other.characterName;
	level = other.level;
	exp = other.exp;
	currentHp = other.currentHp;
	currentMp = other.currentMp;
	currentPirodo = other.currentPirodo;
	currentFood = other.currentFood;
	currentWater = other.currentWater;
	equipWeaponSet = other.equipWeaponSet;
	// Records are shared pointers, so assigning the lists would leave both characters holding the
	// same records. CopyRecords gives this one its own.
	CopyRecords(other.selectableEquipWeapons, selectableEquipWeapons);
	CopyRecords(other.attributes, attributes);
	CopyRecords(other.skills, skills);
	CopyRecords(other.skillUsages, skillUsages);
	CopyRecords(other.buffs, buffs);
	CopyRecords(other.equipItems, equipItems);
	CopyRecords(other.nonEquipItems, nonEquipItems);
	CopyRecords(other.summons, summons);
	// The fields above were written without their setters, so one mark at the end covers them and
	// the lists.
	MarkToMakeCaches();
	return *this;
}

void CharacterData::SetDataId(std::int32_t value)
{
	dataId = value;
	MarkToMakeCaches();
}

void CharacterData::SetEntityId(std::int32_t value)
{
	entityId = value;
	MarkToMakeCaches();
}

void CharacterData::SetLevel(std::int16_t value)
{
	level = value;
	MarkToMakeCaches();
}

void CharacterData::SetEquipWeaponSet(std::uint8_t value)
{
	equipWeaponSet = value;
	MarkToMakeCaches();
}

void CharacterData::MarkToMakeCaches()
{
	CharacterDataCacheManager::MarkToMakeCaches(*this);
}

void CharacterData::MarkBag()
{
	CharacterDataCacheManager::MarkBag(*this);
}

}
