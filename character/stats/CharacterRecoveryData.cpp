/*
 * Turns fractional recovery and drain into whole points on a character's vitals. Each accumulator
 * gives up its integer part, which is limited to the room left in the vital, and keeps the
 * fraction for the next call. Recovery of a vital runs before its drain, and health drain goes
 * through the damage path instead of the plain change.
 */
#include "character/stats/CharacterRecoveryData.h"

#include <algorithm>
#include <cmath>

#include "character/stats/CharacterDataCache.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/rules/CombatAmountType.h"
#include "core/util/Saturate.h"

namespace Talvaro
{

namespace
{

// Returns the integer part and leaves the fraction in `amount`.
int ExtractIntegerPart(float &amount)
{
	constexpr float RoundingError = 0.001f; // of a whole number that is earned in many fractions
	// 2.75 returns 2 and leaves 0.75, while 0.9995 returns 1 and leaves -0.0005, which later
	// additions make up. A negative amount returns 0 and stays as it is.
	const int whole = std::max(TruncateToInt(amount + RoundingError), 0);
	amount -= static_cast<float>(whole);
	return whole;
}

// Accessors for one vital (hp, mp, fatigue, food or water), and the combat text type for its changes.
struct Vital
{
	ICharacterEntity &character;
	std::int32_t (ICharacterData::*get)() const;
	void (ICharacterData::*set)(std::int32_t);
	CombatAmountType combatTextType;

	int Get() const { return (character.*get)(); }
	void Change(int amount) const
	{
		if (amount == 0)
			return;
		(character.*set)(Get() + amount);
		character.RequestCombatAmount(combatTextType, amount);
	}

	void Recover(float &recovering, int maximum) const
	{
		// At the maximum the stored points are dropped, so they cannot refill a later loss at
		// once. Below it, 8.5 points at 95 of 100 add 5 and leave 0.5; the surplus 3 are not kept.
		if (Get() >= maximum)
			recovering = 0.0f;
		else
			Change(std::min(ExtractIntegerPart(recovering), maximum - Get()));
	}

	void Decrease(float &decreasing) const
	{
		if (Get() <= 0)
			decreasing = 0.0f;
		else
			Change(-std::min(ExtractIntegerPart(decreasing), Get()));
	}
};

}

void CharacterRecoveryData::Apply(ICharacterEntity &character, IGameEntity *causer)
{
	const Vital hp{character, &ICharacterData::CurrentHp, &ICharacterData::SetCurrentHp, CombatAmountType::HpRecovery};
	const Vital mp{character, &ICharacterData::CurrentMp, &ICharacterData::SetCurrentMp, CombatAmountType::MpRecovery};
	const Vital pirodo{character, &ICharacterData::CurrentPirodo, &ICharacterData::SetCurrentPirodo,
					   CombatAmountType::PirodoRecovery};
	const Vital food{character, &ICharacterData::CurrentFood, &ICharacterData::SetCurrentFood,
					 CombatAmountType::FoodRecovery};
	const Vital water{character, &ICharacterData::CurrentWater, &ICharacterData::SetCurrentWater,
					  CombatAmountType::WaterRecovery};
	// Copy the maxima: change listeners may rebuild the cache.
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(character);
	const int maxHp = cache.MaxHp, maxMp = cache.MaxMp, maxPirodo = cache.MaxPirodo, maxFood = cache.MaxFood,
			  maxWater = cache.MaxWater;

	hp.Recover(recoveryingHp, maxHp);
	if (hp.Get() <= 0)
		decreasingHp = 0.0f;
	else if (const int damage = ExtractIntegerPart(decreasingHp))
	{
		// Health is lowered before the damage is reported, and the report carries the full amount:
		// 5 damage at 3 health sets 0 and reports 5.
		character.SetCurrentHp(std::max(character.CurrentHp() - damage, 0));
		character.ReceivedDamage(causer, CombatAmountType::NormalDamage, damage);
	}
	mp.Recover(recoveryingMp, maxMp);
	mp.Decrease(decreasingMp);
	pirodo.Recover(recoveryingPirodo, maxPirodo);
	float loweringPirodo = std::abs(decreasingPirodo); // either sign lowers it
	pirodo.Decrease(loweringPirodo);
	// Restores the sign, so that further additions of the same sign keep building up: -1.25 lowers
	// the vital by 1 and stores -0.25.
	decreasingPirodo = std::copysign(loweringPirodo, decreasingPirodo);
	food.Recover(recoveryingFood, maxFood);
	food.Decrease(decreasingFood);
	water.Recover(recoveryingWater, maxWater);
	water.Decrease(decreasingWater);
}

}
