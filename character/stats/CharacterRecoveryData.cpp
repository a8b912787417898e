#include "character/stats/CharacterRecoveryData.h"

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
	const int whole = TruncateToInt(amount);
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
	void Change(int amount, int displayedAmount) const
	{
		(character.*set)(SaturatingAdd(Get(), amount));
		character.RequestCombatAmount(combatTextType, displayedAmount);
	}

	void Recover(float &recovering, bool canRecover) const
	{
		if (!canRecover)
			recovering = 0.0f;
		else if (recovering >= 1.0f)
		{
			const int amount = ExtractIntegerPart(recovering);
			Change(amount, amount);
		}
	}

	void Decrease(float &decreasing) const
	{
		if (Get() <= 0)
			decreasing = 0.0f;
		else if (decreasing >= 1.0f)
		{
			const int amount = ExtractIntegerPart(decreasing);
			Change(-amount, amount);
		}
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

	hp.Recover(recoveryingHp, hp.Get() < maxHp);
	if (hp.Get() <= 0)
		decreasingHp = 0.0f;
	else if (decreasingHp >= 1.0f)
	{
		const int amount = ExtractIntegerPart(decreasingHp);
		character.SetCurrentHp(character.CurrentHp() - amount);
		character.ReceivedDamage(causer, CombatAmountType::NormalDamage, amount);
	}
	mp.Recover(recoveryingMp, mp.Get() < maxMp);
	mp.Decrease(decreasingMp);
	// Fatigue still rises at its maximum, and a decrease of either sign lowers it.
	pirodo.Recover(recoveryingPirodo, pirodo.Get() <= maxPirodo);
	if (pirodo.Get() > 0 && decreasingPirodo <= -1.0f)
	{
		const int amount = ExtractIntegerPart(decreasingPirodo);
		pirodo.Change(amount, amount);
	}
	else
		pirodo.Decrease(decreasingPirodo);
	food.Recover(recoveryingFood, food.Get() < maxFood);
	food.Decrease(decreasingFood);
	water.Recover(recoveryingWater, water.Get() < maxWater);
	water.Decrease(decreasingWater);

	for (const Vital &value : {hp, mp, pirodo, food, water})
		if (value.Get() < 0)
			(character.*value.set)(0);
}

}
