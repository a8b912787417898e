#include <glm/geometric.hpp>

#include "engine/physics/dynamics3d/CapsuleController.h"
#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

class CapsuleControllerTest : public PhysicsTest
{
protected:
	CapsuleController &Controller(Vector3 position)
	{
		CapsuleCollider &capsule = Make<CapsuleCollider>("Mover", position);
		capsule.SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y);
		return capsule.Self().Add<CapsuleController>();
	}
	// Moves like a player character: gravity accumulates while airborne.
	void Walk(CapsuleController &controller, Vector3 velocity, float seconds)
	{
		for (float time = 0; time < seconds; time += 0.02f)
		{
			if (controller.IsGrounded())
				fall = 0;
			controller.Move((velocity + Vector3(0, fall, 0)) * 0.02f);
			fall -= 20 * 0.02f;
		}
	}
	float fall = 0;
};

TEST_F(CapsuleControllerTest, WalksStairsSlopesAndAlongWalls)
{
	Box("Ground", {0, -0.5f, 0}, {60, 1, 60});
	for (int i = 0; i < 8; ++i)
		Box("Step", {5.25f + static_cast<float>(i) * 0.5f, 0.1f * static_cast<float>(i + 1), 0},
			{0.5f, 0.2f * static_cast<float>(i + 1), 4});
	Box("Platform", {11, 0.8f, 0}, {4, 1.6f, 4});
	Box("Wall", {0, 2, 6}, {20, 4, 1});
	BoxCollider &steep = Box("Steep", {-10, 0, 0}, {1, 20, 6});
	steep.SetRotation(FromEuler({0, 0, 30})); // 60 degrees from the ground

	CapsuleController &controller = Controller({0, 2, 0});
	EXPECT_FALSE(controller.IsGrounded());
	Walk(controller, Zero, 1);
	EXPECT_TRUE(controller.IsGrounded());
	EXPECT_NEAR(controller.Position().y, 0, 0.03f);
	Walk(controller, {4, 0, 0}, 2.6f);
	EXPECT_NEAR(controller.Position().y, 1.6f, 0.03f);
	EXPECT_NEAR(controller.Position().x, 10.4f, 0.3f);
	Walk(controller, {-4, 0, 0}, 2.6f);
	EXPECT_NEAR(controller.Position().y, 0, 0.03f);
	EXPECT_TRUE(controller.IsGrounded());
	Walk(controller, {2, 0, 4}, 2); // into the wall and along it
	EXPECT_NEAR(controller.Position().z, 5.1f, 0.05f);
	EXPECT_NEAR(controller.Position().x, 4, 0.3f);
	controller.SetPosition({-2, 0, 0});
	Walk(controller, {-4, 0, 0}, 3);
	EXPECT_LT(controller.Position().y, 0.1f); // too steep to climb
	Walk(controller, {0, 8, 0}, 0.1f);
	EXPECT_FALSE(controller.IsGrounded());
}
}
