#include <glm/geometric.hpp>

#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

// Ground, slopes, stairs, a wall with a gap, a thin floor, a platform and a pool.
const TestPeer::Files yardFiles = {
	{"Block.json", R"({"BoxCollider": {"center": [0, 0.5, 0]}})"},
	{"Stairs.json", R"({"children": {
		"Step 1": {"from": "Block", "position": [0, 0, 0], "scale": [0.5, 0.2, 3]},
		"Step 2": {"from": "Block", "position": [0.5, 0, 0], "scale": [0.5, 0.4, 3]},
		"Step 3": {"from": "Block", "position": [1, 0, 0], "scale": [0.5, 0.6, 3]},
		"Step 4": {"from": "Block", "position": [1.5, 0, 0], "scale": [0.5, 0.8, 3]},
		"Step 5": {"from": "Block", "position": [2, 0, 0], "scale": [0.5, 1, 3]},
		"Step 6": {"from": "Block", "position": [2.5, 0, 0], "scale": [0.5, 1.2, 3]}}})"},
	{"scenes/Yard.json", R"({"children": {
		"Ground": {"from": "Block", "position": [0, -1, 0], "scale": [40, 1, 30]},
		"Slope": {"from": "Block", "position": [-14, 0.2, -6], "rotation": [0, 0, 20], "scale": [8, 0.4, 4]},
		"Steep slope": {"from": "Block", "position": [-5, 1, -6], "rotation": [0, 0, 50], "scale": [8, 0.4, 4]},
		"Stairs": {"from": "Stairs", "position": [5, 0, -6]},
		"Platform": {"from": "Block", "position": [10, 0, -6], "scale": [4.5, 1.2, 4]},
		"Wall": {"from": "Block", "position": [-6, 0, 1], "scale": [28, 3, 0.5]},
		"Wall behind the gap": {"from": "Block", "position": [15, 0, 1], "scale": [10, 3, 0.5]},
		"Thin floor": {"from": "Block", "position": [0, 2.5, 8], "scale": [6, 0.05, 6]},
		"Pool": {
			"position": [-12, 0, 8],
			"children": {
				"Left": {"from": "Block", "position": [-3, 0, 0], "scale": [0.3, 1.5, 6.3]},
				"Right": {"from": "Block", "position": [3, 0, 0], "scale": [0.3, 1.5, 6.3]},
				"Front": {"from": "Block", "position": [0, 0, -3], "scale": [6.3, 1.5, 0.3]},
				"Back": {"from": "Block", "position": [0, 0, 3], "scale": [6.3, 1.5, 0.3]},
				"Water": {"layer": 4, "position": [0, 0.65, 0], "BoxCollider": {"isTrigger": true, "size": [5.7, 1.3, 5.7]}}
			}
		}}})"},
};

class YardTest : public testing::Test
{
protected:
	YardTest()
	{
		RegisterPhysics();
		peer = std::make_unique<TestPeer>(yardFiles);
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
