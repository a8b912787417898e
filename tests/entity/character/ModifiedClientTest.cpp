#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "tests/support/CombatWorld.h"
#include "world/drops/ItemDropEntity.h"

// A client that writes its own call messages (docs/network.md) for the character's 22 remote functions.
namespace Talvaro
{

namespace
{

// In wire order.
enum class CharacterFunction
{
	Attack,
	UseSkill,
	UseSkillWithAimPosition,
	PlayAttack,
	PlayUseSkill,
	PlayUseSkillWithAimPosition,
	PlayReload,
	SkillCastingInterrupted,
	PickupItem,
	DropItem,
	EquipArmor,
	EquipWeapon,
	UnEquipArmor,
	UnEquipWeapon,
	OnDead,
	OnRespawn,
	OnLevelUp,
	UnSummon,
	Reload,
	SwitchEquipWeaponSet,
	PickupLootBagItem,
	PickupAllLootBagItems,
};

class ModifiedClient : public testing::Test
{
protected:
	using enum CharacterFunction;
	using Short = std::int16_t;
	using Byte = std::uint8_t;
	struct Call
	{
		CharacterFunction function;
		std::vector<Byte> arguments;
	};
	template <class... Args> static Call Make(CharacterFunction function, Args... arguments)
	{
		NetWriter writer;
		(writer.Value(arguments), ...);
		return {function, writer.Bytes()};
	}

	void SetUp() override
	{
		// The functions of the base classes and the movement come first. Finds how many by trying each index.
		for (int index = 0; index < 16; ++index)
		{
			firstIndex = index + 7;
			auto &probe = world.AddHero(cheater, {50, 0, 0});
			world.Run(0.05f);
			Send(probe, Make(SwitchEquipWeaponSet, Byte{1}));
			const bool isFound = probe.EquipWeaponSet() == 1;
			probe.NetworkDestroy();
			if (isFound)
				return;
		}
		FAIL() << "NetFuncSwitchEquipWeaponSet not found";
	}

	// A hero for whom each of LegalCalls has an effect. The inventory is: sword, ring, bullets.
	BasePlayerCharacterEntity &AddStockedHero(TestWorld::Peer &owner)
	{
		const Vector3 position{10.0f * static_cast<float>(heroes++ % 9) - 40.0f, 0.0f, 0.0f};
		auto &hero = world.AddHero(owner, position);
		corpse.Self().SetPosition(position + Vector3(0.0f, 0.0f, 4.0f));
		world.Wield(hero, "Rifle");
		hero.GetEquipWeapons()->rightHand->ammo = 1;
		hero.SetEquipItems({Item("Helmet")});
		world.Give(hero, "Sword");
		world.Give(hero, "Ring");
		world.Give(hero, "Bullet", 5);
		world.Teach(hero, "Heal");
		const auto pet = CharacterSummon::Create(SummonType::Pet, IdOf("Whistle"));
		pet->Summon(hero, 1, 0.0f);
		hero.Summons().Add(pet);
		drop = ItemDropEntity::DropItem(hero, Item("Fang"), {})->GetObjectId();
		corpse.SetLootBag({Item("Potion")});
		world.Run(0.05f);
		return hero;
	}

	std::vector<Call> LegalCalls(BasePlayerCharacterEntity &hero) const
	{
		const std::uint32_t bag = corpse.GetObjectId();
		return {Make(Attack, false),
				Make(UseSkill, IdOf("Heal"), false),
				Make(UseSkillWithAimPosition, IdOf("Heal"), false, Zero),
				Make(PickupItem, drop),
				Make(DropItem, Short{2}, Short{1}),
				Make(EquipArmor, Short{1}, Byte{0}),
				Make(EquipWeapon, Short{0}, Byte{0}, false),
				Make(UnEquipArmor, Short{0}),
				Make(UnEquipWeapon, Byte{0}, false),
				Make(Reload, false),
				Make(SwitchEquipWeaponSet, Byte{1}),
				Make(PickupLootBagItem, bag, Short{0}, Short{-1}),
				Make(PickupAllLootBagItems, bag),
				Make(UnSummon, ObjectId(hero.Summons()[0]->objectId))};
	}

	void Send(const BaseGameEntity &target, const Call &call)
	{
		NetWriter message;
		message.Value(target.GetObjectId());
		message.Value(static_cast<Byte>(firstIndex + static_cast<int>(call.function)));
		message.Append(call.arguments);
		{
			const PeerScope scope(cheater.App());
			cheater.Manager().Client()->Send(211, message, Channel::Reliable);
		}
		world.Run(0.05f);
	}

	// Sends the call and returns whether anything about the hero, the loot bag or the set of objects has changed.
	bool HasEffect(BasePlayerCharacterEntity &hero, const Call &call)
	{
		const auto snapshot = [&]
		{
			NetWriter state;
			for (const ItemList *list : {&hero.NonEquipItems(), &hero.EquipItems(), (ItemList *)&corpse.LootBag()})
				for (const auto &item : *list)
					item->Serialize(state, true);
			for (const auto &hands : hero.SelectableWeaponSets())
				hands->Serialize(state, true);
			for (const int value :
				 {hero.CurrentHp(), hero.CurrentMp(), int{hero.Level()}, int{hero.EquipWeaponSet()},
				  int{hero.action.isAttackingOrUsingSkill}, hero.Summons().Count(), hero.EquipItems().Count(),
				  hero.SkillUsages().Count(), int(world.Host().Manager().Spawned().size())})
				state.Value(value);
			return state.Bytes();
		};
		const std::vector<Byte> before = snapshot();
		Send(hero, call);
		return snapshot() != before;
	}

	CombatWorld world;
	TestWorld::Peer &cheater = world.Join();
	BaseMonsterCharacterEntity &corpse = world.AddMonster("DummyEntity", {0, 0, 60});
	ObjectId drop;
	int firstIndex = 0, heroes = 0;
};

}

// Also shows that the other tests would notice an effect.
TEST_F(ModifiedClient, ReachesEachRequestUnderItsNumber)
{
	for (std::size_t i = 0; i < 14; ++i)
	{
		auto &hero = AddStockedHero(cheater);
		EXPECT_TRUE(HasEffect(hero, LegalCalls(hero)[i])) << i;
		hero.NetworkDestroy();
		world.Run(0.05f);
	}
}

TEST_F(ModifiedClient, CannotActForAnotherPlayerOrWhileDead)
{
	auto &victim = AddStockedHero(world.Host());
	for (const Call &call : LegalCalls(victim))
		EXPECT_FALSE(HasEffect(victim, call)) << static_cast<int>(call.function);

	auto &dead = AddStockedHero(cheater);
	world.Hit(dead, nullptr, 1000);
	for (const Call &call : LegalCalls(dead))
		if (call.function != UnSummon) // the dead may dismiss their pet
			EXPECT_FALSE(HasEffect(dead, call)) << static_cast<int>(call.function);
}

TEST_F(ModifiedClient, GainsNothingFromWrongArgumentsOrTheServersFunctions)
{
	auto &stranger = AddStockedHero(world.Host());
	auto &hero = AddStockedHero(cheater);
	const std::uint32_t bag = corpse.GetObjectId();
	std::vector<Call> calls{Make(PlayAttack, false, Byte{0}),
							Make(PlayUseSkill, false, Byte{0}, IdOf("Poison"), Short{99}),
							Make(PlayUseSkillWithAimPosition, false, Byte{255}, IdOf("Poison"), Short{99}, Zero),
							Make(PlayReload, false),
							Make(SkillCastingInterrupted),
							Make(OnDead),
							Make(OnRespawn),
							Make(OnLevelUp),
							Make(UseSkillWithAimPosition, IdOf("Heal"), false, Vector3(std::nanf(""))),
							Make(Reload, true),
							Make(EquipArmor, Short{1}, Byte{2}),
							Make(EquipArmor, Short{1}, Byte{255}),
							Make(EquipArmor, Short{0}, Byte{0}),
							Make(EquipWeapon, Short{0}, Byte{2}, false), // no window shows it
							Make(UnEquipWeapon, Byte{255}, false),
							Make(PickupLootBagItem, bag, Short{0}, Short{32767}),
							Make(DropItem, Short{2}, Short{0}),
							Make(EquipWeapon)};
	for (const std::int32_t skill : {0, -1, IdOf("Poison"), IdOf("Sword")})
		calls.insert(calls.end(), {Make(UseSkill, skill, true), Make(UseSkillWithAimPosition, skill, false, Zero)});
	for (const Short index : {Short{-1}, Short{32767}, Short{-32768}})
		calls.insert(calls.end(), {Make(DropItem, index, Short{1}), Make(DropItem, Short{2}, index),
								   Make(EquipArmor, index, Byte{0}), Make(EquipWeapon, index, Byte{0}, false),
								   Make(UnEquipArmor, index), Make(PickupLootBagItem, bag, index, Short{-1})});
	for (const std::uint32_t id : {0u, ~0u, stranger.GetObjectId().value, stranger.Summons()[0]->objectId})
		calls.insert(calls.end(), {Make(PickupItem, ObjectId(id)), Make(UnSummon, ObjectId(id)),
								   Make(PickupLootBagItem, id, Short{0}, Short{0}), Make(PickupAllLootBagItems, id)});
	int notices = 0;
	for (Event<> *event : {&hero.onDead, &hero.onRespawn, &hero.onLevelUp})
		event->Add(nullptr, [&] { ++notices; });

	for (const Call &call : calls)
		EXPECT_FALSE(HasEffect(hero, call)) << "call " << &call - calls.data();
	EXPECT_EQ(notices, 0);
	Send(hero, Make(SwitchEquipWeaponSet, Byte{255}));
	EXPECT_EQ(hero.EquipWeaponSet(), 1);
	EXPECT_EQ(hero.SelectableWeaponSets().Count(), 2);
}

TEST_F(ModifiedClient, OneOfTwoPlayersGetsADropThatBothAskForInTheSameFrame)
{
	auto &rival = world.Join();
	auto &first = world.AddHero(cheater), &second = world.AddHero(rival, {1, 0, 0});
	const ObjectId id = ItemDropEntity::DropItem(first, Item("Fang", 3), {})->GetObjectId();
	world.Run(0.2f);
	for (int repeat = 0; repeat < 2; ++repeat)
	{
		world.On(cheater, first)->Equipment().RequestPickupItem(id);
		world.On(rival, second)->Equipment().RequestPickupItem(id);
	}
	world.Run(0.2f);
	EXPECT_EQ(CountNonEquipItems(first, IdOf("Fang")) + CountNonEquipItems(second, IdOf("Fang")), 3);
}

}
