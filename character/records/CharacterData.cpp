/*
 * Implements the setters that invalidate cached stats: each stores its value first and then marks
 * the character through CharacterDataCacheManager.
 */
#include "character/records/CharacterData.h"

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"

namespace Talvaro
{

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
	// Selecting set 2 when only set 0 exists adds sets 1 and 2, provided the list reports itself
	// complete.
	FillWeaponSetsIfNeeded(*this, value);
	MarkToMakeCaches();
}

void CharacterData::MarkToMakeCaches()
{
	CharacterDataCacheManager::MarkToMakeCaches(*this);
}

void CharacterData::MarkInventoryDirty()
{
	CharacterDataCacheManager::MarkInventoryDirty(*this);
}

}
