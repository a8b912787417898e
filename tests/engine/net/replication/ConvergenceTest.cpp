#include <random>

#include <gtest/gtest.h>

#include "tests/engine/net/replication/Hive.h"

namespace Talvaro
{
namespace
{

// Random writes by server and owners, changes of owner, despawns, observers that come and go, and scene changes.
class RandomSession
{
public:
	RandomSession(std::uint32_t seed, const LinkConditions &link) : random(seed), world(MakeSettings())
	{
		Server().visibleRange = 20.0f;
		for (int i = 0; i < 3; ++i)
			guests.push_back(&world.Join());
		world.Link() = link;
	}

	void Play(int frames)
	{
		for (int frame = 0; frame < frames; ++frame)
		{
			for (int i = 0; i < 3; ++i)
				Act();
			world.Run(step, step);
		}
	}

	// Returns the number of replicas that it compared.
	int RestAndCompare()
	{
		world.Run(6.0f, 0.05f);
		int compared = 0;
		for (TestWorld::Peer *guest : guests)
		{
			EXPECT_TRUE(guest->Manager().IsClientConnected());
			EXPECT_EQ(guest->App().scenes.ActiveName(), world.Host().App().scenes.ActiveName());
			for (NetworkIdentity *identity : guest->Manager().Spawned())
				EXPECT_TRUE(Server().Find(identity->Id())) << "a despawned object lingers";
		}
		for (NetworkIdentity *identity : Server().Spawned())
		{
			int replicas = 0;
			for (TestWorld::Peer *guest : guests)
				if (const Hive *copy = guest->Get<Hive>(identity->Id()))
				{
					Compare(*identity->Get<Hive>(), *copy, identity->Owner() == guest->Connection());
					++replicas;
				}
			// The host's client may observe it too.
			EXPECT_GE(replicas, identity->ObserverCount() - 1);
			compared += replicas;
		}
		return compared;
	}

private:
	static constexpr float step = 1.0f / 30.0f;

	static TestWorld::Settings MakeSettings()
	{
		TestWorld::Settings settings = HiveWorld();
		settings.files[0].second = R"({"Hive": {}, "NetworkTransform": {"ownerCanSend": true}})";
		settings.scene = "Meadow";
		return settings;
	}

	static void Compare(const Hive &hive, const Hive &copy, bool isOwner)
	{
		SCOPED_TRACE(fmt::format("object {}, owner: {}", hive.GetObjectId(), isOwner));
		EXPECT_EQ(copy.IsOwnerClient(), isOwner);
		EXPECT_EQ(copy.bees.Value(), hive.bees.Value());
		EXPECT_EQ(copy.title.Value(), hive.title.Value());
		EXPECT_EQ(copy.aim->x, hive.aim->x);
		EXPECT_EQ(copy.target.Value(), hive.target.Value());
		EXPECT_LT(Distance(copy.Position(), hive.Position()), 0.16f);
		std::vector<Comb> combs = hive.combs.Items();
		ASSERT_EQ(copy.combs.size(), combs.size());
		EXPECT_EQ(copy.mirroredCombCount, copy.combs.Count());
		for (std::size_t i = 0; i < combs.size() && !isOwner; ++i)
			combs[i].secret = copy.combs.Items()[i].secret; // a former owner still knows some
		EXPECT_EQ(copy.combs.Items(), combs);
		if (isOwner)
		{
			EXPECT_EQ(copy.gold.Value(), hive.gold.Value());
			EXPECT_EQ(copy.notes.Items(), hive.notes.Items());
		}
	}

	NetworkGameManager &Server() { return world.Host().Manager(); }
	int Below(std::size_t count) { return static_cast<int>(random() % count); }
	Vector3 Place() { return {Below(50), 0, Below(4)}; }
	ConnectionId AnyOwner() { return Below(6) == 0 ? NoConnection : world.Peers()[Below(4)]->Connection(); }

	void Act()
	{
		const auto spawned = Server().Spawned();
		if (Server().IsLoadingScene())
			return;
		if (spawned.size() < 5)
			return static_cast<void>(
				Server().Spawn(Instantiate(*world.Host().App().content.Template("Hive"), Place()), AnyOwner()));
		if (Below(2) == 0)
			ActOnServer(*spawned[Below(spawned.size())]->Get<Hive>());
		else
			for (NetworkIdentity *identity : guests[Below(guests.size())]->Manager().Spawned())
				if (identity->IsOwnerClient() && Below(2) == 0)
					WriteOwnerField(*identity->Get<Hive>());
	}

	void WriteOwnerField(Hive &hive)
	{
		const int choice = Below(3), value = Below(1000);
		if (choice == 0)
			hive.aim = Vector3(value, 0, 0);
		else if (choice == 1)
			hive.target = static_cast<std::uint32_t>(value);
		else if (hive.IsOwnerClient() || hive.GetConnectionId() == NoConnection)
			hive.SetPosition(hive.Position() + Vector3(Below(5) - 2, 0, 0));
	}

	void ActOnServer(Hive &hive)
	{
		const int choice = Below(100), value = Below(1000);
		const ObjectId id = hive.GetObjectId();
		if (choice < 25)
			WriteOwnerField(hive);
		else if (choice < 45)
			hive.bees = value;
		else if (choice < 50)
			hive.title = std::to_string(value);
		else if (choice < 55)
			hive.gold = value;
		else if (choice < 60)
			hive.notes.Add(value);
		else if (choice < 68)
			hive.combs.Count() < 4 ? hive.combs.Add({value, value}) : hive.combs.RemoveAt(Below(4));
		else if (choice < 82)
			hive.GetNetworkIdentity().SetOwner(AnyOwner());
		else if (choice < 92)
			hive.Get<NetworkTransform>()->Teleport(Place(), IdentityRotation);
		else if (choice < 98)
		{
			const bool isSceneObject = hive.GetNetworkIdentity().IsSceneObject();
			hive.NetworkDestroy();
			if (isSceneObject)
				Server().SpawnSceneObject(id, Place(), IdentityRotation, AnyOwner());
		}
		else if (Below(8) == 0)
			Server().ServerSceneChange(Below(4) ? "Meadow" : "Wood");
		else if (Below(8) == 0)
		{
			world.Leave(*guests.front());
			guests.erase(guests.begin());
			guests.push_back(&world.Join());
		}
	}

	std::mt19937 random;
	TestWorld world;
	std::vector<TestWorld::Peer *> guests;
};

// For other runs: --gtest_repeat=100 --gtest_shuffle.
TEST(Convergence, AllCopiesEqualTheServersAtEveryRest)
{
	const auto seed =
		static_cast<std::uint32_t>(testing::GTEST_FLAG(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 798);
	const LinkConditions links[] = {{}, {.delay = 0.15, .jitter = 0.1, .loss = 0.1, .duplicates = 0.05}};
	for (const LinkConditions &link : links)
	{
		RandomSession session(seed, link);
		int compared = 0;
		for (int rest = 0; rest < 40 && !HasFailure(); ++rest)
		{
			SCOPED_TRACE(fmt::format("seed {}, loss {}, rest {}", seed, link.loss, rest));
			session.Play(45);
			compared += session.RestAndCompare();
		}
		EXPECT_GT(compared, 200);
	}
}

TEST(Convergence, AnOwnersWritesAreNotUndoneByItsOwnEcho)
{
	TestWorld world(HiveWorld());
	auto &owner = world.Join();
	Hive &hive = *world.Host().Spawn("Hive", owner).Get<Hive>();
	hive.aim = Vector3(-1, 0, 0);
	world.Run(0.5f);
	world.Link() = {.delay = 0.15, .jitter = 0.1, .loss = 0.1};
	Hive &copy = *owner.Get<Hive>(hive.GetObjectId());
	for (std::uint32_t i = 1; i <= 40; ++i)
	{
		copy.target = 2 * i;
		copy.aim = Vector3(i, 0, 0);
		world.Run(0.05f);
		ASSERT_EQ(copy.target, 2 * i);
		ASSERT_EQ(copy.aim.Value(), Vector3(i, 0, 0));
	}
	world.Run(4.0f);
	EXPECT_EQ(hive.target, 80u);
	EXPECT_EQ(hive.aim->x, 40.0f);
}

}
}
