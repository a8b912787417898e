#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "entity/base/SyncRecords.h"
#include "tests/support/TestWorld.h"

using namespace Talvaro;

namespace
{

class Bearer : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<Bearer> &c) { c.Base<NetworkBehaviour>(); }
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

TEST(SyncRecords, SendRunningTimersAlone)
{
	RegisterClasses<Bearer>();
	TestWorld::Settings settings;
	settings.files = {{"Bearer.json", R"({"Bearer": {}})"}};
	settings.hasGameContent = false;
	TestWorld world(settings);
	auto &guest = world.Join();
	const ObjectId id = world.Host().Spawn("Bearer").Id();
	auto &server = *world.Host().Get<Bearer>(id);
	server.buffs.Add(CharacterBuff::Create(BuffType::SkillBuff, 11, 2));
	server.usages.Add(CharacterSkillUsage::Create(SkillUsageType::Skill, 12));
	server.summons.Add(CharacterSummon::Create(SummonType::Pet, 13));
	server.attributes.Add(CharacterAttribute::Create(14, 5));
	world.Run(0.3f);
	auto &client = *guest.Get<Bearer>(id);
	ASSERT_EQ(client.buffs.Count(), 1);
	EXPECT_EQ(client.buffs[0]->dataId, 11);
	const auto held = client.buffs[0];

	// Another buff in its place: who holds the old one learns the new time and nothing else.
	world.Host().App();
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
	EXPECT_EQ(client.buffs[0], held);
	EXPECT_EQ(held->dataId, 11);
	EXPECT_EQ(held->level, 2);
	EXPECT_EQ(held->buffRemainsDuration, 4.5f);
	EXPECT_EQ(client.usages[0]->coolDownRemainsDuration, 2.5f);
	EXPECT_EQ(client.summons[0]->dataId, 13);
	EXPECT_EQ(client.summons[0]->summonRemainsDuration, 1.5f);
	EXPECT_EQ(client.summons[0]->objectId, 70000u);
	EXPECT_EQ(client.attributes[0]->dataId, 15); // without a timer: the whole record
	EXPECT_EQ(client.weapons.Value()->rightHand->dataId, 42);
}

}
