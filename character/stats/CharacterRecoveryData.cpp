#include "character/stats/CharacterRecoveryData.h"

#include "character/stats/CharacterDataCache.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/rules/CombatAmountType.h"

namespace Talvaro
{

namespace
{

// The whole points that have come together; the rest stays.
int TakeWholePart(float &amount)
{
	const int whole = static_cast<int>(amount);
	amount -= static_cast<float>(whole);
	return whole;
}

// One of the character's current values, and what shows a change of it.
struct Value
{
	ICharacterEntity &character;
	std::int32_t (ICharacterData::*get)() const;
	void (ICharacterData::*set)(std::int32_t);
	CombatAmountType shownAs;

	int Get() const { return (character.*get)(); }
	void Change(int amount, int shownAmount) const
	{
		(character.*set)(Get() + amount);
		character.RequestCombatAmount(shownAs, shownAmount);
	}

	void Recover(float &recovering, bool hasRoom) const
	{
		if (!hasRoom)
			recovering = 0.0f;
		else if (recovering >= 1.0f)
		{
			const int amount = TakeWholePart(recovering);
			Change(amount, amount);
		}
	}

	void Decrease(float &decreasing) const
	{
		if (Get() <= 0)
			decreasing = 0.0f;
		else if (decreasing >= 1.0f)
		{
			const int amount = TakeWholePart(decreasing);
			Change(-amount, amount);
		}
	}
};

}

void CharacterRecoveryData::Apply(ICharacterEntity &character, IGameEntity *causer)
{
	const Value hp{character, &ICharacterData::CurrentHp, &ICharacterData::SetCurrentHp, CombatAmountType::HpRecovery};
	const Value mp{character, &ICharacterData::CurrentMp, &ICharacterData::SetCurrentMp, CombatAmountType::MpRecovery};
	const Value pirodo{character, &ICharacterData::CurrentPirodo, &ICharacterData::SetCurrentPirodo,
					   CombatAmountType::PirodoRecovery};
	const Value food{character, &ICharacterData::CurrentFood, &ICharacterData::SetCurrentFood,
					 CombatAmountType::FoodRecovery};
	const Value water{character, &ICharacterData::CurrentWater, &ICharacterData::SetCurrentWater,
					  CombatAmountType::WaterRecovery};
	// A copy: what hears of the changes may read the figures anew.
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(character);
	const int maxHp = cache.MaxHp, maxMp = cache.MaxMp, maxPirodo = cache.MaxPirodo, maxFood = cache.MaxFood,
			  maxWater = cache.MaxWater;

	hp.Recover(recoveryingHp, hp.Get() < maxHp);
	if (hp.Get() <= 0)
		decreasingHp = 0.0f;
	else if (decreasingHp >= 1.0f)
	{
		const int amount = TakeWholePart(decreasingHp);
		character.SetCurrentHp(character.CurrentHp() - amount);
		character.ReceivedDamage(causer, CombatAmountType::NormalDamage, amount);
	}
	mp.Recover(recoveryingMp, mp.Get() < maxMp);
	mp.Decrease(decreasingMp);
	// Fatigue still rises at its maximum, and a decrease of either sign lowers it.
	pirodo.Recover(recoveryingPirodo, pirodo.Get() <= maxPirodo);
	if (pirodo.Get() > 0 && decreasingPirodo <= -1.0f)
	{
		const int amount = TakeWholePart(decreasingPirodo);
		pirodo.Change(amount, amount);
	}
	else
		pirodo.Decrease(decreasingPirodo);
	food.Recover(recoveryingFood, food.Get() < maxFood);
	food.Decrease(decreasingFood);
	water.Recover(recoveryingWater, water.Get() < maxWater);
	water.Decrease(decreasingWater);

	for (const Value &value : {hp, mp, pirodo, food, water})
		if (value.Get() < 0)
			(character.*value.set)(0);
}

}
