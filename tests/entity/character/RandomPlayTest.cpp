#include <cstdlib>
#include <map>
#include <set>

#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "core/items/BaseItem.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "tests/support/CombatWorld.h"
#include "world/drops/ItemDropEntity.h"
#include "world/player/PlayerItems.h"

// Fifty players in a crowd do everything at random. TALVARO_TEST_SEED selects another run.
namespace Talvaro
{

namespace
{

class RandomPlay : public testing::TestWithParam<InventorySystem>
{
protected:
	struct Player
	{
		BasePlayerCharacterEntity *hero;
		TestWorld::Peer *owner;
		int deaths = 0, notices = 0; // as the server's hp tell, and as the owner was told
		bool isDead = false;
	};
	using Totals = std::map<std::string, int>;

	void AddPlayer(TestWorld::Peer &owner, Vector3 position)
	{
		auto &hero = world.AddHero(owner, position);
		world.Wield(hero, "Rifle");
		for (const char *item : {"Sword", "Dagger", "Greatsword", "Shield", "Helmet", "Ring"})
			world.Give(hero, item);
		world.Give(hero, "Bullet", 15);
		world.Give(hero, "Potion", 4);
		for (const char *skill : {"Heal", "Poison", "CallWolf"})
			world.Teach(hero, skill);
		players.push_back({&hero, &owner});
	}

	void Watch(Player &player)
	{
		world.On(*player.owner, *player.hero)->onDead.Add(nullptr, [&player] { ++player.notices; });
		player.hero->onCurrentHpChange.Add(nullptr,
										   [&player](int hp)
										   {
											   player.deaths += hp <= 0 && !player.isDead;
											   player.isDead = hp <= 0;
										   });
		// A shot begun before death still fires. If the respawned player has put the rifle away, it takes no round.
		player.hero->AttackComponent().onAttackRoutine.Add(
			nullptr,
			[this, &player](bool, const CharacterItem *weapon, int, const DamageAmounts &, Vector3) {
				shots += weapon->dataId == IdOf("Rifle") && weapon->id == player.hero->GetEquipWeapons()->rightHand->id;
			});
		player.hero->onApplyBuff.Add(nullptr, [this](int, BuffType type, std::int16_t)
									 { potionsDrunk += type == BuffType::PotionBuff; });
	}

	void Act(Player &player)
	{
		const std::vector<ItemDropEntity *> drops = world.Host().App().scenes.All<ItemDropEntity>();
		const ObjectId drop = drops.empty() ? ObjectId{} : drops[Draw<std::size_t>(drops.size())]->GetObjectId();
		const int action = Draw<int>(17);
		if (action == 0)
			return world.Hit(*player.hero, nullptr, 70);

		const auto hero = world.On(*player.owner, *player.hero);
		CharacterEquipmentComponent &equipment = hero->Equipment();
		const auto slot = Draw<std::int16_t>(hero->NonEquipItems().size() + 1);
		const auto set = Draw<std::uint8_t>(2);
		const bool isLeft = Draw<int>(4) == 0;
		const char *skills[] = {"Heal", "Poison", "CallWolf"};
		if (hero->IsDead() && action < 8)
			hero->RequestRespawn();
		else if (action <= 2)
			equipment.RequestEquipItem(slot);
		else if (action == 3)
			equipment.RequestEquipWeapon(slot, set, isLeft);
		else if (action == 4)
			isLeft ? equipment.RequestUnEquipArmor(set) : equipment.RequestUnEquipWeapon(set, Draw<int>(2));
		else if (action == 5)
			equipment.RequestSwitchEquipWeaponSet(set);
		else if (action <= 7)
			hero->AttackComponent().RequestReload(false);
		else if (action <= 10)
			hero->AttackComponent().RequestAttack(isLeft);
		else if (action == 11)
			equipment.RequestDropItem(slot, 1 + Draw<std::int16_t>(2));
		else if (action == 12)
			equipment.RequestPickupItem(drop);
		else if (action == 13)
			hero->Loot().RequestPickupLootBagItem(chest.GetObjectId(), Draw<std::int16_t>(8), isLeft ? -1 : slot);
		else if (action == 14 && Draw<int>(40) == 0)
			hero->Loot().RequestPickupAllLootBagItems(chest.GetObjectId());
		else if (action == 15)
			hero->Items().RequestUseItem(slot);
		else
			hero->SkillComponent().RequestUseSkill(IdOf(skills[Draw<int>(3)]), false);
	}

	// How many of each item exist on the server, loaded bullets included. Fails on an id that exists twice.
	Totals CountItems()
	{
		Totals totals;
		std::set<std::string> ids;
		const auto count = [&](const Shared<CharacterItem> &item)
		{
			if (IsEmptySlot(item))
				return;
			EXPECT_TRUE(ids.insert(item->id).second) << "two of " << item->GetItem()->Name() << " " << item->id;
			totals[item->GetItem()->Name()] += item->amount;
			totals["Bullet"] += item->ammo;
		};
		for (const Player &player : players)
		{
			std::ranges::for_each(player.hero->NonEquipItems(), count);
			std::ranges::for_each(player.hero->EquipItems(), count);
			for (const auto &hands : player.hero->SelectableWeaponSets())
				for (const auto &item : {hands->rightHand, hands->leftHand})
					count(item);
		}
		std::ranges::for_each(chest.LootBag(), count);
		for (const ItemDropEntity *drop : world.Host().App().scenes.All<ItemDropEntity>())
			count(drop->dropData);
		return totals;
	}

	template <class T> T Draw(std::size_t count) { return static_cast<T>(random.Range(0, static_cast<int>(count))); }

	std::vector<Player> players;
	int shots = 0, potionsDrunk = 0;
	CombatWorld world{{.link = {.delay = 0.05}, .inventorySystem = GetParam()}};
	BaseMonsterCharacterEntity &chest = world.AddMonster("DummyEntity", {0, 0, 90});
	Random random{std::getenv("TALVARO_TEST_SEED") ? std::strtoull(std::getenv("TALVARO_TEST_SEED"), nullptr, 10) : 1};
};

}

TEST_P(RandomPlay, LosesNothingDoublesNothingAndLeavesNobodyStuck)
{
	constexpr float step = 0.05f, longestAction = 2.0f;
	auto &guest = world.Join();
	for (int i = 0; i < 50; ++i)
	{
		AddPlayer(i % 2 ? guest : world.Host(), {static_cast<float>(i % 7), 0.0f, static_cast<float>(i / 7) * 1.2f});
		chest.LootBag().Add(i % 2 ? Item("Bullet", 25) : Item("Ring"));
	}
	world.Run(0.3f, step);
	for (Player &player : players)
		Watch(player);
	const Totals initial = CountItems();

	for (int frame = 0; frame < 400 && !HasFailure(); ++frame)
	{
		for (int i = 0; i < 12; ++i)
			Act(players[Draw<std::size_t>(players.size())]);
		world.Run(step, step);
		if (frame % 10 == 0)
		{
			Totals totals = CountItems();
			totals["Bullet"] += shots;
			totals["Potion"] += potionsDrunk;
			EXPECT_EQ(totals, initial) << "in frame " << frame;
		}
	}

	// Everybody comes to rest, and every death has been told exactly once.
	world.Run(longestAction + 0.5f, step);
	int deaths = 0;
	for (Player &player : players)
	{
		EXPECT_FALSE(player.hero->action.isAttackingOrUsingSkill);
		EXPECT_FALSE(world.On(guest, *player.hero)->action.isAttackingOrUsingSkill);
	}
	for (Player &player : players) // poison and wolves could otherwise kill somebody while the notices are counted
	{
		player.hero->enteredSafeAreas = 1;
		player.hero->Buffs().Clear();
	}
	world.Run(0.3f, step);
	for (const Player &player : players)
	{
		EXPECT_EQ(player.notices, player.deaths);
		deaths += player.deaths;
	}
	EXPECT_GT(deaths, 25);
	EXPECT_GT(shots, 10);
	EXPECT_GT(potionsDrunk, 0);
}

INSTANTIATE_TEST_SUITE_P(SlotModes, RandomPlay, testing::Values(InventorySystem::Simple, InventorySystem::LimitSlots));

}
