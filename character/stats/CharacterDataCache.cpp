#include "character/stats/CharacterDataCache.h"

#include <utility>

#include "character/records/CharacterBuff.h"
#include "character/records/CharacterLookups.h"
#include "core/actors/BaseCharacter.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

void CharacterDataCacheManager::MakeCache(ICharacterData &character)
{
	if (!character.cache)
		character.cache = std::make_unique<CharacterDataCache>();
	character.EquipWeapons(); // adds what is missing, which is a change
	// Before anything else: the rule reads the figures while they are being worked out.
	const auto recaching = std::exchange(character.recaching, ICharacterData::Recaching::Nothing);
	if (recaching == ICharacterData::Recaching::All)
		character.cache->MakeAll(character);
	character.cache->MakeBag(character);
}

void CharacterDataCache::MakeAll(ICharacterData &character)
{
	GetAllStats(character, *this);
	MaxHp = static_cast<int>(Stats.hp);
	MaxMp = static_cast<int>(Stats.mp);
	MaxPirodo = static_cast<int>(Stats.pirodo);
	MaxFood = static_cast<int>(Stats.food);
	MaxWater = static_cast<int>(Stats.water);
	AtkSpeed = Stats.atkSpeed;
	MoveSpeed = Stats.moveSpeed;
	if (const BaseCharacter *database = GetDatabase(character))
		BaseMoveSpeed = database->Stats().baseStats.moveSpeed;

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

void CharacterDataCache::MakeBag(ICharacterData &character)
{
	BaseGameplayRule &rule = *GameInstance::Singleton()->GameplayRule();
	const CharacterStats stats = Stats;
	TotalItemWeight = rule.GetTotalWeight(character, stats);
	TotalItemSlot = rule.GetTotalSlot(character, stats);
	LimitItemWeight = rule.GetLimitWeight(character, stats);
	LimitItemSlot = rule.GetLimitSlot(character, stats);
}

}
