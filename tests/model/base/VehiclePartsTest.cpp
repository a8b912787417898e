#include "model/base/VehicleParts.h"
#include "tests/support/PhysicsFixture.h"

namespace Talvaro
{

namespace
{

using GroundAlignmentTest = PhysicsTest;

// The horse of a cart goes up a slope, but not up the wall that it is driven against.
TEST_F(GroundAlignmentTest, ClimbsSlopesButNoWalls)
{
	Box("Floor", {0, -0.5f, 0}, {100, 1, 10});
	Box("Wall", {20, 0.8f, 2.6f}, {2, 1.6f, 1.4f});
	Box("Slope", {40, 1, 4}, {4, 1, 8}).Self().SetRotation(FromEuler({-20, 0, 0}));
	const std::pair<float, float> heights[] = {{0.0f, 0.0f}, {20.0f, 0.0f}, {40.0f, 1.02f}};
	for (const auto &[x, height] : heights)
	{
		SceneObject &cart = SceneObject::Make(*peer, "Cart");
		cart.SetPosition({x, 0, 0});
		SceneObject &harness = SceneObject::Make(*peer, "Harness", &cart);
		harness.SetLocalPosition({0, 0, 2.6f});
		auto &alignment = harness.Add<GroundAlignment>();
		alignment.halfExtents = {0, 0.6f};
		alignment.reach = 1.8f;
		Steps(50);
		EXPECT_NEAR(harness.LocalPosition().y, height, 0.05f) << x;
	}
}

}

}
