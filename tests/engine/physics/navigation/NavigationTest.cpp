#include <unistd.h>

#include <filesystem>
#include <fstream>

#include <glm/geometric.hpp>

#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/physics/navigation/NavigationBlock.h"
#include "tests/support/PhysicsBench.h"

using namespace Talvaro;

namespace
{

// Flat ground 40 by 40, with a wall across it at x = 0 that leaves a gap at z from 12 to 15.
class NavigationTest : public PhysicsTest
{
protected:
	NavigationTest()
	{
		Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
		Box("Wall", {0, 1.5f, -4}, {1, 3, 32});
		Box("Wall", {0, 1.5f, 17.5f}, {1, 3, 5});
	}
	Navigation &Ways() { return peer->Get<Navigation>(); }
	NavigationAgent &Agent(Vector3 position)
	{
		NavigationAgent &agent = Make<CapsuleCollider>("Agent", position).Self().Add<NavigationAgent>();
		agent.Get<CapsuleCollider>()->SetCenter({0, 1, 0});
		return agent;
	}
	void Run(float seconds) { peer.Run(seconds, 0.02); }
};

TEST_F(NavigationTest, FindsPointsAndPaths)
{
	ASSERT_TRUE(Ways().Build());
	const auto near = Ways().NearestPoint({5, 3, 5}, 5);
	ASSERT_TRUE(near);
	EXPECT_LT(glm::distance(*near, Vector3(5, 0, 5)), 0.1f);
	EXPECT_FALSE(Ways().NearestPoint({5, 3, 5}, 1));
	EXPECT_FALSE(Ways().NearestPoint({50, 0, 0}, 5));

	std::vector<Vector3> corners;
	EXPECT_EQ(Ways().FindPath({-10, 0, 0}, {10, 0, 0}, corners), PathEnd::Destination);
	ASSERT_GE(corners.size(), 3u);
	EXPECT_LT(glm::distance(corners.front(), Vector3(-10, 0, 0)), 0.1f);
	EXPECT_LT(glm::distance(corners.back(), Vector3(10, 0, 0)), 0.1f);
	EXPECT_NEAR(corners[1].z, 13, 1.5f); // through the gap
	// Off the mesh: the nearest point that can be reached.
	EXPECT_EQ(Ways().FindPath({-10, 0, 0}, {-30, 0, 5}, corners), PathEnd::Nearest);
	EXPECT_LT(glm::distance(corners.back(), Vector3(-19.4f, 0, 5)), 0.5f);
	EXPECT_EQ(Ways().FindPath({-100, 0, 0}, {10, 0, 0}, corners), PathEnd::None);
	// Not into the wall, although there is room inside it.
	EXPECT_FALSE(Ways().NearestPoint({0, 0, 0}, 0.3f));
}

TEST_F(NavigationTest, AgentsWalkRoundTheWallAndStopWhenTold)
{
	ASSERT_TRUE(Ways().Build());
	NavigationAgent &agent = Agent({-10, 0, 0});
	EXPECT_EQ(agent.Velocity(), Zero);
	agent.SetDestination({10, 0, 0});
	Run(1);
	EXPECT_NEAR(glm::length(agent.Velocity()), agent.speed, 0.2f);
	agent.SetStopped(true);
	const Vector3 place = agent.Position();
	EXPECT_EQ(agent.Velocity(), Zero);
	Run(1);
	EXPECT_EQ(agent.Position(), place);
	agent.SetStopped(false);
	float throughAt = 0;
	for (int i = 0; i < 1000 && agent.Destination(); ++i)
	{
		const Vector3 before = agent.Position();
		Run(0.02f);
		if (before.x < 0 && agent.Position().x >= 0)
			throughAt = agent.Position().z;
	}
	EXPECT_NEAR(throughAt, 13.5f, 1.5f);
	EXPECT_LT(glm::distance(agent.Position(), Vector3(10, 0, 0)), 0.2f);
	EXPECT_EQ(agent.Velocity(), Zero);

	agent.stoppingDistance = 3;
	agent.SetDestination({10, 0, 10});
	Run(5);
	EXPECT_NEAR(agent.Position().z, 7, 0.3f);
	// Put somewhere else on its way, it goes on from there.
	agent.stoppingDistance = 0;
	agent.SetDestination({15, 0, 15});
	Run(0.5f);
	agent.SetPosition({15, 0, -15});
	Run(12);
	EXPECT_LT(glm::distance(agent.Position(), Vector3(15, 0, 15)), 0.2f);
}

TEST_F(NavigationTest, BlocksTurnWalkersAndLetThemThroughAgain)
{
	ASSERT_TRUE(Ways().Build());
	NavigationAgent &agent = Agent({-10, 0, 13});
	agent.SetDestination({10, 0, 13});
	Run(1);
	BoxCollider &door = Box("Door", {0, 1.5f, 13.5f}, {0.5f, 3, 3});
	NavigationBlock &block = door.Self().Add<NavigationBlock>();
	Run(8);
	EXPECT_LT(glm::distance(agent.Position(), Vector3(-1, 0, 13)), 0.5f); // waits as near as it can come
	EXPECT_EQ(agent.Velocity(), Zero);
	EXPECT_TRUE(agent.Destination());
	EXPECT_FALSE(Ways().NearestPoint({0, 0, 13.5f}, 0.3f));
	block.SetEnabled(false);
	Run(10);
	EXPECT_LT(glm::distance(agent.Position(), Vector3(10, 0, 13)), 0.2f);

	// A long, turned block is where its box is.
	NavigationBlock &long_ = SceneObject::Make(*peer, "Long").Add<NavigationBlock>();
	long_.size = {20, 2, 1};
	long_.Self().SetPlace({-10, 1, 0}, FromEuler({0, 30, 0}));
	Ways().FinishBlocks();
	const Vector3 along = long_.Rotation() * Right;
	for (const float at : {-9.0f, -3.0f, 0.0f, 5.0f, 9.0f})
		EXPECT_FALSE(Ways().NearestPoint(Vector3(-10, 0, 0) + along * at, 0.3f)) << at;
	EXPECT_TRUE(Ways().NearestPoint(Vector3(-10, 0, 0) + Vector3(along.x, 0, -along.z) * 8.0f, 0.3f));
	long_.Self().DestroyNow();
	Ways().FinishBlocks();
	EXPECT_TRUE(Ways().NearestPoint({-10, 0, 0}, 0.3f));
}

TEST_F(NavigationTest, WalkersGoRoundThoseWhoStand)
{
	ASSERT_TRUE(Ways().Build());
	NavigationAgent &still = Agent({-10, 0, 0});
	NavigationAgent &walker = Agent({-10, 0, -8});
	walker.SetDestination({-10, 0, 8});
	float nearest = 100;
	for (int i = 0; i < 400; ++i)
	{
		Run(0.02f);
		nearest = std::min(nearest, glm::distance(walker.Position(), still.Position()));
	}
	EXPECT_GT(nearest, 0.7f);
	EXPECT_LT(glm::distance(walker.Position(), Vector3(-10, 0, 8)), 0.2f);
	EXPECT_EQ(still.Position(), Vector3(-10, 0, 0));
}

TEST_F(NavigationTest, MeshesAreStoredAndKnowTheirGround)
{
	const auto file = std::filesystem::temp_directory_path() / ("talvaro" + std::to_string(getpid()) + ".navmesh");
	ASSERT_TRUE(Ways().Build());
	EXPECT_TRUE(Ways().IsUpToDate());
	ASSERT_TRUE(Ways().Save(file));
	Box("New wall", {5, 1, 5}, {4, 2, 1});
	EXPECT_FALSE(Ways().IsUpToDate());
	ASSERT_TRUE(Ways().Build());
	EXPECT_FALSE(Ways().NearestPoint({5, 0, 5}, 0.2f));
	ASSERT_TRUE(Ways().Load(file));
	EXPECT_TRUE(Ways().NearestPoint({5, 0, 5}, 0.2f));

	// Any damage is noticed.
	std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp(300).put('x').put('y');
	EXPECT_FALSE(Ways().Load(file));
	EXPECT_FALSE(Ways().HasMesh());
	EXPECT_FALSE(Ways().NearestPoint({5, 0, 5}, 5));
	std::ofstream(file) << "short";
	EXPECT_FALSE(Ways().Load(file));
	std::filesystem::remove(file);
	NavigationAgent &agent = Agent({5, 0, -5});
	agent.SetDestination({5, 0, 10});
	Run(0.5f);
	EXPECT_EQ(agent.Position(), Vector3(5, 0, -5));
}

}
