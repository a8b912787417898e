/*
 * Rebuilds a character's cached stats when a read finds them dirty. A full rebuild sums the stats
 * first and then asks the gameplay rule for weights and slots, passing it those stats; an
 * inventory change repeats only the second step. Both steps overwrite the same cache object in
 * place.
 */
#include "character/stats/CharacterDataCache.h"

#include <utility>

#include "character/records/CharacterLookups.h"
#include "core/actors/BaseCharacter.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/skills/Buff.h"
#include "core/util/Saturate.h"

namespace Talvaro
{

void CharacterDataCacheManager::MakeCache(ICharacterData &character)
{
	if (!character.cache)
		character.cache = std::make_unique<CharacterDataCache>();
	// Clear the dirty state first: the gameplay rule reads the cache during the rebuild.
	const auto dirtyState = std::exchange(character.dirtyState, ICharacterData::DirtyState::Clean);
	if (dirtyState == ICharacterData::DirtyState::All)
		character.cache->RebuildStats(character);
	character.cache->RebuildInventoryTotals(character);
}

void CharacterDataCache::RebuildStats(ICharacterData &character)
{
	// The maxima and speeds below are taken from the totals written here, so this call comes
	// first.
	GetAllStats(character, *this);
	MaxHp = TruncateToInt(Stats.hp);
	MaxMp = TruncateToInt(Stats.mp);
	MaxPirodo = TruncateToInt(Stats.pirodo);
	MaxFood = TruncateToInt(Stats.food);
	MaxWater = TruncateToInt(Stats.water);
	AtkSpeed = Stats.atkSpeed;
	MoveSpeed = Stats.moveSpeed;
	// Without a database entry the previous BaseMoveSpeed stays.
	if (const BaseCharacter *database = GetDatabase(character))
		BaseMoveSpeed = database->Stats().baseStats.moveSpeed;

	// The loop can only switch flags on, so they are reset here; otherwise an expired buff would
	// leave its restriction behind.
	DisallowMove = DisallowAttack = DisallowUseSkill = DisallowUseItem = IsHide = MuteFootstepSound = false;
	for (const auto &record : character.Buffs())
	{
		const Buff &buff = record->GetBuff();
		DisallowMove |= buff.disallowMove;
		DisallowAttack |= buff.disallowAttack;
		DisallowUseSkill |= buff.disallowUseSkill;
		DisallowUseItem |= buff.disallowUseItem;
		IsHide |= buff.isHide;
		MuteFootstepSound |= buff.muteFootstepSound;
	}
}

void CharacterDataCache::RebuildInventoryTotals(ICharacterData &character)
{
	BaseGameplayRule &rule = *GameInstance::Singleton()->GameplayRule();
	// The copy keeps the rule's argument stable even if one of these calls causes Stats to be
	// rebuilt.
	const CharacterStats stats = Stats;
	TotalItemWeight = rule.GetTotalWeight(character, stats);
	TotalItemSlot = rule.GetTotalSlot(character, stats);
	LimitItemWeight = rule.GetLimitWeight(character, stats);
	LimitItemSlot = rule.GetLimitSlot(character, stats);
}

}
