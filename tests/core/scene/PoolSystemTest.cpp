/*
 * Checks pooled scene instances from end to end: taking them from a template, giving them back at
 * once or after a delay, replacing them after a scene change, and warning about those that have no
 * pool. Each test gets a fresh peer whose in-memory content supplies the templates. The pool is
 * watched from outside, through the number of PoolDescriptor components in the scenes and through
 * whether an instance is active.
 */
#include "core/scene/PoolSystem.h"

#include <gtest/gtest.h>

#include "engine/core/text/Log.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

class PoolSystemTest : public testing::Test
{
protected:
	PoolSystemTest()
	{
		// The peer already exists here, but no template has been loaded yet; the class has to be
		// known before the JSON that names it is read.
		RegisterClasses<PoolDescriptor>();
		spark = peer->content.Template<PoolDescriptor>("Spark");
	}
	int CountInstances() { return static_cast<int>(peer.App().scenes.All<PoolDescriptor>(true).size()); }

	TestPeer peer{{{"Spark.json", R"({"PoolDescriptor": {"poolSize": 3}})"},
				   {"scenes/Next.json", "{}"},
				   {"Brief.json", R"j({"PoolDescriptor": {"poolSize": 1, "onGetInstance": "PushBack(0.5)"}})j"}}};
	PoolDescriptor *spark;
};

TEST_F(PoolSystemTest, ReusesReturnedInstances)
{
	std::vector<PoolDescriptor *> taken;
	// One more than the poolSize of 3, so the fourth request has to add an instance.
	for (int i = 0; i < 4; ++i)
		taken.push_back(PoolSystem::GetInstance(spark, {static_cast<float>(i), 0, 0}));
	EXPECT_EQ(CountInstances(), 4);
	EXPECT_TRUE(taken[3]->Self().IsActive());
	EXPECT_EQ(taken[3]->Position(), Vector3(3, 0, 0));

	for (PoolDescriptor *instance : taken)
		instance->PushBack();
	taken[0]->PushBack(); // a second PushBack is ignored
	EXPECT_FALSE(taken[0]->Self().IsActive());
	// The set drops duplicates. Had the second PushBack queued taken[0] twice, it would be handed
	// out twice and the set would be smaller than taken.
	std::set<PoolDescriptor *> again;
	for (int i = 0; i < 4; ++i)
		again.insert(PoolSystem::GetInstance(spark));
	EXPECT_EQ(again, std::set(taken.begin(), taken.end()));
	EXPECT_EQ(PoolSystem::GetInstance(nullptr), nullptr);
}

TEST_F(PoolSystemTest, DelayedPushBackUsesScaledTime)
{
	PoolDescriptor *instance = PoolSystem::GetInstance(spark);
	instance->PushBack(1.0f);
	peer.App().clock.SetScale(0.5f);
	// At scale 0.5, 1.5 seconds count as 0.75, short of the delay of 1; the next 0.6 bring the
	// total to 1.05.
	peer.Run(1.5);
	EXPECT_TRUE(instance->Self().IsActive());
	peer.Run(0.6);
	EXPECT_FALSE(instance->Self().IsActive());
}

TEST_F(PoolSystemTest, ContentCanSetAnInstancesLifetime)
{
	PoolDescriptor *instance = PoolSystem::GetInstance(peer->content.Template<PoolDescriptor>("Brief"));
	for (int uses = 0; uses < 2; ++uses)
	{
		// The 0.5 seconds of onGetInstance lie between 0.4 and 0.6. The second round shows that
		// the delay starts anew when the instance is reused.
		peer.Run(0.4);
		EXPECT_TRUE(instance->Self().IsActive());
		peer.Run(0.2);
		EXPECT_FALSE(instance->Self().IsActive());
		EXPECT_EQ(PoolSystem::GetInstance(instance->ObjectPrefab()), instance);
	}
}

TEST_F(PoolSystemTest, SurvivesASceneChange)
{
	PoolSystem::InitPool(spark);
	peer.App().scenes.LoadNow("Next");
	peer.Frame();
	EXPECT_EQ(CountInstances(), 0);
	EXPECT_NE(PoolSystem::GetInstance(spark), nullptr);
}

TEST_F(PoolSystemTest, WarnsAboutInstancesWithoutAPool)
{
	PoolDescriptor *used = PoolSystem::GetInstance(spark);
	// This leaves an instance with a prefab but without a pool. The one made directly below has no
	// prefab either, hence the two different warnings.
	PoolSystem::Clear();
	std::vector<std::string> lines;
	LogListener listener([&](LogLevel, const std::string &line) { lines.push_back(line); });
	used->PushBack();
	peer.Make<PoolDescriptor>().PushBack();
	ASSERT_EQ(lines.size(), 2u);
	EXPECT_NE(lines[0].find("does not initailized yet."), std::string::npos) << lines[0];
	EXPECT_NE(lines[1].find("The instance's prefab is empty"), std::string::npos) << lines[1];
	EXPECT_TRUE(used->Self().IsActive());
}
