/*
 * Holds the tuning numbers of a gameplay rule set and declares the overrides through which
 * BaseGameplayRule's calculations use them. The numbers are member initializers, so an instance
 * that sets nothing runs on the values written here. The four move speed getters and the recovery
 * interval are answered inline, while the other overrides are only declared here. Wear on
 * equipment is described by a DurabilityLoss, whose three amounts match the three helpers that
 * wear down weapons, shields and other equipped items. SimpleGameplayRule inherits all of this as
 * it stands.
 */
#pragma once

#include "core/rules/BaseGameplayRule.h"

namespace Talvaro
{

class DefaultGameplayRule : public BaseGameplayRule
{
public:
	// Points granted per level-up.
	std::int16_t increaseStatPointEachLevel = 5;
	// At these defaults, three level-ups are worth 15 stat points and 3 skill points.
	std::int16_t increaseSkillPointEachLevel = 1;
	float expLostPercentageWhenDeath = 2.0f;

	// The four rates are returned unchanged by the matching getters below. A value above 1 speeds
	// movement up and one below 1 slows it down: a base speed of 4 becomes 6 when sprinting and
	// 0.6 when crawling.
	float moveSpeedRateWhileSprinting = 1.5f;
	float moveSpeedRateWhileCrouching = 0.35f;
	float moveSpeedRateWhileCrawling = 0.15f;
	float moveSpeedRateWhileSwimming = 0.5f;

	int hungryWhenFoodLowerThan = 40;
	int thirstyWhenWaterLowerThan = 40;
	// Multiplied by max HP and max MP respectively. 0 or less disables hunger or thirst.
	float foodDecreasePerSeconds = 4.0f;
	float waterDecreasePerSeconds = 2.0f;
	float hpRecoveryRatePerSeconds = 0.05f;
	float mpRecoveryRatePerSeconds = 0.05f;
	// Equal to mpRecoveryRatePerSeconds by default, so change both if they are meant to stay
	// equal.
	float mpDecreaseRatePerSecondsWhenHungry = 0.05f;
	float hpDecreaseRatePerSecondsWhenNoMp = 0.01f;

	// Durability lost per hit, by hit type.
	float normalDecreaseWeaponDurability = 0.5f;
	// Whether an item broke is reported by DecreaseDurability, not by these amounts. At 0.1 per
	// normal hit, armor with 100 durability lasts 1000 hits.
	float normalDecreaseShieldDurability = 0.5f;
	float normalDecreaseArmorDurability = 0.1f;
	float blockedDecreaseWeaponDurability = 0.5f;
	// A blocked hit wears the shield more than a normal one, 0.75 against 0.5, and the armor too,
	// 0.15 against 0.1. Weapon wear stays at 0.5.
	float blockedDecreaseShieldDurability = 0.75f;
	float blockedDecreaseArmorDurability = 0.15f;
	// Against a normal hit, a critical one raises weapon wear from 0.5 to 0.75 and armor wear from
	// 0.1 to 0.15, but leaves the shield at 0.5.
	float criticalDecreaseWeaponDurability = 0.75f;
	float criticalDecreaseShieldDurability = 0.5f;
	float criticalDecreaseArmorDurability = 0.15f;
	// A miss has its own three values, so wear on a miss can be turned on without touching the
	// other hit types.
	float missDecreaseWeaponDurability = 0.0f;
	float missDecreaseShieldDurability = 0.0f;
	float missDecreaseArmorDurability = 0.0f;

	// Fall damage rises linearly from 0 at the minimum distance to max HP at the maximum, and is not capped.
	float fallDamageMinDistance = 5.0f;
	// With these defaults a fall of 12.5 gives (12.5 - 5) / (20 - 5) = 0.5, half of max HP, and a
	// fall of 35 gives twice max HP. Keep this above the minimum, or the linear rise has no valid
	// range.
	float fallDamageMaxDistance = 20.0f;

	// All five flags start as false, so refilling on level-up has to be requested separately for
	// each resource.
	bool recoverHpWhenLevelUp = false;
	bool recoverMpWhenLevelUp = false;
	bool recoverFoodWhenLevelUp = false;
	bool recoverWaterWhenLevelUp = false;
	bool recoverPirodoWhenLevelUp = false;

	static void Describe(ClassInfo<DefaultGameplayRule> &c);

	float GetHitChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) override;
	float GetCriticalChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) override;
	float GetCriticalDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage) override;
	float GetBlockChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) override;
	float GetBlockDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage) override;
	float GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount,
									   const DamageElement *damageElement) override;
	float GetRecoveryHpPerSeconds(ICharacterEntity &character) override;
	float GetRecoveryMpPerSeconds(ICharacterEntity &character) override;
	float GetRecoveryPirodoPerSeconds(ICharacterEntity &character) override;
	float GetDecreasingHpPerSeconds(ICharacterEntity &character) override;
	float GetDecreasingMpPerSeconds(ICharacterEntity &character) override;
	float GetDecreasingPirodoPerSeconds(ICharacterEntity &character) override;
	float GetDecreasingFoodPerSeconds(ICharacterEntity &character) override;
	float GetDecreasingWaterPerSeconds(ICharacterEntity &character) override;
	float GetExpLostPercentageWhenDeath(ICharacterEntity *character) override;
	// The entity is ignored in these four getters, so every entity under this rule gets the same
	// rate. A rate that depends on the entity needs an override in a derived class.
	float GetSprintMoveSpeedRate(IGameEntity &) override { return moveSpeedRateWhileSprinting; }
	float GetCrouchMoveSpeedRate(IGameEntity &) override { return moveSpeedRateWhileCrouching; }
	float GetCrawlMoveSpeedRate(IGameEntity &) override { return moveSpeedRateWhileCrawling; }
	float GetSwimMoveSpeedRate(IGameEntity &) override { return moveSpeedRateWhileSwimming; }
	float GetTotalWeight(ICharacterData &character, const CharacterStats &stats) override;
	float GetLimitWeight(ICharacterData &character, const CharacterStats &stats) override;
	std::int16_t GetTotalSlot(ICharacterData &character, const CharacterStats &stats) override;
	std::int16_t GetLimitSlot(ICharacterData &character, const CharacterStats &stats) override;
	bool IsHungry(ICharacterEntity &character) override;
	bool IsThirsty(ICharacterEntity &character) override;
	bool RewardExp(ICharacterEntity &character, const Reward &reward, float multiplier,
				   RewardGivenType rewardGivenType) override;
	void RewardCurrencies(ICharacterEntity &character, const Reward &reward, float multiplier,
						  RewardGivenType rewardGivenType) override;
	float GetEquipmentStatsRate(const CharacterItem &characterItem) override;
	// The attacker is a pointer while the receiver is a reference, so an override has to check the
	// attacker before using it.
	void OnCharacterReceivedDamage(ICharacterEntity *attacker, ICharacterEntity &damageReceiver,
								   CombatAmountType combatAmountType, int damage) override;
	void OnHarvestableReceivedDamage(ICharacterEntity &attacker, IGameEntity &harvestable,
									 CombatAmountType combatAmountType, int damage) override;
	void OnUseSkill(ICharacterEntity &character) override;
	// From here on, each purchase, refine, repair, craft and guild action has a check that returns
	// bool and a payment that returns nothing. The payment cannot report a shortage to its caller,
	// so run the check first with the same arguments.
	bool CurrenciesEnoughToBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
								   std::int16_t amount) override;
	void DecreaseCurrenciesWhenBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
									   std::int16_t amount) override;
	void IncreaseCurrenciesWhenSellItem(IPlayerCharacterData &character, const BaseItem &item,
										std::int16_t amount) override;
	bool CurrenciesEnoughToRefineItem(IPlayerCharacterData &character, const ItemRefineLevel &refineLevel) override;
	void DecreaseCurrenciesWhenRefineItem(IPlayerCharacterData &character, const ItemRefineLevel &refineLevel) override;
	bool CurrenciesEnoughToRepairItem(IPlayerCharacterData &character, const ItemRepairPrice &repairPrice) override;
	void DecreaseCurrenciesWhenRepairItem(IPlayerCharacterData &character, const ItemRepairPrice &repairPrice) override;
	bool CurrenciesEnoughToCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft) override;
	void DecreaseCurrenciesWhenCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft) override;
	bool CurrenciesEnoughToCreateGuild(IPlayerCharacterData &character, const SocialSystemSetting &setting) override;
	void DecreaseCurrenciesWhenCreateGuild(IPlayerCharacterData &character,
										   const SocialSystemSetting &setting) override;
	Reward MakeMonsterReward(const MonsterCharacter &monster) override;
	Reward MakeQuestReward(const Quest &quest) override;
	// Fixed in code rather than held in a field, so a different interval needs an override.
	float GetRecoveryUpdateDuration() override { return 1.0f; }
	void ApplyFallDamage(ICharacterEntity &character, Vector3 lastGroundedPosition) override;
	Reward GetGivenReward(ICharacterEntity &character, const Reward &reward, float multiplier,
						  RewardGivenType rewardGivenType) override;

	// Durability lost by weapon, shield and armor.
	struct DurabilityLoss
	{
		// Zero defaults mean that a DurabilityLoss nobody fills in causes no wear.
		float weapon = 0.0f;
		float shield = 0.0f;
		float armor = 0.0f;
	};
	// Each member of the result is the amount for one of the three helpers below.
	DurabilityLoss GetDecreaseDurabilityAmount(CombatAmountType combatAmountType) const;
	void DecreaseEquipWeaponsDurability(ICharacterEntity &character, float amount);
	void DecreaseEquipShieldsDurability(ICharacterEntity &character, float amount);
	void DecreaseEquipItemsDurability(ICharacterEntity &character, float amount);
	// Returns whether the item breaks and must be destroyed.
	static bool DecreaseDurability(CharacterItem &characterItem, float amount);
};

// Adds no fields and overrides no calculation, so a change to a default or a method above changes
// this rule too. Only its Describe is its own.
class SimpleGameplayRule : public DefaultGameplayRule
{
public:
	static void Describe(ClassInfo<SimpleGameplayRule> &c);
};

}
