/*
 * Tests how a character's stat totals are added up, cached and shown as text, and how equipped
 * items are looked up. Most expectations are sums whose terms name the sources: class, attribute
 * points, equipment, buffs, skills and sets. TotalsOf reads the totals through the cache manager,
 * which rebuilds them only after a change has marked them. Editing an item in place does not go
 * through the character, so the tests call SetEquipWeapons again afterwards.
 */
#include <gtest/gtest.h>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "character/stats/CharacterStatsText.h"
#include "core/language/LanguageManager.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/DefaultGameplayRule.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

const CharacterDataCache &TotalsOf(ICharacterData &character)
{
	return CharacterDataCacheManager::GetCaches(character);
}

}

TEST(CharacterStats, CombinesAllButArmor)
{
	CharacterStats a, b;
	a.hp = 3.0f, a.water = 4.0f, a.testStats = 5.0f, a.armor = 5.0f;
	b.hp = 2.0f, b.water = 10.0f, b.testStats = 2.0f, b.armor = 7.0f;
	CharacterStats sum, product, scaled;
	// Armor keeps the left operand's value in the sum, the product and the scaled copy, while the
	// other stats are combined.
	sum.hp = 5.0f, sum.water = 14.0f, sum.testStats = 7.0f, sum.armor = 5.0f;
	product.hp = 6.0f, product.water = 40.0f, product.testStats = 10.0f, product.armor = 5.0f;
	scaled.hp = 6.0f, scaled.water = 8.0f, scaled.testStats = 10.0f, scaled.armor = 5.0f;
	EXPECT_EQ(a + b, sum);
	EXPECT_EQ(a * b, product);
	EXPECT_EQ(a * 2.0f, scaled);

	const CharacterStatsIncremental growing{a, b};
	// Level 1 gives the base, and each further level adds the increase once: 3 + 2 * 2 is 7 at
	// level 3, and level 0 goes one step below, to 1. Armor stays 0 because adding stats skips it.
	EXPECT_EQ(growing.GetCharacterStats(1).armor, 0.0f);
	EXPECT_EQ(growing.GetCharacterStats(0).hp, 1.0f);
	EXPECT_EQ(growing.GetCharacterStats(3).hp, 7.0f);
}

TEST(CharacterStats, ShowsEachStatOnALine)
{
	SmallGame game;
	LanguageManager::Languages()["ENG"] = {{"HP", "HP {0}"}, {"Crit", "Crit {0}"}, {"Attack", "Attack {0}"}};
	LanguageManager::ChangeLanguage("ENG");
	const CharacterStatsFormats formats{.hp = "HP", .criRate = "Crit", .atkSpeed = "Attack"};
	CharacterStats stats;
	stats.hp = 1234.6f;
	stats.criRate = 0.05f;
	stats.atkSpeed = 0.2f;
	// An attack speed of 0.2 is shown as its inverse, 5 seconds.
	EXPECT_EQ(GetText(stats, false, false, formats), "HP 1,235\nCrit 5.00\nAttack 5.00") << "seconds per attack";
	EXPECT_EQ(GetText(stats, false, true, formats), "HP +1,235\nCrit +5.00\nAttack +0.20");
	// As a rate, hp and attack speed are multiplied by 100, while the critical rate is a
	// percentage in all three forms.
	EXPECT_EQ(GetText(stats, true, true, formats), "HP +123,460.00\nCrit +5.00\nAttack +20.00");

	int lines = 0;
	// Zero stats leave no line in the text, yet the callback still runs for each of the 15 stats.
	EXPECT_EQ(GetText({}, false, false, formats, [&](auto, const std::string &) { ++lines; }), "");
	EXPECT_EQ(lines, 15);
}

TEST(StatTotals, SaturateAndTolerateAWeaponWithoutType)
{
	// 1e12 does not fit in an int, and converting such a float directly is undefined in C++, so
	// the total has to be clamped first. The club also names no weapon type and must fall back to
	// the game's default.
	SmallGame game(InventorySystem::Simple,
				   {{"Club.json", R"({"class": "WeaponItem", "increaseStats": {"baseStats": {"hp": 1e12}}})"}});
	PlayerCharacterData hero;
	game.MakeHero(hero);
	const auto weapons = std::make_shared<EquipWeapons>();
	weapons->rightHand = Item("Club");
	hero.SetEquipWeapons(weapons);
	EXPECT_EQ(TotalsOf(hero).MaxHp, std::numeric_limits<int>::max());
	EXPECT_EQ(weapons->rightHand->GetWeaponItem()->GetWeaponType(), game.Game().DefaultWeaponType());
}

TEST(StatTotals, ComeFromClassEquipmentBuffsAndSkills)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	const auto hp = [&] { return TotalsOf(hero).MaxHp; };
	const auto strength = [&]
	{ return TotalsOf(hero).Attributes.Get(GameInstance::Attributes().Find(IdOf("Strength"))); };
	EXPECT_EQ(hp(), 100 + 5 * 10) << "class and its strength";

	hero.attributes.Add(CharacterAttribute::Create(IdOf("Strength"), 5));
	EXPECT_EQ(hp(), 200);

	// The sword's rate multiplies the hero's base stats.
	const auto weapons = std::make_shared<EquipWeapons>();
	weapons->rightHand = Item("Sword");
	hero.SetEquipWeapons(weapons);
	EXPECT_EQ(hp(), 200 + 50 + 20);

	// Duplicate enhancers stack, and an unknown one is ignored.
	weapons->rightHand->sockets = {IdOf("Ruby"), IdOf("Ruby"), 12345};
	hero.SetEquipWeapons(weapons);
	EXPECT_EQ(hp(), 270 + 22);
	// The helmet added next triggers the rebuild that also drops the rubies' 22 hp.
	weapons->rightHand->sockets.clear();

	// +2 strength and 0.2 of the base 10. A rate has no effect on an attribute that the hero lacks.
	hero.equipItems.Add(Item("Helmet"));
	EXPECT_EQ(strength(), 14.0f);
	EXPECT_EQ(hp(), 270 + 40);
	EXPECT_EQ(TotalsOf(hero).MaxMp, 50);

	hero.buffs.Add(CharacterBuff::Create(BuffType::PotionBuff, IdOf("Potion"), 1));
	EXPECT_EQ(hp(), 310 + 7);
	EXPECT_TRUE(TotalsOf(hero).IsHide);
	hero.buffs.Clear();
	EXPECT_FALSE(TotalsOf(hero).IsHide);

	// A passive skill applies at its learned level, without the helmet's bonus levels.
	hero.skills.Add(CharacterSkill::Create(IdOf("Thick"), 0));
	// At learned level 0 the skill gives nothing, although the helmet raises its total level.
	EXPECT_EQ(hp(), 310);
	hero.skills.Set(0, CharacterSkill::Create(IdOf("Thick"), 2));
	EXPECT_EQ(hp(), 310 + 6);
	// The total level is 5 with the bonuses, but the hp above grew by only 6, the amount for the
	// two learned levels.
	EXPECT_EQ(TotalsOf(hero).Skills.Get(GameInstance::Skills().Find(IdOf("Thick"))), 1 + 2 + 2);

	// Two pieces of a set unlock its first effect, which doubles base strength.
	weapons->leftHand = Item("Shield");
	hero.SetEquipWeapons(weapons);
	// The set adds the base strength of 10 once more, which accounts for the last 100 hp at 10 per
	// point.
	EXPECT_EQ(hp(), 316 + 1000 + 100);
	EXPECT_EQ(strength(), 24.0f);
	// The base is now 20. With the helmet's 2 + 4 and the set's 20 it would reach 46, so the limit
	// of 30 applies.
	hero.attributes.Set(0, CharacterAttribute::Create(IdOf("Strength"), 15));
	EXPECT_EQ(strength(), 30.0f) << "no more than its maximum";
}

TEST(StatTotals, BrokenShieldKeepsAllButItsOwnArmor)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	const DamageElement *blunt = game.peer->content.Find<DamageElement>("Blunt");
	const DamageElement *fire = game.peer->content.Find<DamageElement>("Fire");
	const auto weapons = std::make_shared<EquipWeapons>();
	weapons->rightHand = Item("Sword");
	weapons->leftHand = Item("Shield");
	hero.SetEquipWeapons(weapons);
	EXPECT_EQ(TotalsOf(hero).Armors.Get(blunt), 24.0f);
	EXPECT_EQ(TotalsOf(hero).Armors.Get(fire), 3.0f);
	// Not quite zero, yet the shield's 20 armor is lost completely. The other 4 must remain, since
	// only the item's own armor depends on its condition.
	weapons->leftHand->durability = 0.05f;
	hero.SetEquipWeapons(weapons);
	EXPECT_EQ(TotalsOf(hero).Armors.Get(blunt), 4.0f);

	// A sword in an armor slot gives no armor.
	hero.SetEquipWeapons(std::make_shared<EquipWeapons>());
	// The hands were emptied first, so fire armor could come only from this slot.
	hero.equipItems.Add(Item("Sword"));
	EXPECT_EQ(TotalsOf(hero).Armors.Get(fire), 0.0f);
}

TEST(StatTotals, UnknownClassHasPointsButNoSkills)
{
	SmallGame game;
	PlayerCharacterData stranger;
	stranger.SetDataId(5);
	// Without a class there is no base, so 3 strength at 10 hp each is the whole total. The
	// learned skill does not count either.
	stranger.attributes.Add(CharacterAttribute::Create(IdOf("Strength"), 3));
	stranger.skills.Add(CharacterSkill::Create(IdOf("Cut"), 3));
	EXPECT_EQ(TotalsOf(stranger).MaxHp, 30);
	EXPECT_TRUE(TotalsOf(stranger).Skills.IsEmpty());
}

// The gameplay rule reads the cache while it is being rebuilt.
TEST(CharacterDataCache, RebuildsOnceAndAllowsReentrantReads)
{
	// The cache asks the rule for the weight while it is being built, so counting these calls
	// counts the rebuilds. The rule is declared before the game that points to it and is therefore
	// destroyed after it.
	struct CuriousRule : DefaultGameplayRule
	{
		int builds = 0;
		float GetTotalWeight(ICharacterData &character, const CharacterStats &stats) override
		{
			++builds;
			// This read happens inside the rebuild. It must return the totals reached so far, with
			// max hp already set; starting another rebuild would recurse without end.
			EXPECT_EQ(TotalsOf(character).MaxHp, 150);
			return 0.0f;
		}
	} rule;
	SmallGame game;
	game.Game().gameplayRule = &rule;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	EXPECT_EQ(TotalsOf(hero).MaxHp, 150);
	EXPECT_EQ(TotalsOf(hero).MaxHp, 150);
	EXPECT_EQ(rule.builds, 1);
	// Changes only mark the cache, so several in a row lead to a single rebuild at the next read.
	hero.SetLevel(1);
	hero.summons.Clear();
	hero.skillUsages.Clear();
	TotalsOf(hero);
	EXPECT_EQ(rule.builds, 2);
}

TEST(CharacterLookups, FindTheWeaponInUse)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	// The flag passes the preferred hand in and the hand found out. A missing weapon in that hand
	// switches to the other, and a shield does not count as a weapon, so the last row ends with
	// the default.
	const struct
	{
		const char *right, *left;
		bool wantsLeft;
		const char *found;
		bool isLeft;
	} cases[] = {
		{"Sword", "", true, "Sword", false},
		{"", "Sword", false, "Sword", true},
		{"Sword", "Sword", true, "Sword", true},
		{"", "Shield", true, "<DEFAULT_WEAPON>", false},
	};
	for (const auto &c : cases)
	{
		const auto weapons = std::make_shared<EquipWeapons>();
		if (*c.right)
			weapons->rightHand = Item(c.right);
		if (*c.left)
			weapons->leftHand = Item(c.left);
		hero.SetEquipWeapons(weapons);
		bool isLeftHand = c.wantsLeft;
		EXPECT_EQ(GetAvailableWeapon(hero, isLeftHand)->dataId, IdOf(c.found));
		EXPECT_EQ(isLeftHand, c.isLeft);
	}

	hero.SetEquipWeaponSet(2);
	// Asking for set 2 creates the missing sets, so the list then holds sets 0 to 2.
	EXPECT_TRUE(hero.GetEquipWeapons()->IsEmptyRightHandSlot());
	EXPECT_EQ(hero.selectableEquipWeapons.Count(), 3);
	const auto sword = Item("Sword");
	hero.GetEquipWeapons()->leftHand = sword;
	ItemLocation place;
	EXPECT_TRUE(IsEquipped(hero, sword->id, place));
	EXPECT_EQ(place.inventoryType, InventoryType::EquipWeaponLeft);
	EXPECT_EQ(place.equipWeaponSet, 2);
	const auto potion = Item("Potion");
	hero.nonEquipItems.Add(potion);
	// The item is found in the bag, so the answer is false, but the place is filled in all the
	// same.
	EXPECT_FALSE(IsEquipped(hero, potion->id, place));
	EXPECT_EQ(place.itemIndex, 0);
	EXPECT_EQ(place.item, potion);
}

}
