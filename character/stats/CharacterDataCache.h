#pragma once

#include <cstdint>

#include "character/records/ICharacterData.h"
#include "character/stats/StatTotals.h"

namespace Talvaro
{

// A character's derived stats, including equipment, set bonuses, buffs and passive skills. Attributes are clamped to
// their maximum.
class CharacterDataCache : public StatTotals
{
public:
	int MaxHp = 0;
	int MaxMp = 0;
	int MaxPirodo = 0;
	int MaxFood = 0;
	int MaxWater = 0;
	float AtkSpeed = 0.0f;
	float MoveSpeed = 0.0f;
	float BaseMoveSpeed = 0.0f; // from the class, without bonuses
	float TotalItemWeight = 0.0f;
	std::int16_t TotalItemSlot = 0;
	float LimitItemWeight = 0.0f;
	std::int16_t LimitItemSlot = 0;
	// Imposed by buffs.
	bool DisallowMove = false;
	bool DisallowAttack = false;
	bool DisallowUseSkill = false;
	bool DisallowUseItem = false;
	bool IsHide = false;
	bool MuteFootstepSound = false;

private:
	friend class CharacterDataCacheManager;
	void RebuildStats(ICharacterData &character);
	void RebuildInventoryTotals(ICharacterData &character);
};

// Lazy stat cache, owned by each character. A change sets a dirty flag and the next read rebuilds the cache.
class CharacterDataCacheManager
{
public:
	// Main thread only. A reentrant call during a rebuild sees the partial results.
	static const CharacterDataCache &GetCaches(const ICharacterData &character)
	{
		// Logically const, so that const getters can call it. Rebuilding writes the cache and may add missing weapon
		// sets, so a character may be passed as const but must not be defined const.
		if (character.dirtyState != ICharacterData::DirtyState::Clean)
			MakeCache(const_cast<ICharacterData &>(character));
		return *character.cache;
	}
	// Marks the whole cache dirty. Call from the thread that owns the character.
	static void MarkToMakeCaches(ICharacterData &character) { character.dirtyState = ICharacterData::DirtyState::All; }
	// Marks only the inventory totals dirty, which are much cheaper to rebuild.
	static void MarkInventoryDirty(ICharacterData &character)
	{
		if (character.dirtyState == ICharacterData::DirtyState::Clean)
			character.dirtyState = ICharacterData::DirtyState::Inventory;
	}

	// The slot limit without rebuilding the inventory totals, for use during inventory operations.
	static std::int16_t GetSlotLimit(ICharacterData &character)
	{
		if (character.dirtyState == ICharacterData::DirtyState::All)
			MakeCache(character);
		return character.cache->LimitItemSlot;
	}

private:
	static void MakeCache(ICharacterData &character);
};

}
