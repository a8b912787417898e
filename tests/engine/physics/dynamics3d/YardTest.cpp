#include <fstream>

#include <glm/geometric.hpp>

#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/visual/RegisterVisual.h"
#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

// The scene "Yard": ground, slopes, stairs, a wall with a gap, a thin floor, a platform and a pool.
class YardTest : public testing::Test
{
protected:
	YardTest()
	{
		RegisterPhysics();
		RegisterVisual();
		TestPeer::Files files;
		for (const char *file :
			 {"scenes/Yard.json", "yard/YardBlock.json", "yard/YardStairs.json", "look/shapes/Block.json",
			  "look/sky/Day.json", "look/sky/Dusk.json", "look/sky/Night.json"})
		{
			std::ifstream stream(ContentFiles::DefaultFolder() + "/" + file);
			files.emplace_back(file, std::string(std::istreambuf_iterator<char>(stream), {}));
		}
		peer = std::make_unique<TestPeer>(files);
		loaded = (*peer)->scenes.LoadNow("Yard");
	}
	template <class T> RigidBody &Drop(Vector3 position)
	{
		SceneObject &object = SceneObject::Make(**peer, "Thing");
		object.SetPosition(position);
		object.Add<T>();
		return object.Add<RigidBody>();
	}
	std::unique_ptr<TestPeer> peer;
	bool loaded = false;
};

TEST_F(YardTest, BodiesFallSlideEnterWaterAndRest)
{
	ASSERT_TRUE(loaded);
	const struct
	{
		const char *where;
		Vector3 from, to;
	} cases[] = {
		{"flat ground", {0, 3, -3}, {0, 0.5f, -3}},
		{"platform", {10, 5, -6}, {10, 1.7f, -6}},
		{"thin floor", {0, 9, 8}, {0, 3.05f, 8}},
		{"pool", {-12, 5, 8}, {-12, 0.5f, 8}},
	};
	std::vector<RigidBody *> bodies;
	for (const auto &c : cases)
		bodies.push_back(&Drop<BoxCollider>(c.from));
	RigidBody &gentle = Drop<BoxCollider>({-14, 2.5f, -6}), &steep = Drop<BoxCollider>({-4, 6, -6});
	EventRecorder &wet = bodies[3]->Self().Add<EventRecorder>();
	wet.layers = MaskOf(Layers::Water);
	peer->Frames(400, 0.02);
	for (std::size_t i = 0; i < bodies.size(); ++i)
	{
		EXPECT_LT(glm::distance(bodies[i]->Position(), cases[i].to), 0.1f) << cases[i].where;
		EXPECT_EQ(bodies[i]->Velocity(), Zero) << cases[i].where;
	}
	EXPECT_EQ(wet.enters, 1);
	EXPECT_NEAR(gentle.Position().x, -14, 0.7f); // held by friction
	EXPECT_LT(steep.Position().x, -7.5f);        // it slid down
	EXPECT_EQ(gentle.Velocity(), Zero);
}

TEST_F(YardTest, AgentsPassTheGapAndClimbTheStairs)
{
	ASSERT_TRUE(loaded);
	Navigation &navigation = (*peer)->Get<Navigation>();
	ASSERT_TRUE(navigation.Build());
	SceneObject &object = SceneObject::Make(**peer, "Walker");
	object.SetPosition({-4, 0, 12});
	NavigationAgent &agent = object.Add<NavigationAgent>();
	agent.SetDestination({10, 1.2f, -6});
	peer->Frame(0); // a frame of zero length is harmless
	peer->Frames(900, 0.02);
	EXPECT_LT(glm::distance(agent.Position(), Vector3(10, 1.2f, -6)), 0.25f);
	EXPECT_FALSE(agent.Destination());
	// The wall stands on both sides of the gap, and the pool's rim is too high to climb.
	std::vector<Vector3> corners;
	EXPECT_EQ(navigation.FindPath({-4, 0, 12}, {-12, 0, 8}, corners), PathStatus::Partial);
}

}
