#include <cmath>
#include <limits>

#include "engine/core/text/Log.h"
#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

class RigidBodyTest : public PhysicsTest
{
};

TEST_F(RigidBodyTest, MovesItsObjectInTheStepThatWakesIt)
{
	Box("Floor", {50, -0.5f, 0}, {4, 1, 4});
	RigidBody &body = Character({50, 0, 0});
	Steps(150); // asleep
	const float rest = body.Position().y;
	body.SetVelocity({0, 6, 0});
	Steps(1);
	EXPECT_GT(body.Position().y, rest + 0.1f);
}

TEST_F(RigidBodyTest, FallsAndComesToRest)
{
	Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
	RigidBody &body = Character({0, 3, 0});
	Steps(10);
	EXPECT_NEAR(body.Velocity().y, -9.81f * 0.2f, 0.01f);
	Steps(120);
	EXPECT_NEAR(body.Position().y, 0.0f, 0.02f);
	EXPECT_TRUE(body.IsSleeping());
	EXPECT_EQ(body.Velocity(), Zero);

	// Forced to sleep, as idle characters are.
	body.SetVelocity({1, 0, 0});
	EXPECT_FALSE(body.IsSleeping());
	Steps(1);
	body.Sleep();
	body.SetVelocity(Zero);
	Steps(3);
	EXPECT_EQ(body.Velocity(), Zero);
}

TEST_F(RigidBodyTest, DragIsARatePerSecond)
{
	const struct
	{
		float drag, speed;
	} cases[] = {{0, 10}, {5, 9}, {10, 8}, {30, 4}, {80, 0}};
	for (const auto &c : cases)
	{
		RigidBody &body = Make<SphereCollider>("Ball", {0, c.drag * 10, 0}).Self().Add<RigidBody>();
		body.SetGravity(false);
		body.SetDrag(c.drag);
		body.SetVelocity({10, 0, 0});
		Steps(1);
		EXPECT_NEAR(body.Velocity().x, c.speed, 1e-4f) << c.drag;
	}
}

TEST_F(RigidBodyTest, AppliesForcesAndTorquesUnlessFrozen)
{
	RigidBody &body = Make<BoxCollider>("Box", {0, 0, 0}).Self().Add<RigidBody>();
	body.SetGravity(false);
	body.SetMass(2.0f);
	body.AddImpulse({4, 0, 0});
	EXPECT_EQ(body.Velocity(), Vector3(2, 0, 0));
	body.AddForce({0, 100, 0});
	Steps(1);
	EXPECT_NEAR(body.Velocity().y, 1.0f, 1e-4f); // 100 / 2 * 0.02
	Steps(1);
	EXPECT_NEAR(body.Velocity().y, 1.0f, 1e-4f);
	body.AddRelativeTorque({0, 20, 0});
	Steps(1);
	EXPECT_GT(body.AngularVelocity().y, 1.0f);

	body.SetFrozen(Freeze::Everything);
	const Vector3 position = body.Position();
	body.AddForce({500, 0, 0});
	body.SetVelocity({3, 0, 0});
	Steps(5);
	EXPECT_EQ(body.Position(), position);
	EXPECT_EQ(body.Velocity(), Zero);
}

TEST_F(RigidBodyTest, CapsuleChangesHeightUnderALowCeiling)
{
	Box("Ground", {0, -0.5f, 0}, {10, 1, 10});
	Box("Ceiling", {0, 1.8f, 0}, {10, 1, 10}); // 1.3 above the ground
	RigidBody &body = Character({0, 0, 0});
	auto &capsule = *body.Get<CapsuleCollider>();
	capsule.SetShape({0, 0.6f, 0}, 0.4f, 1.2f, CapsuleAxis::Y);
	Steps(50);
	EXPECT_NEAR(body.Position().y, 0.0f, 0.03f);
	capsule.SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y); // too tall: it must not be ejected
	Steps(50);
	EXPECT_LT(std::abs(body.Position().y), 1.0f);
	EXPECT_LT(glm::length(body.Velocity()), 1.0f);
	capsule.SetShape({0, 0.6f, 0}, 0.4f, 1.2f, CapsuleAxis::Y);
	Steps(100);
	EXPECT_NEAR(body.Position().y, 0.0f, 0.03f);
}

TEST_F(RigidBodyTest, DoesNotTunnelThroughThinFloorsOrWalls)
{
	Box("Floor", {0, 0, 0}, {20, 0.05f, 20});
	Box("Wall", {6, 2, 0}, {0.1f, 4, 10});
	RigidBody &falling = Character({0, 60, 0});
	falling.SetVelocity({0, -60, 0});
	Steps(100);
	EXPECT_NEAR(falling.Position().y, 0.025f, 0.05f);
	falling.SetGravity(false);
	falling.SetPosition({0, 0.5f, 0});
	falling.SetVelocity({90, 0, 0});
	Steps(50);
	EXPECT_LT(falling.Position().x, 6.0f);
}

TEST_F(RigidBodyTest, WakesWhenPushedOrTheGroundIsRemoved)
{
	BoxCollider &ground = Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
	RigidBody &one = Character({0, 0, 0});
	RigidBody &other = Character({10, 0, 0});
	Steps(100);
	ASSERT_TRUE(one.IsSleeping() && other.IsSleeping());

	RigidBody &mover = Box("Mover", {-3, 1, 0}, {1, 1, 1}).Self().Add<RigidBody>();
	mover.SetKinematic(true);
	for (int i = 0; i < 100; ++i)
	{
		mover.SetPosition(mover.Position() + Vector3(0.05f, 0, 0));
		Steps(1);
	}
	EXPECT_GT(one.Position().x, 2.0f);
	EXPECT_TRUE(other.IsSleeping());
	ground.SetEnabled(false);
	Steps(20);
	EXPECT_LT(other.Position().y, -0.5f);
}

TEST_F(RigidBodyTest, NothingThatHasLeftHoldsIt)
{
	Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
	RigidBody &gate = Box("Gate", {2, 1, 0}, {1, 2, 4}).Self().Add<RigidBody>();
	gate.SetKinematic(true);
	RigidBody &body = Character({0, 0, 0});
	const auto walk = [&]
	{
		for (int i = 0; i < 50; ++i)
		{
			body.SetVelocity({4, body.Velocity().y, 0});
			Steps(1);
		}
		return body.Position().x;
	};
	EXPECT_LT(walk(), 1.5f);
	gate.Self().SetPosition({2, 1, 10});
	EXPECT_GT(walk(), 3.0f);
}

TEST_F(RigidBodyTest, TellsWhetherItTouchesOnlyTheGround)
{
	Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
	Box("Wall", {3, 1, 0}, {1, 4, 4});
	RigidBody &body = Character({0, 0.5f, 0});
	Steps(1);
	EXPECT_FALSE(body.TouchesOnly(Up)); // falls
	Steps(100);
	EXPECT_TRUE(body.TouchesOnly(Up));
	EXPECT_FALSE(body.TouchesOnly(Normalized({1, 4, 0})));
	body.Self().SetPosition({0, 3, 0});
	EXPECT_FALSE(body.TouchesOnly(Up));
	body.Self().SetPosition({2, 0, 0});
	for (int i = 0; i < 50; ++i)
	{
		body.SetVelocity({3, body.Velocity().y, 0});
		Steps(1);
	}
	EXPECT_FALSE(body.TouchesOnly(Up)); // leans on the wall
	body.SetKinematic(true);
	EXPECT_FALSE(body.TouchesOnly(Up));
}

TEST_F(RigidBodyTest, SlidesOverAMeshWithoutCatching)
{
	auto mesh = std::make_shared<TriangleMesh>();
	constexpr int size = 40;
	for (int z = 0; z <= size; ++z)
		for (int x = 0; x <= size; ++x)
			mesh->vertices.push_back({x * 0.5f, 0, z * 0.5f});
	for (std::uint32_t z = 0; z < size; ++z)
		for (std::uint32_t x = 0; x < size; ++x)
		{
			const std::uint32_t i = z * (size + 1) + x;
			for (const std::uint32_t k : {i, i + size + 1, i + 1, i + 1, i + size + 1, i + size + 2})
				mesh->triangles.push_back(k);
		}
	Make<MeshCollider>("Land", Zero).SetMesh(mesh);
	RigidBody &body = Character({1, 0, 10});
	float lowest = 1.0f, highest = -1.0f;
	for (int i = 0; i < 150; ++i)
	{
		body.SetVelocity({5, body.Velocity().y, 0});
		Steps(1);
		lowest = std::min(lowest, body.Position().y);
		highest = std::max(highest, body.Position().y);
	}
	EXPECT_GT(body.Position().x, 14.0f);
	EXPECT_LT(highest - lowest, 0.03f);
}

TEST(PoseInterpolationTest, BodiesMoveEvenlyBetweenFixedSteps)
{
	RegisterPhysics();
	TestPeer peer({}, {.seed = 1, .hasGraphics = true});
	SceneObject &object = SceneObject::Make(*peer, "Runner"), &object2D = SceneObject::Make(*peer, "Flat runner");
	object.SetPosition({0, 0, 40});
	object2D.SetPosition({0, 40, 0});
	object.Add<SphereCollider>();
	RigidBody &body = object.Add<RigidBody>();
	body.SetGravity(false);
	body.SetVelocity({6, 0, 0});
	object2D.Add<CircleCollider2D>();
	RigidBody2D &body2D = object2D.Add<RigidBody2D>();
	body2D.SetGravityScale(0);
	body2D.SetVelocity({6, 0});
	for (int i = 0; i < 10; ++i)
	{
		peer.Frame();
		EXPECT_EQ(object.Position().z, 40) << "a new body doesn't come from the origin";
		EXPECT_EQ(object2D.Position().y, 40);
	}
	// With frames of 1/60 s and steps of 1/50 s, every frame must advance by 0.1 m.
	for (int i = 0; i < 60; ++i)
	{
		const float before = object.Position().x, before2D = object2D.Position().x;
		peer.Frame();
		EXPECT_NEAR(object.Position().x - before, 0.1f, 0.002f) << i;
		EXPECT_NEAR(object2D.Position().x - before2D, 0.1f, 0.002f) << i;
	}
	// A rotation or position set during interpolation is kept.
	const float before = object.Position().x;
	object.SetEulerAngles({0, 90, 0});
	body.SetFrozen(Freeze::Rotation);
	peer.Frame();
	EXPECT_NEAR(object.EulerAngles().y, 90, 0.1f);
	EXPECT_NEAR(object.Position().x - before, 0.1f, 0.002f);
	object.SetPosition({0, 50, 0});
	peer.Frame();
	EXPECT_EQ(object.Position().y, 50);
	EXPECT_LT(object.Position().x, 0.25f);
	body.SetVelocity(Zero);
	peer.Frames(60);
	EXPECT_EQ(body.Velocity(), Zero);
}

TEST_F(RigidBodyTest, RejectsNonFiniteAndOutOfRangeValues)
{
	Box("Ground", {0, -0.5f, 0}, {40, 1, 40});
	RigidBody &body = Character({0, 0, 0});
	RigidBody &other = Character({3, 1, 0});
	const float nan = std::numeric_limits<float>::quiet_NaN(), huge = 1e30f;
	int warnings = 0;
	const LogListener log([&](LogLevel level, const std::string &) { warnings += level == LogLevel::Warning; });
	Steps(1);
	body.SetVelocity({nan, 0, 0});
	body.AddForce({0, huge, 0});
	body.AddImpulse({0, 0, std::numeric_limits<float>::infinity()});
	body.SetMass(nan);
	body.Get<CapsuleCollider>()->SetHeight(huge);
	EXPECT_EQ(warnings, 5);
	Steps(5);
	EXPECT_NEAR(body.Position().y, 0.0f, 0.05f);
	body.SetPosition({0, nan, huge});
	Box("Nowhere", {nan, 0, 0}, {1, 1, 1});
	Box("Flat", {0, 50, 0}, {1, 1, 1}).Self().SetLocalScale({huge, nan, 1});
	Steps(60);
	EXPECT_NEAR(other.Position().y, 0.0f, 0.05f);
	EXPECT_TRUE(World().Raycast({3, 5, 0}, {0, -1, 0}));
	EXPECT_FALSE(World().Raycast({nan, 5, 0}, {0, -1, 0}));
}

}
