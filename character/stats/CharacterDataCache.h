#pragma once

#include <cstdint>

#include "character/records/ICharacterData.h"
#include "character/stats/StatTotals.h"

namespace Talvaro
{

// The figures that follow from a character's data: with equipment, set bonuses, buffs and passive skills.
// No attribute is above its maximum.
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
	float BaseMoveSpeed = 0.0f; // of the class alone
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
	void MakeAll(ICharacterData &character);
	void MakeBag(ICharacterData &character);
};

// Each character keeps its own figures, which end with it. A change only marks them; the next read works them out anew.
class CharacterDataCacheManager
{
public:
	// Main loop only. While the figures are being worked out, reads see what is done so far.
	static const CharacterDataCache &GetCaches(const ICharacterData &character)
	{
		// Logically const, so that const getters can call it. Rebuilding writes the cache and may add missing weapon
		// sets, so a character may be passed as const but must not be defined const.
		if (character.recaching != ICharacterData::Recaching::Nothing)
			MakeCache(const_cast<ICharacterData &>(character));
		return *character.cache;
	}
	// From the thread that owns the character.
	static void MarkToMakeCaches(ICharacterData &character) { character.recaching = ICharacterData::Recaching::All; }
	// The same when nothing but the bag has changed, which is much less work.
	static void MarkBag(ICharacterData &character)
	{
		if (character.recaching == ICharacterData::Recaching::Nothing)
			character.recaching = ICharacterData::Recaching::Bag;
	}

	// For operations on the bag: without counting its content first.
	static std::int16_t GetSlotLimit(ICharacterData &character)
	{
		if (character.recaching == ICharacterData::Recaching::All)
			MakeCache(character);
		return character.cache->LimitItemSlot;
	}

private:
	static void MakeCache(ICharacterData &character);
};

}
