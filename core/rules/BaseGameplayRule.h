#pragma once

#include <cstdint>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class BaseItem;
class CharacterItem;
class DamageElement;
class ICharacterData;
class ICharacterEntity;
class IGameEntity;
class IPlayerCharacterData;
class ItemCraft;
class ItemRefineLevel;
class ItemRepairPrice;
class MonsterCharacter;
class Quest;
class SocialSystemSetting;
enum class CombatAmountType : std::uint8_t;
struct CharacterStats;

// The reward for a kill, a party share or a quest.
struct Reward
{
	int exp = 0;
	int gold = 0;
};

enum class RewardGivenType : std::uint8_t
{
	None = 0,
	KillMonster = 1,
	PartyShare = 2,
	Quest = 3,
	Harvestable = 4,
};

// An entry of an NPC's shop.
struct NpcSellItem
{
	BaseItem *item = nullptr;
	int sellPrice = 0;
	static void Describe(ClassInfo<NpcSellItem> &c);
};

// The formulas for combat, recovery, leveling and payments. A game replaces them with an asset of a derived class.
// Chances and rates range from 0 to 1. Functions that modify a character are for the server only.
class BaseGameplayRule : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameplayRule> &c);

	// Combat. A null damage element means the default element.
	virtual float GetHitChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) = 0;
	virtual float GetCriticalChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) = 0;
	virtual float GetCriticalDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage) = 0;
	virtual float GetBlockChance(ICharacterEntity &attacker, ICharacterEntity &damageReceiver) = 0;
	virtual float GetBlockDamage(ICharacterEntity &attacker, ICharacterEntity &damageReceiver, float damage) = 0;
	virtual float GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount,
											   const DamageElement *damageElement) = 0;

	// Recovery and survival, in points per second.
	virtual float GetRecoveryHpPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetRecoveryMpPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetRecoveryPirodoPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetDecreasingHpPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetDecreasingMpPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetDecreasingPirodoPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetDecreasingFoodPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetDecreasingWaterPerSeconds(ICharacterEntity &character) = 0;
	virtual float GetExpLostPercentageWhenDeath(ICharacterEntity *character) = 0; // percent

	virtual float GetSprintMoveSpeedRate(IGameEntity &entity) = 0;
	virtual float GetCrouchMoveSpeedRate(IGameEntity &entity) = 0;
	virtual float GetCrawlMoveSpeedRate(IGameEntity &entity) = 0;
	virtual float GetSwimMoveSpeedRate(IGameEntity &entity) = 0;

	virtual float GetTotalWeight(ICharacterData &character, const CharacterStats &stats) = 0;
	virtual float GetLimitWeight(ICharacterData &character, const CharacterStats &stats) = 0;
	virtual std::int16_t GetTotalSlot(ICharacterData &character, const CharacterStats &stats) = 0;
	virtual std::int16_t GetLimitSlot(ICharacterData &character, const CharacterStats &stats) = 0;

	virtual bool IsHungry(ICharacterEntity &character) = 0;
	virtual bool IsThirsty(ICharacterEntity &character) = 0;

	// Returns whether the character leveled up.
	virtual bool RewardExp(ICharacterEntity &character, const Reward &reward, float multiplier,
						   RewardGivenType rewardGivenType) = 0;
	virtual void RewardCurrencies(ICharacterEntity &character, const Reward &reward, float multiplier,
								  RewardGivenType rewardGivenType) = 0;

	// The multiplier that durability applies to an item's armor or damage.
	virtual float GetEquipmentStatsRate(const CharacterItem &characterItem) = 0;

	// Durability loss.
	virtual void OnCharacterReceivedDamage(ICharacterEntity *attacker, ICharacterEntity &damageReceiver,
										   CombatAmountType combatAmountType, int damage) = 0;
	virtual void OnHarvestableReceivedDamage(ICharacterEntity &attacker, IGameEntity &harvestable,
											 CombatAmountType combatAmountType, int damage) = 0;
	virtual void OnUseSkill(ICharacterEntity &character) = 0;

	// Payments. The Decrease functions don't check the balance: call the matching CurrenciesEnough function first.
	virtual bool CurrenciesEnoughToBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
										   std::int16_t amount) = 0;
	virtual void DecreaseCurrenciesWhenBuyItem(IPlayerCharacterData &character, const NpcSellItem &sellItem,
											   std::int16_t amount) = 0;
	virtual void IncreaseCurrenciesWhenSellItem(IPlayerCharacterData &character, const BaseItem &item,
												std::int16_t amount) = 0;
	virtual bool CurrenciesEnoughToRefineItem(IPlayerCharacterData &character, const ItemRefineLevel &refineLevel) = 0;
	virtual void DecreaseCurrenciesWhenRefineItem(IPlayerCharacterData &character,
												  const ItemRefineLevel &refineLevel) = 0;
	virtual bool CurrenciesEnoughToRepairItem(IPlayerCharacterData &character, const ItemRepairPrice &repairPrice) = 0;
	virtual void DecreaseCurrenciesWhenRepairItem(IPlayerCharacterData &character,
												  const ItemRepairPrice &repairPrice) = 0;
	virtual bool CurrenciesEnoughToCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft) = 0;
	virtual void DecreaseCurrenciesWhenCraftItem(IPlayerCharacterData &character, const ItemCraft &itemCraft) = 0;
	virtual bool CurrenciesEnoughToCreateGuild(IPlayerCharacterData &character, const SocialSystemSetting &setting) = 0;
	virtual void DecreaseCurrenciesWhenCreateGuild(IPlayerCharacterData &character,
												   const SocialSystemSetting &setting) = 0;

	virtual Reward MakeMonsterReward(const MonsterCharacter &monster) = 0;
	virtual Reward MakeQuestReward(const Quest &quest) = 0;

	virtual float GetRecoveryUpdateDuration() = 0; // seconds between recovery ticks
	virtual void ApplyFallDamage(ICharacterEntity &character, Vector3 lastGroundedPosition) = 0;

	// What RewardExp and RewardCurrencies give the character of a reward. The default is the reward times the
	// multiplier, rounded up.
	virtual Reward GetGivenReward(ICharacterEntity &character, const Reward &reward, float multiplier,
								  RewardGivenType rewardGivenType);
};

}
