#include <gtest/gtest.h>

#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "model/effects/GameEffect.h"
#include "tests/support/CombatWorld.h"

namespace Talvaro
{

TEST(DamageableEntity, PlaysTheSelectedHitEffectWhenDamageIsConfirmed)
{
	const std::string effect = R"({"GameEffect": {"poolSize": 1, "effectSocket": "Body", "lifeTime": 0.05}})";
	CombatWorld world({.files = {{"TimedModel.json", R"({"AnimatorCharacterModel": {
			"effectContainers": [{"effectSocket": "Body", "transform": "this"}]}})"},
								 {"Chips.json", effect},
								 {"Flames.json", effect},
								 {"Fumes.json", effect},
								 {"Fire.json", R"({"class": "DamageElement", "damageHitEffects": ["Flames"]})"},
								 {"Poison.json", R"({"class": "Skill", "damageHitEffects": ["Fumes"]})"}}});
	Application &app = world.Host().App();
	GameInstance::Singleton()->defaultDamageHitEffects = {app.content.Template<PoolDescriptor>("Chips")};
	auto &dummy = world.AddMonster("DummyEntity", Zero);
	world.Run(0.1f);

	using enum CombatAmountType;
	const struct
	{
		std::vector<const char *> elements;
		const char *skill;
		std::vector<CombatAmountType> results;
		std::string played;
	} cases[] = {
		{{"Blunt", "Fire"}, "Poison", {NormalDamage}, "Fumes"},
		{{"Blunt", "Fire"}, "Heal", {CriticalDamage, NormalDamage}, "Flames"},
		{{"Blunt"}, "", {HpRecovery, BlockedDamage}, "Chips"},
		{{"Fire"}, "", {Miss, NormalDamage}, ""},
	};
	for (const auto &c : cases)
	{
		DamageAmounts amounts;
		for (const char *element : c.elements)
			amounts[app.content.Find<DamageElement>(element)] = {1.0f, 1.0f};
		dummy.PlayHitEffects(amounts, GameInstance::Skills().Find(IdOf(c.skill)));
		for (const CombatAmountType type : c.results)
			dummy.RequestCombatAmount(type, 1);

		std::string played;
		for (const GameEffect *instance : app.scenes.All<GameEffect>())
			played += instance->ObjectPrefab()->Self().Name();
		EXPECT_EQ(played, c.played);
		world.Run(0.1f);
	}
}

TEST(DamageableEntity, SparklesWhileItsLootBagHoldsItems)
{
	CombatWorld world(
		{.files = {{"Sparkle.json", R"({"active": false})"},
				   {"RichEntity.json",
					R"({"from": "DummyEntity", "MonsterCharacterEntity": {"lootSparkleEffect": "Sparkle"}})"}}});
	auto &guest = world.Join();
	auto &dummy = world.AddMonster("RichEntity", Zero);
	const auto guestSeesSparkle = [&]
	{
		world.Run(0.2f);
		const SceneObject *sparkle = world.On(guest, dummy)->Self().Child("Sparkle");
		return sparkle && sparkle->IsActive();
	};
	EXPECT_FALSE(guestSeesSparkle());

	const auto fang = Item("Fang");
	dummy.SetLootBag({fang, Item("Ring")});
	dummy.RemoveLootItemAt(-1);
	dummy.RemoveLootItemAt(2);
	dummy.RemoveLootItems({fang, fang->Clone()});
	EXPECT_TRUE(guestSeesSparkle());
	ASSERT_EQ(dummy.LootBag().Count(), 1);

	dummy.RemoveLootItemAt(0);
	EXPECT_FALSE(guestSeesSparkle());
}

}
