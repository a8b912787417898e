/*
 * Turns cached character stats and tunable fields into the default results for combat, survival,
 * leveling, durability and payments. The chance, damage and per-second functions only compute a
 * number, while the reward, durability, payment and fall functions change the character. RewardExp
 * and RewardCurrencies both take their amounts from GetGivenReward, so the guild bonus and the
 * rules on who may receive something are applied in one place. Durability loss runs from the
 * CombatAmountType of a hit to separate weapon, shield and armor amounts, and then to
 * DecreaseDurability, which reports whether the item must be removed.
 */
#include "core/rules/DefaultGameplayRule.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/EquipWeapons.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/social/GuildData.h"
#include "character/stats/CharacterDataCache.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/MovementState.h"
#include "core/actors/Quest.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/ICharacterSession.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemCraft.h"
#include "core/items/ItemRefine.h"
#include "core/rules/CombatAmountType.h"
#include "core/rules/DamageElement.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

namespace
{

const CharacterDataCache &CacheOf(ICharacterData &character)
{
	return CharacterDataCacheManager::GetCaches(character);
}

// Accepts null and returns null for it, so callers with an optional character need no check of
// their own.
const IMonsterCharacterEntity *AsMonster(ICharacterEntity *character)
{
	return character ? character->AsMonster() : nullptr;
}

bool IsMonster(ICharacterEntity &character)
{
	return AsMonster(&character) != nullptr;
}

// No combat roll is guaranteed to succeed or to fail.
float ClampChance(float chance)
{
	return std::clamp(chance, 0.05f, 0.95f);
}

// The sum is made in 64 bits and then limited to the 32-bit range, so a large sale stops at the
// maximum instead of wrapping to a negative balance. The balance isn't checked here.
void ChangeGold(IPlayerCharacterData &character, std::int64_t change)
{
	character.SetGold(Saturate<std::int32_t>(character.Gold() + change));
}

// Widens before multiplying: a price of 2,000,000 times 2,000 pieces is 4,000,000,000, which
// doesn't fit in 32 bits.
std::int64_t PriceOf(int price, std::int16_t amount)
{
	return std::int64_t{price} * amount;
}

// Adds the guild's bonus to a reward. The percentage depends on how the reward was earned.
std::int64_t WithGuildBonus(const IPlayerCharacterData *player, std::int64_t amount, RewardGivenType rewardGivenType,
							float GuildData::*killBonus, float GuildData::*shareBonus)
{
	// Three things must hold for a bonus: the receiver is a player, the player has a guild (id 0
	// means none), and the current session knows that guild. Otherwise the amount passes through
	// unchanged.
	ICharacterSession *session = player && player->GuildId() != 0 ? ICharacterSession::Current() : nullptr;
	const GuildData *guild = session ? session->TryGetGuild(player->GuildId()) : nullptr;
	if (!guild)
		return amount;
	// Quest and harvest rewards match neither branch and keep a bonus of 0.
	float percentage = 0.0f;
	if (rewardGivenType == RewardGivenType::KillMonster)
		percentage = guild->*killBonus;
	else if (rewardGivenType == RewardGivenType::PartyShare)
		percentage = guild->*shareBonus;
	// The percentage is in whole percent and the bonus is truncated: 15 percent of 50 is 7.5, so
	// 57 are given.
	return amount + TruncateToInt(percentage * static_cast<float>(amount) * 0.01f);
}
}

void DefaultGameplayRule::Describe(ClassInfo<DefaultGameplayRule> &c)
{
	c.Base<BaseGameplayRule>();
	// Tunable fields are listed here by hand, so a new one must be added to be part of the class
	// description.
	c.Fields<
		&DefaultGameplayRule::increaseStatPointEachLevel, &DefaultGameplayRule::increaseSkillPointEachLevel,
		&DefaultGameplayRule::expLostPercentageWhenDeath, &DefaultGameplayRule::moveSpeedRateWhileSprinting,
		&DefaultGameplayRule::moveSpeedRateWhileCrouching, &DefaultGameplayRule::moveSpeedRateWhileCrawling,
		&DefaultGameplayRule::moveSpeedRateWhileSwimming, &DefaultGameplayRule::hungryWhenFoodLowerThan,
		&DefaultGameplayRule::thirstyWhenWaterLowerThan, &DefaultGameplayRule::foodDecreasePerSeconds,
		&DefaultGameplayRule::waterDecreasePerSeconds, &DefaultGameplayRule::hpRecoveryRatePerSeconds,
		&DefaultGameplayRule::mpRecoveryRatePerSeconds, &DefaultGameplayRule::mpDecreaseRatePerSecondsWhenHungry,
		&DefaultGameplayRule::hpDecreaseRatePerSecondsWhenNoMp, &DefaultGameplayRule::normalDecreaseWeaponDurability,
		&DefaultGameplayRule::normalDecreaseShieldDurability, &DefaultGameplayRule::normalDecreaseArmorDurability,
		&DefaultGameplayRule::blockedDecreaseWeaponDurability, &DefaultGameplayRule::blockedDecreaseShieldDurability,
		&DefaultGameplayRule::blockedDecreaseArmorDurability, &DefaultGameplayRule::criticalDecreaseWeaponDurability,
		&DefaultGameplayRule::criticalDecreaseShieldDurability, &DefaultGameplayRule::criticalDecreaseArmorDurability,
		&DefaultGameplayRule::missDecreaseWeaponDurability, &DefaultGameplayRule::missDecreaseShieldDurability,
		&DefaultGameplayRule::missDecreaseArmorDurability, &DefaultGameplayRule::fallDamageMinDistance,
		&DefaultGameplayRule::fallDamageMaxDistance, &DefaultGameplayRule::recoverHpWhenLevelUp,
		&DefaultGameplayRule::recoverMpWhenLevelUp, &DefaultGameplayRule::recoverFoodWhenLevelUp,
		&DefaultGameplayRule::recoverWaterWhenLevelUp, &DefaultGameplayRule::recoverPirodoWhenLevelUp>();
}

void SimpleGameplayRule::Describe(ClassInfo<SimpleGameplayRule> &c)
{
	c.Base<DefaultGameplayRule>();
}

// With accuracy 50 and evasion 150 the chance is 100 / 200 = 0.5. Equal values give 1, which the
// clamp lowers to 0.95.
float DefaultGameplayRule::GetHitChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver)
{
	const float accuracy = CacheOf(attacker).Stats.accuracy;
	const float evasion = CacheOf(damageReceiver).Stats.evasion;
	if (accuracy == 0.0f || evasion <= 0.0f) // debuffs can take more than there is
		return 0.95f;
	// Evasion is above 0 here, so the divisor is too. Negative accuracy counts as 0 in the divisor
	// but keeps the numerator negative, which ends at the lower limit of 0.05.
	return ClampChance(2.0f * accuracy / (std::max(accuracy, 0.0f) + evasion));
}

float DefaultGameplayRule::GetCriticalChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver)
{
	return ClampChance(CacheOf(attacker).Stats.criRate);
}

// The rate is the whole multiplier and not an added bonus: 1.5 turns 100 damage into 150, and a
// rate below 1 would make a critical hit weaker than a normal one.
float DefaultGameplayRule::GetCriticalDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage)
{
	return CacheOf(attacker).Stats.criDmgRate * damage;
}

float DefaultGameplayRule::GetBlockChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver)
{
	return ClampChance(CacheOf(damageReceiver).Stats.blockRate);
}

// The blocked share goes through the same clamp as the chances, so a block removes between 5 and
// 95 percent. A rate of 0.3 leaves 70 of 100 damage, and a rate of 0 still takes 5 off.
float DefaultGameplayRule::GetBlockDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage)
{
	return damage - ClampChance(CacheOf(damageReceiver).Stats.blockDmgRate) * damage;
}

// Resistance removes a share of the damage first, then armor divides the rest. For 100 damage,
// resistance 0.25 and armor 50, that is 75 * 100 / 150 = 50. Armor 0 changes nothing, and armor
// 100 halves the damage.
float DefaultGameplayRule::GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount,
														const DamageElement *damageElement)
{
	if (!damageElement)
		damageElement = GameInstance::Singleton()->DefaultDamageElement();
	const CharacterDataCache &cache = CacheOf(damageReceiver);
	// Only the upper end is capped. A negative resistance stays as it is and increases the damage.
	const float resistance = std::min(cache.Resistances.Get(damageElement), damageElement->maxResistanceAmount);
	// Debuffs can make armor negative; -100 would divide by zero.
	const float armor = std::max(cache.Armors.Get(damageElement), -99.0f);
	// With armor at its floor of -99 the divisor is 1, so damage grows at most a hundredfold
	// through armor.
	return (damageAmount - resistance * damageAmount) * 100.0f / (armor + 100.0f);
}

float DefaultGameplayRule::GetRecoveryHpPerSeconds(ICharacterEntity &character)
{
	const CharacterDataCache &cache = CacheOf(character);
	const auto maxHp = static_cast<float>(cache.MaxHp);
	// Monsters skip the hunger, thirst and MP conditions. The root makes big monsters recover a
	// larger share of their HP: the factor is 1 at 1000 maximum HP and 2 at 4000.
	if (IsMonster(character))
		return hpRecoveryRatePerSeconds * maxHp * std::sqrt(std::max(maxHp, 0.0f) * 0.001f);
	if (IsHungry(character) || IsThirsty(character))
		return 0.0f;
	// HP recovery stops once MP is at 20 percent of the maximum or less, so a character with 100
	// maximum MP needs more than 20.
	if (static_cast<float>(cache.MaxMp) * 0.2f >= static_cast<float>(character.CurrentMp()))
		return 0.0f;
	return hpRecoveryRatePerSeconds * maxHp;
}

float DefaultGameplayRule::GetRecoveryMpPerSeconds(ICharacterEntity &character)
{
	// Either condition alone stops the recovery, whereas the MP drain of GetDecreasingMpPerSeconds
	// needs both.
	if (IsThirsty(character) || IsHungry(character))
		return 0.0f;
	return mpRecoveryRatePerSeconds * static_cast<float>(CacheOf(character).MaxMp);
}

float DefaultGameplayRule::GetRecoveryPirodoPerSeconds(ICharacterEntity &character)
{
	const MovementState state = character.GetMovementState();
	// Being under water takes precedence over moving forward, so the two rates don't add up. These
	// are flat points, not shares of a maximum.
	return Has(state, MovementState::IsUnderWater) ? 1.0f : Has(state, MovementState::Forward) ? 0.5f : 0.0f;
}

float DefaultGameplayRule::GetDecreasingHpPerSeconds(ICharacterEntity &character)
{
	if (IsMonster(character))
		return 0.0f;
	const CharacterDataCache &cache = CacheOf(character);
	// One loss unit is a share of maximum HP. The two causes below are independent, so a character
	// that meets both loses twice as much.
	const float loss = hpDecreaseRatePerSecondsWhenNoMp * static_cast<float>(cache.MaxHp);
	float result = 0.0f;
	// All three values must be down to 1 or less; running out of just one of them costs no HP.
	if (character.CurrentWater() <= 1 && character.CurrentFood() <= 1 && character.CurrentMp() <= 1)
		result += loss;
	// Pirodo works the other way round from the other values: the harm comes at the maximum, not
	// at zero.
	if (character.CurrentPirodo() >= cache.MaxPirodo)
		result += loss;
	return result;
}

float DefaultGameplayRule::GetDecreasingMpPerSeconds(ICharacterEntity &character)
{
	if (IsMonster(character))
		return 0.0f;
	// The first matching state decides, so a hungry and thirsty character that moves forward loses
	// the flat 0.5 and not the hunger rate on top.
	const MovementState state = character.GetMovementState();
	if (Has(state, MovementState::IsUnderWater))
		return 1.0f;
	if (Has(state, MovementState::Forward))
		return 0.5f;
	if (IsHungry(character) && IsThirsty(character))
		return mpDecreaseRatePerSecondsWhenHungry * static_cast<float>(CacheOf(character).MaxMp);
	return 0.0f;
}

float DefaultGameplayRule::GetDecreasingPirodoPerSeconds(ICharacterEntity &character)
{
	// Has is given both flags at once here, while GetRecoveryPirodoPerSeconds tests them one by
	// one.
	const bool isMoving = Has(character.GetMovementState(), MovementState::IsUnderWater | MovementState::Forward);
	return isMoving ? 0.0f : 0.2f;
}

// The drain is a share of maximum HP for food and of maximum MP for water, so it grows with the
// character's stats.
float DefaultGameplayRule::GetDecreasingFoodPerSeconds(ICharacterEntity &character)
{
	return IsMonster(character) ? 0.0f : foodDecreasePerSeconds * static_cast<float>(CacheOf(character).MaxHp);
}

float DefaultGameplayRule::GetDecreasingWaterPerSeconds(ICharacterEntity &character)
{
	return IsMonster(character) ? 0.0f : waterDecreasePerSeconds * static_cast<float>(CacheOf(character).MaxMp);
}

float DefaultGameplayRule::GetExpLostPercentageWhenDeath(ICharacterEntity *character)
{
	// A null character counts as no monster and gets the configured percentage.
	return AsMonster(character) ? 0.0f : expLostPercentageWhenDeath;
}

float DefaultGameplayRule::GetTotalWeight(ICharacterData &character, const CharacterStats &stats)
{
	float total = GetTotalItemWeight(character.EquipItems()) + GetTotalItemWeight(character.NonEquipItems());
	const EquipWeapons &weapons = *character.GetEquipWeapons();
	// Held items aren't part of the EquipItems list, so their weight is added separately. The
	// empty-slot test must come before the item is dereferenced.
	for (const auto *hand : {&weapons.rightHand, &weapons.leftHand})
		if (!IsEmptySlot(*hand))
			total += (*hand)->GetItem()->Weight();
	return total;
}

float DefaultGameplayRule::GetLimitWeight(ICharacterData &character, const CharacterStats &stats)
{
	return stats.weightLimit;
}

// Only carried items take up slots; worn and held ones don't count.
std::int16_t DefaultGameplayRule::GetTotalSlot(ICharacterData &character, const CharacterStats &stats)
{
	return GetTotalItemSlot(character.NonEquipItems());
}

std::int16_t DefaultGameplayRule::GetLimitSlot(ICharacterData &character, const CharacterStats &stats)
{
	// The fraction is dropped after the character's own limit and the game-wide base are added,
	// not before.
	return static_cast<std::int16_t>(TruncateToInt(stats.slotLimit + GameInstance::Singleton()->baseSlotLimit));
}

// A food decrease rate of 0 switches hunger off altogether, so recovery isn't blocked in a game
// that doesn't use food. IsThirsty does the same for water.
bool DefaultGameplayRule::IsHungry(ICharacterEntity &character)
{
	return foodDecreasePerSeconds > 0.0f && character.CurrentFood() < hungryWhenFoodLowerThan;
}

bool DefaultGameplayRule::IsThirsty(ICharacterEntity &character)
{
	return waterDecreasePerSeconds > 0.0f && character.CurrentWater() < thirstyWhenWaterLowerThan;
}

bool DefaultGameplayRule::RewardExp(ICharacterEntity &character, const Reward &reward, float multiplier,
									RewardGivenType rewardGivenType)
{
	// Among monsters only pets learn. Other summons and plain monsters leave here untouched.
	if (const auto *monster = AsMonster(&character); monster && monster->GetSummonType() != SummonType::Pet)
		return false;
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	int nextLevelExp = GetNextLevelExp(character);
	// A value below 1 means there is no further level. Stored exp is cleared, and the loop below
	// must not start with it, since subtracting 0 would never bring exp under the threshold.
	if (nextLevelExp < 1)
	{
		character.SetExp(0);
		return false;
	}
	// The addition saturates, so a huge reward can't wrap to negative exp.
	int exp = SaturatingAdd(character.Exp(), GetGivenReward(character, reward, multiplier, rewardGivenType).exp);
	if (exp < nextLevelExp)
	{
		character.SetExp(exp);
		return false;
	}
	// One reward can bring several levels, with the surplus carried over. If the levels need 100
	// and then 120, 250 exp leaves 150 and then 30, two levels higher.
	while (exp >= nextLevelExp)
	{
		exp -= nextLevelExp;
		character.SetLevel(static_cast<std::int16_t>(character.Level() + 1));
		// Points go to players only; a pet gains just the level.
		if (player)
		{
			player->SetStatPoint(Saturate<std::int16_t>(player->StatPoint() + increaseStatPointEachLevel));
			player->SetSkillPoint(Saturate<std::int16_t>(player->SkillPoint() + increaseSkillPointEachLevel));
		}
		// Must follow SetLevel, because the requirement is looked up for the level just reached.
		nextLevelExp = GetNextLevelExp(character);
		if (nextLevelExp < 1)
		{
			// The last level was reached, so the surplus is discarded, matching the early exit
			// above.
			exp = 0;
			break;
		}
	}
	character.SetExp(exp);

	CharacterDataCacheManager::MarkToMakeCaches(character); // the maximum values depend on the level
	if (recoverHpWhenLevelUp && !character.IsDead())        // a summon can earn a level for a dead player
		character.SetCurrentHp(CacheOf(character).MaxHp);
	if (recoverMpWhenLevelUp)
		character.SetCurrentMp(CacheOf(character).MaxMp);
	if (recoverFoodWhenLevelUp)
		character.SetCurrentFood(CacheOf(character).MaxFood);
	if (recoverWaterWhenLevelUp)
		character.SetCurrentWater(CacheOf(character).MaxWater);
	// Zero is the rested end of this value, so recovery here means clearing it and not filling it.
	if (recoverPirodoWhenLevelUp)
		character.SetCurrentPirodo(0);
	return true;
}

void DefaultGameplayRule::RewardCurrencies(ICharacterEntity &character, const Reward &reward, float multiplier,
										   RewardGivenType rewardGivenType)
{
	if (auto *player = dynamic_cast<IPlayerCharacterData *>(&character))
		player->SetUserCash(
			SaturatingAdd(player->UserCash(), GetGivenReward(character, reward, multiplier, rewardGivenType).gold));
}

Reward DefaultGameplayRule::GetGivenReward(ICharacterEntity &character, const Reward &reward, float multiplier,
										   RewardGivenType rewardGivenType)
{
	const auto *monster = AsMonster(&character);
	const auto *player = monster ? nullptr : dynamic_cast<IPlayerCharacterData *>(&character);
	// Repeats the conditions under which RewardExp accepts exp, so the result is 0 for a character
	// that can't use it. The two places must be changed together.
	const bool canLearn = (!monster || monster->GetSummonType() == SummonType::Pet) && GetNextLevelExp(character) >= 1;
	// The multiplier and its rounding come first and the guild bonus is taken from the rounded
	// amount: 15 exp times 0.5 gives 8, and a 50 percent bonus makes it 12.
	const Reward part = BaseGameplayRule::GetGivenReward(character, reward, multiplier, rewardGivenType);
	const auto give = [&](bool isGiven, int amount, float GuildData::*killBonus, float GuildData::*shareBonus)
	{ return isGiven ? Saturate<int>(WithGuildBonus(player, amount, rewardGivenType, killBonus, shareBonus)) : 0; };
	// Exp and gold have separate conditions: a pet can get exp but no gold, and a player without a
	// next level gets gold but no exp. The guild bonus applies to players only, since the player
	// pointer is null for monsters.
	return {
		give(canLearn, part.exp, &GuildData::IncreaseExpGainPercentage, &GuildData::IncreaseShareExpGainPercentage),
		give(player, part.gold, &GuildData::IncreaseGoldGainPercentage, &GuildData::IncreaseShareGoldGainPercentage)};
}

// The rate is all or nothing: an item works fully until it is down to 0.1 percent of its
// durability. A maximum of 0 or less means the item doesn't wear, and testing that first also
// avoids the division by zero.
float DefaultGameplayRule::GetEquipmentStatsRate(const CharacterItem &characterItem)
{
	const float maxDurability = characterItem.GetMaxDurability();
	return maxDurability <= 0.0f || characterItem.durability / maxDurability > 0.001f ? 1.0f : 0.0f;
}

void DefaultGameplayRule::OnCharacterReceivedDamage(ICharacterEntity *attacker, ICharacterEntity &damageReceiver,
													CombatAmountType combatAmountType, int damage)
{
	const DurabilityLoss loss = GetDecreaseDurabilityAmount(combatAmountType);
	// Damage without an attacker still wears down the receiver's shield and armor.
	if (attacker)
		DecreaseEquipWeaponsDurability(*attacker, loss.weapon);
	DecreaseEquipShieldsDurability(damageReceiver, loss.shield);
	DecreaseEquipItemsDurability(damageReceiver, loss.armor);
}

void DefaultGameplayRule::OnHarvestableReceivedDamage(ICharacterEntity &attacker, IGameEntity &harvestable,
													  CombatAmountType combatAmountType, int damage)
{
	DecreaseEquipWeaponsDurability(attacker, GetDecreaseDurabilityAmount(combatAmountType).weapon);
}

void DefaultGameplayRule::OnUseSkill(ICharacterEntity &character)
{
	// A skill costs a fixed point of weapon durability, independent of the configured hit losses.
	DecreaseEquipWeaponsDurability(character, 1.0f);
}

// A balance equal to the price is enough. The product is made in 64 bits, so a large amount can't
// wrap into a low price.
bool DefaultGameplayRule::CurrenciesEnoughToBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
													std::int16_t amount)
{
	// The amount comes from a client: a negative one would pay out.
	return amount >= 1 && character.Gold() >= PriceOf(sellItem.sellPrice, amount);
}

void DefaultGameplayRule::DecreaseCurrenciesWhenBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
														std::int16_t amount)
{
	ChangeGold(character, -PriceOf(sellItem.sellPrice, amount));
}

void DefaultGameplayRule::IncreaseCurrenciesWhenSellItem(IPlayerCharacterData &character, const BaseItem &item,
														 std::int16_t amount)
{
	ChangeGold(character, PriceOf(item.SellPrice(), amount));
}

bool DefaultGameplayRule::CurrenciesEnoughToRefineItem(IPlayerCharacterData &character,
													   const ItemRefineLevel &refineLevel)
{
	return character.Gold() >= refineLevel.requireGold;
}

void DefaultGameplayRule::DecreaseCurrenciesWhenRefineItem(IPlayerCharacterData &character,
														   const ItemRefineLevel &refineLevel)
{
	// Widened before the minus sign, because negating the lowest 32-bit value would overflow. The
	// debits below do the same.
	ChangeGold(character, -std::int64_t{refineLevel.requireGold});
}

bool DefaultGameplayRule::CurrenciesEnoughToRepairItem(IPlayerCharacterData &character,
													   const ItemRepairPrice &repairPrice)
{
	return character.Gold() >= repairPrice.requireGold;
}

void DefaultGameplayRule::DecreaseCurrenciesWhenRepairItem(IPlayerCharacterData &character,
														   const ItemRepairPrice &repairPrice)
{
	ChangeGold(character, -std::int64_t{repairPrice.requireGold});
}

bool DefaultGameplayRule::CurrenciesEnoughToCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft)
{
	return character.Gold() >= itemCraft.requireGold;
}

void DefaultGameplayRule::DecreaseCurrenciesWhenCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft)
{
	ChangeGold(character, -std::int64_t{itemCraft.requireGold});
}

bool DefaultGameplayRule::CurrenciesEnoughToCreateGuild(IPlayerCharacterData &character,
														const SocialSystemSetting &setting)
{
	return character.Gold() >= setting.createGuildRequiredGold;
}

void DefaultGameplayRule::DecreaseCurrenciesWhenCreateGuild(IPlayerCharacterData &character,
															const SocialSystemSetting &setting)
{
	ChangeGold(character, -std::int64_t{setting.createGuildRequiredGold});
}

Reward DefaultGameplayRule::MakeMonsterReward(const MonsterCharacter &monster)
{
	// Exp is drawn in its own statement, ahead of gold, so the order of the two draws is plain.
	const int exp = monster.RandomExp();
	return {exp, monster.RandomGold()};
}

Reward DefaultGameplayRule::MakeQuestReward(const Quest &quest)
{
	return {quest.rewardExp, quest.rewardGold};
}

void DefaultGameplayRule::ApplyFallDamage(ICharacterEntity &character, Vector3 lastGroundedPosition)
{
	const float distance = lastGroundedPosition.y - character.MovementTransform().Position().y;
	// The first test matters when the minimum distance is 0 or negative: landing at the same
	// height or higher must not hurt or heal.
	if (distance <= 0.0f || distance < fallDamageMinDistance)
		return;
	// Without a range between the two distances, every damaging fall takes all.
	const float range = fallDamageMaxDistance - fallDamageMinDistance;
	const int maxHp = std::max(CacheOf(character).MaxHp, 0);
	// Damage rises in a straight line from the minimum distance. With limits of 5 and 20 and 300
	// maximum HP, a fall of 8 costs 3 * 300 / 15 = 60. Beyond the maximum distance it exceeds
	// maximum HP.
	const int damage =
		range > 0.0f ? TruncateToInt((distance - fallDamageMinDistance) * static_cast<float>(maxHp) / range) : maxHp;
	// HP is lowered before ReceivedDamage is called, so anything that reacts to the hit sees the
	// new value. The subtraction runs in 64 bits to rule out overflow.
	character.SetCurrentHp(Saturate<std::int32_t>(std::int64_t{character.CurrentHp()} - damage));
	character.ReceivedDamage(nullptr, CombatAmountType::NormalDamage, damage);
	if (character.CurrentHp() <= 0)
		character.ValidateRecovery(&character);
}

DefaultGameplayRule::DurabilityLoss DefaultGameplayRule::GetDecreaseDurabilityAmount(CombatAmountType type) const
{
	switch (type)
	{
	case CombatAmountType::Miss:
		return {missDecreaseWeaponDurability, missDecreaseShieldDurability, missDecreaseArmorDurability};
	case CombatAmountType::CriticalDamage:
		return {criticalDecreaseWeaponDurability, criticalDecreaseShieldDurability, criticalDecreaseArmorDurability};
	case CombatAmountType::BlockedDamage:
		return {blockedDecreaseWeaponDurability, blockedDecreaseShieldDurability, blockedDecreaseArmorDurability};
	// Covers normal damage and also the recovery types, which have no losses of their own.
	default:
		return {normalDecreaseWeaponDurability, normalDecreaseShieldDurability, normalDecreaseArmorDurability};
	}
}

namespace
{

// Decreases the durability of the held items that satisfy `matches`, and syncs the weapon set if it changed.
template <class F> void DecreaseHandsDurability(ICharacterEntity &character, float amount, F &&matches)
{
	// Zero means no wear for this kind of hit, and a negative amount must not repair the item.
	if (amount <= 0.0f)
		return;
	const Shared<EquipWeapons> weapons = character.GetEquipWeapons();
	bool isChanged = false;
	for (Shared<CharacterItem> *hand : {&weapons->rightHand, &weapons->leftHand})
	{
		// The order matters: the slot must be known to be filled before the item is passed to
		// matches. Items with no maximum durability don't wear.
		if (IsEmptySlot(*hand) || !matches(**hand) || (*hand)->GetMaxDurability() <= 0.0f)
			continue;
		// A destroyed item is replaced by the shared empty item, so the hand never holds null
		// afterwards.
		if (DefaultGameplayRule::DecreaseDurability(**hand, amount))
			*hand = CharacterItem::Empty();
		isChanged = true;
	}
	// Sent once after both hands are done, so two worn weapons cause a single update.
	if (isChanged)
		character.SetEquipWeapons(weapons);
}

}

void DefaultGameplayRule::DecreaseEquipWeaponsDurability(ICharacterEntity &character, float amount)
{
	DecreaseHandsDurability(character, amount,
							[](const CharacterItem &item) { return item.GetWeaponItem() != nullptr; });
}

void DefaultGameplayRule::DecreaseEquipShieldsDurability(ICharacterEntity &character, float amount)
{
	DecreaseHandsDurability(character, amount,
							[](const CharacterItem &item) { return item.GetShieldItem() != nullptr; });
}

void DefaultGameplayRule::DecreaseEquipItemsDurability(ICharacterEntity &character, float amount)
{
	if (amount <= 0.0f)
		return;
	auto &items = character.EquipItems();
	// Runs backwards, because RemoveAt shifts the later entries down; going forwards would skip
	// the item after each removed one.
	for (int i = items.Count() - 1; i >= 0; --i)
	{
		const Shared<CharacterItem> item = items[i];
		if (IsEmptySlot(item) || item->GetMaxDurability() <= 0.0f)
			continue;
		// The durability changes inside the shared item and not in the list, so a surviving item
		// is set again at its index to make the list aware of it.
		if (DecreaseDurability(*item, amount))
			items.RemoveAt(i);
		else
			items.Set(i, item);
	}
}

// Returns true if the caller must remove the item; it doesn't remove anything itself. An item that
// isn't destroyed when broken stays at 0, where GetEquipmentStatsRate returns 0.
bool DefaultGameplayRule::DecreaseDurability(CharacterItem &characterItem, float amount)
{
	const IEquipmentItem *equipment = characterItem.GetEquipmentItem();
	if (!equipment)
		return false;
	const float remaining = characterItem.durability - amount;
	characterItem.durability = std::max(remaining, 0.0f);
	// Uses the value before the clamp: 5 left minus 8 is -3, which is stored as 0 and counts as
	// broken. Reaching exactly 0 counts too.
	return remaining <= 0.0f && equipment->DestroyIfBroken();
}

}
