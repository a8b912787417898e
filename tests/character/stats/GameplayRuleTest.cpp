/*
 * Tests the default gameplay rule: combat chances, damage, recovery, experience, payments, wear,
 * falls, skill costs and summons. The fixture builds a small game, takes the rule from it and sets
 * up a hero and a wolf for each test. Stats come from the characters' classes through a cache, so
 * a test that edits a class must mark the character's cache before asking the rule again. The fake
 * player logs calls as text, which lets tests compare both the effects and their order.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/social/GuildData.h"
#include "character/stats/CharacterDataCache.h"
#include "character/stats/CharacterRecoveryData.h"
#include "core/items/BaseItem.h"
#include "core/rules/DamageElement.h"
#include "core/rules/DefaultGameplayRule.h"
#include "engine/core/object/EnumNames.h"
#include "tests/support/FakeEntities.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

using testing::ElementsAre;

class GameplayRule : public testing::Test
{
protected:
	GameplayRule()
	{
		game.MakeHero(hero);
		monster.SetDataId(IdOf("Wolf"));
		monster.SetLevel(1);
	}

	// Gives the character a class with these stats at level 1.
	void Give(ICharacterData &character, const CharacterStats &stats)
	{
		// The stats belong to the class, not to the character, so others of that class would
		// change too. The id must name a known class, since the result of Find is used directly.
		GameInstance::Characters().Find(character.DataId())->stats.baseStats = stats;
		CharacterDataCacheManager::MarkToMakeCaches(character);
	}

	// Declared first, because the rule below is taken from this game, and so that it outlives the
	// fakes.
	SmallGame game;
	FakeSession session;
	FakePlayer hero;
	FakeMonster monster;
	DefaultGameplayRule &rule = *static_cast<DefaultGameplayRule *>(game.Game().GameplayRule());
};

}

TEST_F(GameplayRule, CombatChancesAreClamped)
{
	const struct
	{
		// Only 100 against 300 lands between the limits, at 0.5. The other rows are held at 0.95
		// or 0.05, so neither a hit nor a miss is ever certain.
		float accuracy, evasion, chance;
	} hits[] = {{100, 0, 0.95f}, {100, 100, 0.95f}, {100, 300, 0.5f}, {1, 300, 0.05f}};
	for (const auto &c : hits)
	{
		Give(hero, {.accuracy = c.accuracy});
		Give(monster, {.evasion = c.evasion});
		EXPECT_FLOAT_EQ(rule.GetHitChance(hero, monster), c.chance);
	}
	Give(monster, {.blockDmgRate = 1.0f});
	EXPECT_FLOAT_EQ(rule.GetCriticalChance(hero, monster), 0.05f);
	// A full block rate still lets 5 of 100 damage through.
	EXPECT_FLOAT_EQ(rule.GetBlockDamage(hero, monster, 100.0f), 5.0f);
}

TEST_F(GameplayRule, ResistanceHasALimitAndArmorADivisor)
{
	DamageElement *fire = game.peer->content.Find<DamageElement>("Fire");
	BaseCharacter *wolf = GameInstance::Characters().Find(IdOf("Wolf"));
	wolf->resistances = {{fire, {0.9f}}};
	wolf->armors = {{fire, {100.0f}}};
	CharacterDataCacheManager::MarkToMakeCaches(monster);
	// A resistance of 0.9 alone would leave 20 of 200. Getting 50 even with armor on top shows
	// that the resistance is cut to a lower limit.
	EXPECT_FLOAT_EQ(rule.GetDamageReducedByResistance(monster, 200.0f, fire), 50.0f);
	EXPECT_FLOAT_EQ(rule.GetDamageReducedByResistance(monster, 200.0f, nullptr), 200.0f);
	// Negative armor raises the damage, here from 1 to 50, but must not bring the divisor to zero.
	wolf->armors = {{fire, {-100.0f}}};
	CharacterDataCacheManager::MarkToMakeCaches(monster);
	EXPECT_FLOAT_EQ(rule.GetDamageReducedByResistance(monster, 1.0f, fire), 50.0f) << "still a number";
}

TEST_F(GameplayRule, RecoveryDependsOnFoodAndMana)
{
	EXPECT_FLOAT_EQ(rule.GetRecoveryHpPerSeconds(monster), 50.0f);
	Give(hero, {.hp = 150.0f, .mp = 100.0f});
	// Drops the hero's own points; the strength that comes with the class remains and adds 50 to
	// the 150 hp.
	hero.attributes.Clear();
	hero.currentFood = hero.currentWater = 100;
	// Mana must be above a fifth of its maximum: 20 of 100 stops health recovery, 21 allows it.
	hero.currentMp = 20;
	EXPECT_EQ(rule.GetRecoveryHpPerSeconds(hero), 0.0f) << "exactly a fifth";
	hero.currentMp = 21;
	EXPECT_FLOAT_EQ(rule.GetRecoveryHpPerSeconds(hero), 10.0f) << "200 with the class's strength";
	hero.currentFood = 39;
	EXPECT_EQ(rule.GetRecoveryHpPerSeconds(hero), 0.0f);
	EXPECT_FLOAT_EQ(rule.GetDecreasingFoodPerSeconds(hero), 800.0f) << "of max hp";
}

TEST_F(GameplayRule, ExperienceRaisesLevels)
{
	hero.exp = 90;
	// 90 + 150 is 240. The two levels gained use up 200 of it, and 40 stays as progress.
	EXPECT_TRUE(rule.RewardExp(hero, {150, 0}, 1.0f, RewardGivenType::Quest));
	EXPECT_EQ(hero.level, 3);
	EXPECT_EQ(hero.exp, 40);
	EXPECT_EQ(hero.statPoint, 10);
	EXPECT_EQ(hero.skillPoint, 2);
	hero.statPoint = 32766;
	// Level 4 is the last: the surplus experience is dropped rather than stored, and the stat
	// points stop at the 16-bit maximum, 32767.
	EXPECT_TRUE(rule.RewardExp(hero, {2000000000, 0}, 4.0f, RewardGivenType::Quest)) << "beyond 32 bits";
	EXPECT_EQ(hero.level, 4);
	EXPECT_EQ(hero.exp, 0);
	EXPECT_EQ(hero.statPoint, 32767);
	EXPECT_FALSE(rule.RewardExp(hero, {50, 0}, 1.0f, RewardGivenType::Quest)) << "the last level";
	EXPECT_EQ(hero.exp, 0);

	// A monster gains experience only once it is a pet.
	EXPECT_FALSE(rule.RewardExp(monster, {150, 0}, 1.0f, RewardGivenType::Quest));
	monster.summonType = SummonType::Pet;
	EXPECT_TRUE(rule.RewardExp(monster, {150, 0}, 1.0f, RewardGivenType::Quest));

	GuildData guild;
	guild.IncreaseExpGainPercentage = 10.0f;
	guild.IncreaseShareGoldGainPercentage = 50.0f;
	session.guild = &guild;
	hero.guildId = 1;
	hero.SetLevel(1);
	// The guild adds 10 percent: 55 becomes 60.5, of which 60 is kept.
	rule.RewardExp(hero, {55, 0}, 1.0f, RewardGivenType::KillMonster);
	EXPECT_EQ(hero.exp, 60);
	// Half of 11 is 5.5, which becomes 6, and the guild's 50 percent adds 3. The share bonus
	// therefore applies to cash as well as gold.
	rule.RewardCurrencies(hero, {0, 11}, 0.5f, RewardGivenType::PartyShare);
	EXPECT_EQ(hero.userCash, 6 + 3);
	EXPECT_EQ(hero.gold, 0);
}

TEST_F(GameplayRule, PaymentsDoNotOverflow)
{
	const BaseItem &potion = *GameInstance::Items().Find(IdOf("Potion")); // sells for 70,000
	const NpcSellItem offer{nullptr, 70000};
	hero.gold = 1000;
	// The price is 2,170,000,000, just beyond a 32-bit int. Wrapped around it would be negative
	// and look affordable with 1000 gold.
	EXPECT_FALSE(rule.CurrenciesEnoughToBuyItem(hero, offer, 31000));
	EXPECT_FALSE(rule.CurrenciesEnoughToBuyItem(hero, offer, -1));
	rule.IncreaseCurrenciesWhenSellItem(hero, potion, 31000);
	EXPECT_EQ(hero.gold, 2147483647);
	EXPECT_TRUE(rule.CurrenciesEnoughToBuyItem(hero, offer, 2));
	rule.DecreaseCurrenciesWhenBuyItem(hero, offer, 2);
	EXPECT_EQ(hero.gold, 2147343647);
}

TEST_F(GameplayRule, EquipmentWearsAndBreaks)
{
	const auto weapons = std::make_shared<EquipWeapons>();
	weapons->rightHand = Item("Sword");
	weapons->leftHand = Item("Shield");
	hero.SetEquipWeapons(weapons);
	hero.equipItems.Add(Item("Helmet")); // has no durability
	hero.equipItems.Add(Item("Shield"));
	// A critical hit wears the right hand by 0.75, the left by 0.5 and armor by 0.15. The hero is
	// its own attacker here.
	rule.OnCharacterReceivedDamage(&hero, hero, CombatAmountType::CriticalDamage, 5);
	EXPECT_FLOAT_EQ(weapons->rightHand->durability, 99.25f);
	EXPECT_FLOAT_EQ(weapons->leftHand->durability, 99.5f);
	EXPECT_FLOAT_EQ(hero.equipItems[1]->durability, 99.85f);

	weapons->rightHand->durability = 0.5f;
	// The wear exceeds what is left, so durability must stop at 0 and not go negative.
	rule.OnUseSkill(hero);
	EXPECT_EQ(weapons->rightHand->durability, 0.0f);
	EXPECT_EQ(rule.GetEquipmentStatsRate(*weapons->rightHand), 0.0f);
	EXPECT_TRUE(hero.GetEquipWeapons()->NotEmptyRightHandSlot()) << "broken, but still there";
}

TEST_F(GameplayRule, FallDamageStartsAtFiveMetres)
{
	// The hero stays at the origin, so the height passed in is the distance fallen.
	hero.transform = &SceneObject::Make(*game.peer, "Hero");
	hero.SetCurrentHp(100);
	rule.ApplyFallDamage(hero, {0.0f, 4.9f, 0.0f});
	EXPECT_TRUE(hero.calls.empty());
	// Each metre beyond five costs 10 of the 150 hp: 7.5 metres give 75, and 45 metres give 450.
	// The second fall is fatal, which adds the "validated" call.
	rule.ApplyFallDamage(hero, {0.0f, 12.5f, 0.0f}); // max hp 150
	EXPECT_THAT(hero.calls, ElementsAre("damage 75"));
	rule.ApplyFallDamage(hero, {0.0f, 50.0f, 0.0f});
	EXPECT_THAT(hero.calls, ElementsAre("damage 75", "damage 450", "validated"));

	// Distances in the wrong order neither heal nor overflow.
	for (const float maxDistance : {5.0f, 1.0f})
	{
		// The fall range is now empty or negative. Dividing by it would give infinity or a
		// negative amount, so a fall beyond five metres costs exactly the maximum hp.
		dynamic_cast<DefaultGameplayRule &>(rule).fallDamageMaxDistance = maxDistance;
		hero.calls.clear();
		hero.SetCurrentHp(100);
		rule.ApplyFallDamage(hero, {0.0f, 6.0f, 0.0f});
		EXPECT_THAT(hero.calls, ElementsAre("damage 150", "validated"));
	}
}

TEST_F(GameplayRule, RecoveryAccumulatesFractions)
{
	// The signs differ: decreasingPirodo is added, so -2.5 lowers the value, while decreasingFood
	// is subtracted, so 4.25 lowers it.
	CharacterRecoveryData recovery{.recoveryingHp = 2.75f, .decreasingPirodo = -2.5f, .decreasingFood = 4.25f};
	for (int i = 0; i < 10; ++i)
		recovery.recoveryingMp += 0.7f; // 6.9999995
	hero.currentHp = 149;
	hero.currentMp = 1;
	hero.currentPirodo = 10;
	hero.currentFood = 3;
	// Whole units are applied and fractions wait for the next call. The sum just below 7 must
	// count as 7. Two hp are used up although only one fits, leaving 0.75.
	recovery.Apply(hero, nullptr);
	EXPECT_EQ(hero.currentHp, 150);
	EXPECT_EQ(hero.currentMp, 8);
	EXPECT_EQ(hero.currentPirodo, 8);
	EXPECT_EQ(hero.currentFood, 0);
	EXPECT_THAT(hero.calls, ElementsAre("HpRecovery 1", "MpRecovery 7", "PirodoRecovery -2", "FoodRecovery -3"));
	EXPECT_FLOAT_EQ(recovery.recoveryingHp, 0.75f);
	EXPECT_FLOAT_EQ(recovery.decreasingPirodo, -0.5f);

	recovery.decreasingHp = 200.0f;
	recovery.Apply(hero, nullptr);
	EXPECT_EQ(hero.currentHp, 0);
	EXPECT_EQ(hero.calls.back(), "damage 200");
	EXPECT_EQ(recovery.recoveryingHp, 0.0f) << "it was at its maximum";
	EXPECT_EQ(recovery.decreasingFood, 0.0f) << "there is none left";
}

TEST_F(GameplayRule, SkillsCostManaAndAddFatigue)
{
	CharacterSkillUsage usage{SkillUsageType::Skill, IdOf("Cut")};
	hero.currentHp = 50;
	hero.currentMp = 9;
	// Too little mana: the cooldown starts, but nothing is paid.
	usage.Use(hero, 1);
	EXPECT_EQ(usage.coolDownRemainsDuration, 4.0f);
	EXPECT_EQ(hero.currentMp, 9);
	hero.currentMp = 30;
	hero.currentPirodo = 78;
	// Costs 10 mana and brings fatigue to 88, which is not yet exhausting, so health is untouched.
	usage.Use(hero, 1);
	EXPECT_EQ(hero.currentHp, 50);
	hero.currentPirodo = 89; // 99 of 100: exhausted
	usage.Use(hero, 1);
	EXPECT_EQ(hero.currentMp, 10);
	EXPECT_EQ(hero.currentPirodo, 99);
	EXPECT_EQ(hero.currentHp, 40);
}

TEST_F(GameplayRule, AStoredSummonDoesNotBindToAStranger)
{
	// The object id is left over from earlier, and the session's monster must not be taken for
	// this pet.
	const auto pet = CharacterSummon::Create(SummonType::Pet, IdOf("Whistle")); // it has no template to spawn
	pet->level = 2;
	pet->objectId = 7;
	session.monster.SetLevel(40);
	pet->Resummon(hero);
	EXPECT_EQ(pet->Level(), 2);
	pet->UnSummon(hero);
	EXPECT_FALSE(session.monster.isUnsummoned);
}

TEST_F(GameplayRule, PetsReturnToTheInventory)
{
	const auto pet = CharacterSummon::Create(SummonType::Pet, IdOf("Whistle"));
	pet->objectId = 7;
	session.monster.SetLevel(3);
	session.monster.SetExp(12);
	session.monster.SetCurrentHp(0);
	EXPECT_TRUE(pet->ShouldRemove());
	// Copying stores the monster's current values in the copy's own fields, so later changes to
	// the monster reach only the original.
	const CharacterSummon copy(*pet);
	EXPECT_EQ(copy.exp, 12);
	session.monster.SetExp(13);
	EXPECT_EQ(copy.Exp(), 12) << "a copy has let go of the monster";

	// The item takes level and experience from the live monster, hence 13 and not 12, and is
	// locked for 60 seconds.
	pet->UnSummon(hero);
	EXPECT_TRUE(session.monster.isUnsummoned);
	ASSERT_EQ(hero.nonEquipItems.Count(), 1);
	EXPECT_EQ(hero.nonEquipItems[0]->level, 3);
	EXPECT_EQ(hero.nonEquipItems[0]->exp, 13);
	EXPECT_EQ(hero.nonEquipItems[0]->lockRemainsDuration, 60.0f);
}

}
