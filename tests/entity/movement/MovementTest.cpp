#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "core/game/GameInstance.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/base/FigureEntity.h"
#include "entity/movement/RigidBodyEntityMovement.h"
#include "session/lan/WalkSession.h"
#include "tests/support/TestWorld.h"

using namespace Talvaro;

namespace
{

const TestPeer::Files course = {
	{"Walker.json", R"({
		"CapsuleCollider": {"center": [0, 0.9, 0], "radius": 0.3, "height": 1.8},
		"RigidBody": {}, "FigureEntity": {"moveSpeed": 4}, "RigidBodyEntityMovement": {}})"},
	{"scenes/Course.json", R"({"children": {
		"Ground": {"position": [0, -0.5, 0], "BoxCollider": {"size": [100, 1, 100]}},
		"Slope": {"position": [0, 1.6, 20], "rotation": [-20, 0, 0], "BoxCollider": {"size": [8, 1, 16]}},
		"Water": {"position": [30, 1, 0], "layer": 4, "BoxCollider": {"size": [10, 4, 10], "isTrigger": true}}
	}})"},
};

TestWorld::Settings CourseFor(MovementSecure secure)
{
	RegisterAllClasses();
	TestWorld::Settings settings;
	settings.scene = "Course";
	settings.files = course;
	if (secure == MovementSecure::ServerAuthoritative)
		settings.files.emplace_back("Runner.json",
									R"({"from": "Walker", "FigureEntity.movementSecure": "ServerAuthoritative"})");
	settings.hasGameContent = false;
	settings.makeManager = [secure](SceneObject &object) -> NetworkGameManager &
	{
		auto &session = object.Add<WalkSession>();
		session.playerTemplate = secure == MovementSecure::ServerAuthoritative ? "Runner" : "Walker";
		return session;
	};
	return settings;
}

FigureEntity &Own(TestWorld::Peer &peer)
{
	for (FigureEntity *figure : peer.App().scenes.All<FigureEntity>())
		if (figure->IsOwnerClient())
			return *figure;
	throw std::runtime_error("no figure");
}

void Walk(TestWorld &world, TestWorld::Peer &peer, Vector3 direction, MovementState state, float seconds)
{
	for (float time = 0.0f; time < seconds; time += 1.0f / 60.0f)
	{
		peer.App();
		Own(peer).KeyMovement(direction, state);
		world.Run(1.0f / 60.0f);
	}
}

class MovementTest : public testing::TestWithParam<MovementSecure>
{
};

TEST_P(MovementTest, AllPeersAgreeOverABadLink)
{
	TestWorld world(CourseFor(GetParam()));
	auto &walker = world.Join(), &watcher = world.Join();
	world.Run(0.5f);
	world.Link().delay = 0.15f;
	world.Link().loss = 0.05f;
	const ObjectId id = Own(walker).GetObjectId();

	// What the watcher is shown moves smoothly: never farther in a frame than the figure walks in two.
	Vector3 last = watcher.Get<FigureEntity>(id)->Position();
	float longest = 0.0f;
	for (int i = 0; i < 240; ++i)
	{
		walker.App();
		Own(walker).KeyMovement(i < 180 ? Vector3(0, 0, 1) : Zero,
								i < 180 ? MovementState::Forward : MovementState::None);
		world.Run(1.0f / 60.0f);
		const Vector3 now = watcher.Get<FigureEntity>(id)->Position();
		longest = std::max(longest, Distance(now, last));
		last = now;
	}
	EXPECT_LT(longest, 2.0f * 4.0f / 60.0f * 1.3f);
	world.Run(1.5f);
	const Vector3 place = world.Host().Get<FigureEntity>(id)->Position();
	EXPECT_GT(place.z, 8.0f);
	EXPECT_LT(Distance(place, Own(walker).Position()), 0.1f);
	EXPECT_LT(Distance(place, watcher.Get<FigureEntity>(id)->Position()), 0.1f);
	EXPECT_EQ(watcher.Get<FigureEntity>(id)->GetMovementState(), MovementState::IsGrounded); // at rest
}

INSTANTIATE_TEST_SUITE_P(BothModes, MovementTest,
						 testing::Values(MovementSecure::NotSecure, MovementSecure::ServerAuthoritative));

TEST(RigidBodyEntityMovement, WalksJumpsClimbsAndSwims)
{
	TestWorld world(CourseFor(MovementSecure::NotSecure));
	auto &host = world.Host();
	world.Run(0.5f);
	FigureEntity &figure = Own(host);
	auto &movement = *figure.Get<RigidBodyEntityMovement>();
	EXPECT_NEAR(movement.JumpVerticalSpeed(), 6.26f, 0.01f);
	EXPECT_NEAR(figure.Position().y, 0.0f, 0.05f);

	Walk(world, host, Forward, MovementState::Forward, 1.0f);
	EXPECT_NEAR(figure.Position().z, 4.0f, 0.5f);

	// Up, at most the height that it jumps, and down again.
	float top = 0.0f;
	figure.KeyMovement(Zero, MovementState::IsJump);
	for (int i = 0; i < 90; ++i)
	{
		world.Run(1.0f / 60.0f);
		top = std::max(top, figure.Position().y);
	}
	EXPECT_NEAR(top, 2.0f, 0.15f);
	EXPECT_TRUE(movement.IsGrounded());

	Walk(world, host, Forward, MovementState::Forward, 4.5f);
	EXPECT_GT(figure.Position().y, 1.5f); // up the slope
	const float height = figure.Position().y;
	Walk(world, host, Zero, MovementState::None, 1.0f);
	EXPECT_NEAR(figure.Position().y, height, 0.1f); // and stays there

	figure.Teleport({30, 0.5f, 0});
	Walk(world, host, Forward, MovementState::Forward, 0.3f);
	EXPECT_TRUE(Has(figure.GetMovementState(), MovementState::IsUnderWater));
	Walk(world, host, Up, MovementState::Forward, 3.0f);
	EXPECT_NEAR(figure.Position().y, 3.0f - 0.75f * 1.8f, 0.25f); // no farther than the surface
}

TEST(BaseGameEntity, GoesWhereItWasSentBeforeItWasMade)
{
	TestWorld world(CourseFor(MovementSecure::NotSecure));
	Application &app = world.Host().App();
	SceneObject &object = Instantiate(*app.content.Template("Walker"), Placement{.active = false});
	object.Get<FigureEntity>()->Teleport({5, 0, -5});
	object.SetActive(true);
	world.Host().Manager().Spawn(object);
	EXPECT_EQ(object.Position(), Vector3(5, 0, -5));
}

// Figures of other kinds, each with its mover.
const TestPeer::Files kinds = {
	{"Paper.json", R"({"CircleCollider2D": {}, "FigureEntity": {"moveSpeed": 4}, "RigidBodyEntityMovement2D": {}})"},
	{"Beast.json", R"({"FigureEntity": {"moveSpeed": 4}, "NavMeshEntityMovement": {}})"},
};

class OtherMoversTest : public testing::TestWithParam<MovementSecure>
{
protected:
	// A guest's figure, as the guest and as the host know it.
	FigureEntity &Make(const std::string &kind)
	{
		guest = &world.Join();
		id = world.Host().Spawn(kind, *guest, {1, 0, 1}).Id();
		Seen(world.Host()).movementSecure = GetParam();
		world.Run(0.2f);
		Seen(*guest).movementSecure = GetParam();
		return Seen(*guest);
	}
	FigureEntity &Seen(TestWorld::Peer &peer)
	{
		peer.App();
		return *peer.Get<FigureEntity>(id);
	}
	static TestWorld::Settings Settings()
	{
		TestWorld::Settings settings = CourseFor(MovementSecure::NotSecure);
		settings.files.insert(settings.files.end(), kinds.begin(), kinds.end());
		return settings;
	}

	TestWorld world{Settings()};
	TestWorld::Peer *guest = nullptr;
	ObjectId id;
};

TEST_P(OtherMoversTest, FlatFiguresTurnAndWalkWithTheKeys)
{
	FigureEntity &own = Make("Paper");
	own.SetLookRotation(LookRotation(Right));
	own.KeyMovement({0.4f, 0, 0}, MovementState::Forward); // a stick at rest
	world.Run(0.5f);
	EXPECT_EQ(Seen(world.Host()).Direction2D(), Vector2(1, 0));
	EXPECT_NEAR(Seen(world.Host()).Position().x, 1.0f, 0.01f);
	Seen(*guest).KeyMovement({0.6f, 0, 0}, MovementState::Forward);
	world.Run(1.0f);
	Seen(*guest).KeyMovement(Zero, MovementState::None);
	world.Run(0.5f);
	EXPECT_NEAR(Seen(world.Host()).Position().x, 1.0f + 0.6f * 4.0f, 0.3f);
	EXPECT_NEAR(Seen(*guest).Position().x, Seen(world.Host()).Position().x, 0.1f);
}

TEST_P(OtherMoversTest, BeastsFollowTheNavigationMeshAndStop)
{
	FigureEntity &own = Make("Beast");
	for (TestWorld::Peer *peer : {guest, &world.Host()})
		ASSERT_TRUE(peer->App().Get<Navigation>().Build());
	guest->App();
	own.PointClickMovement({1, 0, -20});
	world.Run(1.0f);
	EXPECT_EQ(Seen(world.Host()).GetMovementState(), MovementState::Forward | MovementState::IsGrounded);
	Seen(*guest).StopMove();
	world.Run(0.5f);
	const float z = Seen(world.Host()).Position().z;
	EXPECT_LT(z, -1.5f);
	world.Run(0.5f);
	EXPECT_NEAR(Seen(world.Host()).Position().z, z, 0.01f);
	EXPECT_EQ(Seen(world.Host()).GetMovementState(), MovementState::IsGrounded);
}

INSTANTIATE_TEST_SUITE_P(BothModes, OtherMoversTest,
						 testing::Values(MovementSecure::NotSecure, MovementSecure::ServerAuthoritative));

}
