#include <glm/geometric.hpp>

#include "engine/physics/collision/PhysicsDrawing.h"
#include "engine/physics/dynamics3d/CapsuleMover.h"
#include "tests/support/PhysicsBench.h"

using namespace Talvaro;

namespace
{

class MoverTest : public PhysicsTest
{
protected:
	CapsuleMover &Mover(Vector3 position)
	{
		CapsuleCollider &capsule = Make<CapsuleCollider>("Mover", position);
		capsule.SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y);
		return capsule.Self().Add<CapsuleMover>();
	}
	// As a player's figure does it: gravity adds up in the air.
	void Walk(CapsuleMover &mover, Vector3 velocity, float seconds)
	{
		for (float time = 0; time < seconds; time += 0.02f)
		{
			if (mover.IsGrounded())
				fall = 0;
			mover.Move((velocity + Vector3(0, fall, 0)) * 0.02f);
			fall -= 20 * 0.02f;
		}
	}
	float fall = 0;
};

TEST_F(MoverTest, WalksStairsSlopesAndAlongWalls)
{
	Box("Ground", {0, -0.5f, 0}, {60, 1, 60});
	for (int i = 0; i < 8; ++i)
		Box("Step", {5.25f + static_cast<float>(i) * 0.5f, 0.1f * static_cast<float>(i + 1), 0},
			{0.5f, 0.2f * static_cast<float>(i + 1), 4});
	Box("Platform", {11, 0.8f, 0}, {4, 1.6f, 4});
	Box("Wall", {0, 2, 6}, {20, 4, 1});
	BoxCollider &steep = Box("Steep", {-10, 0, 0}, {1, 20, 6});
	steep.SetRotation(FromEuler({0, 0, 30})); // 60 degrees from the ground

	CapsuleMover &mover = Mover({0, 2, 0});
	EXPECT_FALSE(mover.IsGrounded());
	Walk(mover, Zero, 1);
	EXPECT_TRUE(mover.IsGrounded());
	EXPECT_NEAR(mover.Position().y, 0, 0.03f);
	Walk(mover, {4, 0, 0}, 2.6f);
	EXPECT_NEAR(mover.Position().y, 1.6f, 0.03f);
	EXPECT_NEAR(mover.Position().x, 10.4f, 0.3f);
	Walk(mover, {-4, 0, 0}, 2.6f);
	EXPECT_NEAR(mover.Position().y, 0, 0.03f);
	EXPECT_TRUE(mover.IsGrounded());
	Walk(mover, {2, 0, 4}, 2); // into the wall and along it
	EXPECT_NEAR(mover.Position().z, 5.1f, 0.05f);
	EXPECT_NEAR(mover.Position().x, 4, 0.3f);
	mover.SetPosition({-2, 0, 0});
	Walk(mover, {-4, 0, 0}, 3);
	EXPECT_LT(mover.Position().y, 0.1f); // too steep to climb
	Walk(mover, {0, 8, 0}, 0.1f);
	EXPECT_FALSE(mover.IsGrounded());
}

TEST_F(MoverTest, DrawingShowsWhatIsNear)
{
	struct Counter final : LinePainter
	{
		int lines = 0;
		void Line(Vector3 from, Vector3 to, const Color &) override { lines += IsFinite(from) && IsFinite(to); }
	} counter;
	Box("Near", {0, 0, 0}, One);
	Box("Far", {50, 0, 0}, One);
	DrawPhysics(*peer, counter, Zero, 10);
	EXPECT_EQ(counter.lines, 12);
}

}
