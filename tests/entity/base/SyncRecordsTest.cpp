#include <gtest/gtest.h>

#include "character/records/PlayerCharacterData.h"
#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "entity/base/SyncRecords.h"
#include "tests/support/TestWorld.h"

using namespace Talvaro;

namespace
{

class RecordHolder : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<RecordHolder> &c) { c.Base<NetworkBehaviour>(); }
	SyncListCharacterBuff buffs;
	SyncListCharacterSkillUsage usages;
	SyncListCharacterSummon summons;
	SyncListCharacterAttribute attributes;
	SyncFieldEquipWeapons weapons;

protected:
	void SetupNetwork(NetworkSetup &net) override
	{
		net.List(buffs);
		net.List(usages);
		net.List(summons);
		net.List(attributes);
		net.Field(weapons, {.channel = Channel::Reliable});
	}
};

// Reads its active weapon set in the list's handler, as a character does to show the weapons.
class WeaponHolder : public NetworkBehaviour, public PlayerCharacterData
{
public:
	static void Describe(ClassInfo<WeaponHolder> &c) { c.Base<NetworkBehaviour>(); }
	Records<EquipWeapons> &SelectableWeaponSets() override { return sets; }

protected:
	void OnCreate() override { GetEquipWeapons(); }
	void SetupNetwork(NetworkSetup &net) override
	{
		net.List(sets);
		sets.onOperation.Add(this, [this](ListOperation, int) { GetEquipWeapons(); });
	}

private:
	SyncListEquipWeapons sets;
};

TEST(SyncRecords, OnlyTheServerPadsWeaponSets)
{
	RegisterClasses<WeaponHolder>();
	TestWorld world({.files = {{"Holder.json", R"({"WeaponHolder": {}})"}}, .hasGameContent = false});
	auto &guest = world.Join();
	auto &server = *world.Host().Spawn("Holder").Get<WeaponHolder>();
	world.Run(0.2f);
	server.SelectableWeaponSets().Assign({std::make_shared<EquipWeapons>(), std::make_shared<EquipWeapons>()});
	EXPECT_EQ(server.SelectableWeaponSets().Count(), 2);
	server.SetEquipWeaponSet(2);
	server.GetEquipWeapons();
	world.Run(0.2f);
	EXPECT_EQ(server.SelectableWeaponSets().Count(), 3);
	EXPECT_EQ(guest.Get<WeaponHolder>(server.GetObjectId())->SelectableWeaponSets().Count(), 3);
}

TEST(SyncRecords, SetAndDirtySendOnlyTheTimer)
{
	RegisterClasses<RecordHolder>();
	TestWorld::Settings settings;
	settings.files = {{"RecordHolder.json", R"({"RecordHolder": {}})"}};
	settings.hasGameContent = false;
	TestWorld world(settings);
	auto &guest = world.Join();
	const ObjectId id = world.Host().Spawn("RecordHolder").Id();
	auto &server = *world.Host().Get<RecordHolder>(id);
	server.buffs.Add(CharacterBuff::Create(BuffType::SkillBuff, 11, 2));
	server.usages.Add(CharacterSkillUsage::Create(SkillUsageType::Skill, 12));
	server.summons.Add(CharacterSummon::Create(SummonType::Pet, 13));
	server.attributes.Add(CharacterAttribute::Create(14, 5));
	world.Run(0.3f);
	auto &client = *guest.Get<RecordHolder>(id);
	ASSERT_EQ(client.buffs.Count(), 1);
	EXPECT_EQ(client.buffs[0]->dataId, 11);
	const auto original = client.buffs[0];

	// Replacing a buff with Set updates only the timer of the client's existing record.
	const PeerScope onHost(world.Host().App());
	auto other = CharacterBuff::Create(BuffType::SkillDebuff, 99, 7);
	other->buffRemainsDuration = 4.5f;
	server.buffs.Set(0, other);
	server.usages[0]->coolDownRemainsDuration = 2.5f;
	server.usages.Dirty(0);
	server.summons[0]->summonRemainsDuration = 1.5f;
	server.summons[0]->objectId = 70000;
	server.summons.Dirty(0);
	server.attributes.Set(0, CharacterAttribute::Create(15, 6));
	server.weapons->get()->rightHand = CharacterItem::Create(42);
	server.weapons = server.weapons.Value();
	world.Run(0.3f);
	EXPECT_EQ(client.buffs[0], original);
	EXPECT_EQ(original->dataId, 11);
	EXPECT_EQ(original->level, 2);
	EXPECT_EQ(original->buffRemainsDuration, 4.5f);
	EXPECT_EQ(client.usages[0]->coolDownRemainsDuration, 2.5f);
	EXPECT_EQ(client.summons[0]->dataId, 13);
	EXPECT_EQ(client.summons[0]->summonRemainsDuration, 1.5f);
	EXPECT_EQ(client.summons[0]->objectId, 70000u);
	EXPECT_EQ(client.attributes[0]->dataId, 15); // without a timer: the whole record
	EXPECT_EQ(client.weapons.Value()->rightHand->dataId, 42);
}

}
