#include <array>

#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/PhysicsWorld2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "tests/support/PhysicsBench.h"

using namespace Talvaro;

namespace
{

class FlatTest : public PhysicsTest
{
protected:
	template <class T> T &Thing(const char *name, Vector2 position) { return Make<T>(name, Vector3(position, 0)); }
	BoxCollider2D &Rectangle(const char *name, Vector2 position, Vector2 size)
	{
		auto &box = Thing<BoxCollider2D>(name, position);
		box.SetSize(size);
		return box;
	}
	PhysicsWorld2D &Flat() { return peer->Get<PhysicsWorld2D>(); }
	std::vector<std::string> Names(int count)
	{
		std::vector<std::string> names;
		for (int i = 0; i < count; ++i)
			names.push_back(hits[static_cast<std::size_t>(i)].Object()->Name());
		return names;
	}
	std::array<Hit, 16> hits;
};

using Names = std::vector<std::string>;

TEST_F(FlatTest, QueriesFindEveryShape)
{
	Rectangle("Box", {2, 0}, {1, 2});
	Thing<CircleCollider2D>("Circle", {5, 0}).SetTrigger(true);
	Thing<CapsuleCollider2D>("Capsule", {8, 0});
	Thing<PolygonCollider2D>("Dented", {11, 0}).SetPoints({{0, 2}, {1, 2}, {1, -2}, {0, -2}, {0.5f, 0}}); // turns right
	Thing<TileCollider2D>("Tiles", {14, -1}).SetRows({"##", "#."});
	int count = Flat().RayAll({-1, 0.25f}, {3, 0}, hits);
	EXPECT_EQ(Names(count), (::Names{"Box", "Circle", "Capsule", "Dented", "Tiles"}));
	EXPECT_NEAR(hits[0].distance, 2.5f, 1e-4f);
	EXPECT_EQ(hits[0].normal, Vector3(-1, 0, 0));
	EXPECT_NEAR(hits[2].distance, 8.5f, 1e-3f);
	EXPECT_NEAR(hits[3].distance, 12.4375f, 1e-3f); // into the dent
	EXPECT_NEAR(hits[4].distance, 15, 1e-4f);
	EXPECT_EQ(Flat().Ray({2, 0}, {1, 0}, AnyDistance, RayLayers, Triggers::Ignore)->Object()->Name(), "Capsule");

	// Outlines without an area are nothing, and harm nobody.
	auto &line = Thing<PolygonCollider2D>("Line", {11, 5});
	line.SetPoints({{0, 0}, {5, 1e-6f}, {9, 0}, {4, 0}});
	line.Self().Add<RigidBody2D>();
	Steps(2);
	EXPECT_EQ(Flat().PointAll({13, 5}, hits), 0);

	// A click: a line from a point to itself.
	EXPECT_EQ(Names(Flat().LineAll({5, 0.3f}, {5, 0.3f}, hits)), ::Names{"Circle"});
	EXPECT_EQ(Flat().PointAll({11.2f, 0}, hits), 0);
	EXPECT_EQ(Names(Flat().PointAll({14.5f, -0.5f}, hits)), ::Names{"Tiles"});
	EXPECT_EQ(Flat().PointAll({15.5f, -0.5f}, hits), 0);
	EXPECT_EQ(Flat().OverlapCircle({6.5f, 0}, 1.1f, hits), 2);
	EXPECT_EQ(Flat().OverlapCircle({6.5f, 0}, 1.1f, hits, AllLayers, Triggers::Ignore), 1);
	EXPECT_EQ(Flat().OverlapCircle({6.5f, 0}, 0.9f, hits), 0);
}

TEST_F(FlatTest, BodiesMoveSlideAndRest)
{
	Thing<TileCollider2D>("Map", {-10, -2}).SetRows({"#..................#", "####################"});
	auto &walker = Thing<CapsuleCollider2D>("Walker", {-5, 0.5f}).Self().Add<RigidBody2D>();
	walker.SetFrozen(Freeze::Rotation);
	Steps(100);
	EXPECT_NEAR(walker.Position().y, 0, 0.05f);
	EXPECT_TRUE(walker.IsSleeping());
	EXPECT_EQ(walker.Velocity(), Vector2(0, 0));
	float highest = -1;
	for (int i = 0; i < 150; ++i) // over the seams of the tiles, to the wall
	{
		walker.SetVelocity({8, walker.Velocity().y});
		Steps(1);
		highest = std::max(highest, walker.Position().y);
	}
	EXPECT_LT(highest, 0.05f);
	EXPECT_NEAR(walker.Position().x, 8.5f, 0.1f);

	// As characters of 2D games are: no gravity, moved by velocity.
	auto &free = Thing<CircleCollider2D>("Free", {0, 5}).Self().Add<RigidBody2D>();
	free.SetGravityScale(0);
	free.SetVelocity({2, 0});
	Steps(50);
	EXPECT_NEAR(free.Position().x, 2, 1e-3f);
	EXPECT_NEAR(free.Position().y, 5, 1e-5f);
	free.SetFrozen(Freeze::Everything);
	free.SetVelocity({2, 0});
	Steps(5);
	EXPECT_NEAR(free.Position().x, 2, 1e-3f);
	EXPECT_EQ(free.Velocity(), Vector2(0, 0));
	free.SetFrozen(Freeze::Nothing);
	free.SetDrag(10);
	free.SetVelocity({10, 0});
	Steps(1);
	EXPECT_NEAR(free.Velocity().x, 8, 1e-4f);
	free.SetPosition({std::numeric_limits<float>::quiet_NaN(), 0, 0});
	free.SetVelocity({std::numeric_limits<float>::infinity(), 0});
	Steps(5);
	EXPECT_TRUE(IsFinite(free.Position()));
}

TEST_F(FlatTest, KinematicTriggersMeetAllKindsAndTiles)
{
	auto &ghost = Rectangle("Ghost", {0, 0}, {1, 1});
	ghost.SetTrigger(true);
	ghost.Self().Add<RigidBody2D>().SetKinematic(true);
	Witness &witness = ghost.Self().Add<Witness>();
	Thing<TileCollider2D>("Tiles", {5, -5}).SetRows({"####", "####", "####", "####", "####", "####", "####", "####"});
	Rectangle("Static", {-5, 0}, {1, 1});
	auto &trigger = Rectangle("Trigger", {-10, 0}, {1, 1});
	trigger.SetTrigger(true);
	auto &dynamic = Rectangle("Dynamic", {-15, 0}, {1, 1}).Self().Add<RigidBody2D>();
	dynamic.SetGravityScale(0);
	Steps(1);
	for (const float x : {7.0f, -5.0f, -10.0f, -15.0f}) // the first wholly inside the tiles
	{
		witness.enters = witness.exits = witness.stays = 0;
		ghost.SetPosition({x, 0, 0});
		Steps(2);
		EXPECT_EQ(witness.enters, 1) << x;
		EXPECT_EQ(witness.stays, 2) << x;
		ghost.SetPosition({0, 0, 0});
		Steps(1);
		EXPECT_EQ(witness.exits, 1) << x;
	}
	ghost.SetPosition({-6, 0, 0}); // side by side is not inside
	witness.enters = 0;
	Steps(1);
	EXPECT_EQ(witness.enters, 0);
}

TEST_F(FlatTest, CollisionsTellTheImpulse)
{
	Rectangle("Ground", {0, -0.5f}, {10, 1});
	auto &body = Rectangle("Box", {0, 2}, {1, 1}).Self().Add<RigidBody2D>();
	Witness &witness = body.Self().Add<Witness>();
	float most = 0;
	for (int i = 0; i < 60; ++i)
	{
		Steps(1);
		most = std::max(most, witness.last.impulse.y);
	}
	EXPECT_EQ(witness.begins, 1);
	EXPECT_NEAR(most, 5.4f, 1.0f);
	EXPECT_NEAR(witness.last.normal.y, 1, 0.01f);
}

TEST_F(FlatTest, KinematicBodiesPushAndWake)
{
	auto &sleeper = Rectangle("Sleeper", {0, 0}, {1, 1}).Self().Add<RigidBody2D>();
	sleeper.SetGravityScale(0);
	Steps(60);
	ASSERT_TRUE(sleeper.IsSleeping());
	auto &mover = Rectangle("Mover", {-3, 0}, {1, 1}).Self().Add<RigidBody2D>();
	mover.SetKinematic(true);
	for (int i = 0; i < 100; ++i)
	{
		mover.SetPosition(mover.Position() + Vector3(0.05f, 0, 0));
		Steps(1);
	}
	EXPECT_GT(sleeper.Position().x, 2.9f);
}

}
