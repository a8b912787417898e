/*
 * Drives walkers with key input, look rotations, clicks and teleports, advances simulated time
 * with Run, and compares where the entities end up. Every peer has its own application and its own
 * replica of an entity, so tests find the counterpart on another peer by ObjectId or through On,
 * and open a PeerScope before they act for a guest. Worlds first run for a moment after a join,
 * because replicas must exist before they are dereferenced. The parameterized tests repeat the
 * same steps for both MovementSecure modes, while the others fix one mode and look at jumps,
 * slopes, water, walls or message traffic.
 */
#include <gtest/gtest.h>

#include "core/game/GameInstance.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/movement/RigidBodyEntityMovement.h"
#include "model/animation/AnimActionType.h"
#include "tests/entity/support/TestWalker.h"
#include "tests/support/CombatWorld.h"

using namespace Talvaro;

namespace
{

// The numbers below rely on this geometry. The ground's top is at y 0, the slope rises towards
// positive z from about z 14, the wall covers x -35 to -25 and z 0.5 to 1.5, and the water's
// surface is at y 1 + 4 / 2 = 3. The capsule's centre is half its height above the origin, so an
// entity's position is at its feet.
const TestPeer::Files course = {
	{"Walker.json", R"({
		"CapsuleCollider": {"center": [0, 0.9, 0], "radius": 0.3, "height": 1.8},
		"RigidBody": {}, "TestWalker": {"moveSpeed": 4}, "RigidBodyEntityMovement": {}})"},
	{"scenes/Course.json", R"({"children": {
		"Ground": {"position": [0, -0.5, 0], "BoxCollider": {"size": [100, 1, 100]}},
		"Slope": {"position": [0, 1.6, 20], "rotation": [-20, 0, 0], "BoxCollider": {"size": [8, 1, 16]}},
		"Wall": {"position": [-30, 1, 1], "BoxCollider": {"size": [10, 2, 1]}},
		"Water": {"position": [30, 1, 0], "layer": 4, "BoxCollider": {"size": [10, 4, 10], "isTrigger": true}}
	}})"},
};

// The mode is chosen through the template that players get: Runner is a Walker with one field
// overridden. Its file is added in both modes, though only the authoritative one uses it.
TestWorld::Settings CourseFor(MovementSecure secure)
{
	TestWorld::Settings settings =
		WalkerWorld("Course", course, secure == MovementSecure::ServerAuthoritative ? "Runner" : "Walker");
	settings.files.emplace_back("Runner.json",
								R"({"from": "Walker", "TestWalker.movementSecure": "ServerAuthoritative"})");
	return settings;
}

// Repeats the input before every frame, as a held key would. The time is a sum of floats, so
// rounding can add a frame; callers leave tolerance for that.
void Walk(TestWorld &world, TestWorld::Peer &peer, Vector3 direction, MovementState state, float seconds)
{
	for (float time = 0.0f; time < seconds; time += 1.0f / 60.0f)
	{
		const PeerScope scope(peer.App());
		Own(peer).KeyMovement(direction, state);
		world.Run(1.0f / 60.0f);
	}
}

class MovementTest : public testing::TestWithParam<MovementSecure>
{
};

TEST_P(MovementTest, PeersConvergeUnderLatencyAndPacketLoss)
{
	TestWorld world(CourseFor(GetParam()));
	auto &walker = world.Join(), &observer = world.Join();
	world.Run(0.5f);
	// The link gets worse only now, so that joining and spawning are not subject to the delay and
	// loss.
	world.Link().delay = 0.15f;
	world.Link().loss = 0.05f;
	const ObjectId id = Own(walker).GetObjectId();

	// The observer's interpolation is smooth: no frame moves the entity more than about two frames of walking.
	Vector3 last = observer.Get<TestWalker>(id)->Position();
	float longestStep = 0.0f;
	for (int i = 0; i < 240; ++i)
	{
		const PeerScope onWalker(walker.App());
		// Walks for 180 frames, which is 3 s or at most 12 m, and then sends a second of standing
		// still.
		Own(walker).KeyMovement(i < 180 ? Vector3(0, 0, 1) : Zero,
								i < 180 ? MovementState::Forward : MovementState::None);
		world.Run(1.0f / 60.0f);
		const Vector3 now = observer.Get<TestWalker>(id)->Position();
		longestStep = std::max(longestStep, Distance(now, last));
		last = now;
	}
	// The limit is 2 * 4 / 60 * 1.35 = 0.18 m in one frame. A replica that snapped to late
	// positions would exceed it.
	EXPECT_LT(longestStep, 2.0f * 4.0f / 60.0f * 1.35f);
	// Delayed and lost updates need time to be made good before the positions are compared.
	world.Run(1.5f);
	const Vector3 serverPosition = world.Host().Get<TestWalker>(id)->Position();
	// Without this, peers that all stayed at the start would pass as converged.
	EXPECT_GT(serverPosition.z, 8.0f);
	EXPECT_LT(Distance(serverPosition, Own(walker).Position()), 0.1f);
	EXPECT_LT(Distance(serverPosition, observer.Get<TestWalker>(id)->Position()), 0.1f);
	EXPECT_EQ(observer.Get<TestWalker>(id)->GetMovementState(), MovementState::IsGrounded); // at rest
}

TEST_P(MovementTest, TheSameFallHasTheSameHeightForHostAndGuest)
{
	TestWorld world(CourseFor(GetParam()));
	auto &guest = world.Join();
	world.Run(0.5f);
	world.Link().delay = 0.15f;
	// Both pointers are to entities on the host: its own walker and its replica of the guest's.
	// Only the owner differs between the two falls.
	TestWalker *walkers[] = {&Own(world.Host()), world.Host().Get<TestWalker>(Own(guest).GetObjectId())};
	walkers[0]->Teleport({-10, 12.7f, 0});
	walkers[1]->Teleport({-20, 12.7f, 0});
	// A fall of 12.7 m takes about 1.6 s, which leaves time for the delayed link.
	world.Run(3.0f);
	for (const TestWalker *walker : walkers)
	{
		// It has to be an assertion that ends the test, since back() needs an element.
		ASSERT_FALSE(walker->falls.empty());
		EXPECT_NEAR(walker->falls.back(), 12.7f, 0.15f);
	}
}

// It spares characters the late updates that have nothing to do.
TEST(BaseEntityMovement, AServerWithoutAWindowFollowsItsPlayersAsAHostDoes)
{
	for (const bool isServerOnly : {false, true})
	{
		SCOPED_TRACE(isServerOnly ? "server" : "host");
		CombatWorld world({.files = {{"Freewalker.json",
									  R"({"from": "HeroEntity", "PlayerCharacterEntity.movementSecure": "NotSecure",
						"MovementColliderAdjustment": {
							"standSettings": {"center": [0, 0.9, 0], "radius": 0.3, "height": 1.8, "direction": "Y"},
							"crouchSettings": {"center": [0, 0.6, 0], "radius": 0.3, "height": 1.2, "direction": "Y"}
						}})"}},
						   .isServerOnly = isServerOnly});
		auto &guest = world.Join();
		auto &hero = world.AddHero(guest, Zero, "Freewalker");
		world.Run(2.0f);
		// The second distance shows that the correction works again after it has been used once.
		for (const float farAway : {500.0f, 700.0f})
		{
			world.On(guest, hero)->SetPosition({farAway, 0, 0});
			world.Run(1.0f);
			EXPECT_LT(Length(world.On(guest, hero)->Position()), 1.0f) << "is put back";
		}
		hero.Teleport({0, 0, -95});
		world.Run(0.5f);
		// The action is started on both copies, the one AddHero returned and the guest's, so that
		// they agree on it during the charge.
		hero.action.Begin(AnimActionType::SkillRightHand, 4.0f);
		world.On(guest, hero)->action.Begin(AnimActionType::SkillRightHand, 4.0f);
		// 540 frames are 9 s. From z -95 to beyond 60 is 155 m, so the hero must average over 17
		// m/s without being put back.
		for (int frame = 0; frame < 540; ++frame)
		{
			const PeerScope scope(guest.App());
			world.On(guest, hero)->KeyMovement(Forward, MovementState::Forward);
			world.Run(1.0f / 60.0f);
		}
		world.On(guest, hero)->KeyMovement(Zero, MovementState::None);
		world.Run(0.5f);
		EXPECT_GT(hero.Position().z, 60.0f) << "a charge is no leap";
		// Crouching comes first, so the return to 1.8 is a real change and not just the initial
		// height.
		for (const auto &[posture, height] :
			 {std::pair{ExtraMovementState::IsCrouching, 1.2f}, {ExtraMovementState::None, 1.8f}})
		{
			world.On(guest, hero)->SetExtraMovement(posture);
			world.Run(0.5f);
			EXPECT_EQ(hero.Get<CapsuleCollider>()->Height(), height);
		}
	}
}

TEST(InputThrottle, SendsEdgesAtOnceAndTheRestAtALimitedRate)
{
	TestWorld world(CourseFor(MovementSecure::ServerAuthoritative));
	auto &guest = world.Join();
	world.Run(1.0f);
	const PeerScope scope(guest.App());
	TestWalker &own = Own(guest), &onServer = *world.Host().Get<TestWalker>(own.GetObjectId());
	// Simulates 2 s at the given frame rate and returns the mean bytes sent per second. Stop,
	// keys, look and posture are requested in every frame, so what is sent depends on the throttle
	// and not on the number of calls.
	const auto bytesPerSecond = [&](float frameRate, float degreesPerSecond)
	{
		const std::uint64_t before = guest.Manager().Client()->SentBytes();
		for (int frame = 0; frame < 2 * frameRate; ++frame)
		{
			// At 240 frames and 180 degrees per second, frame 120 looks at 180 * 120 / 240 = 90
			// degrees.
			const Quaternion look = FromEuler({0, degreesPerSecond * frame / frameRate, 0});
			own.StopMove();
			own.KeyMovement(degreesPerSecond > 0 ? look * Forward : Zero,
							degreesPerSecond > 0 ? MovementState::Forward : MovementState::None);
			own.SetLookRotation(look);
			own.SetExtraMovement(ExtraMovementState::IsCrouching);
			world.Run(1.0f / frameRate, 1.0f / frameRate);
		}
		return static_cast<double>(guest.Manager().Client()->SentBytes() - before) / 2.0;
	};
	// A stop has 4 bytes, keys 8, a look 6; acks add up to 60 per second.
	EXPECT_NEAR(bytesPerSecond(240, 0), 10 * (4 + 8 + 6), 40);
	// While turning, 10 stops and 20 keys and looks per second make 40 + 280 bytes, and 60 for
	// acks give 380. The case above, without a turn, expects 180.
	EXPECT_NEAR(bytesPerSecond(240, 180), 10 * 4 + 20 * (8 + 6) + 60, 40);

	// A jump that is pressed for a single frame arrives.
	own.KeyMovement(Zero, MovementState::None);
	// No frame runs between these calls, so a throttle that kept just the latest input would lose
	// the jump.
	own.KeyMovement(Zero, MovementState::IsJump);
	own.KeyMovement(Zero, MovementState::None);
	// So does the last of two close looks: later, or else before the next request.
	own.SetLookRotation(FromEuler({0, 90.5f, 0}));
	own.SetLookRotation(FromEuler({0, 100.5f, 0}));
	// After 0.3 s a jump at 6.26 m/s is about 1.4 m up, so the check for more than 1 m catches it
	// in the air.
	world.Run(0.3f);
	EXPECT_GT(onServer.Position().y, 1.0f);
	// The look was 100.5, but 100 is expected: the half degree does not survive the way to the
	// server.
	EXPECT_NEAR(ToEuler(onServer.Rotation()).y, 100.0f, 0.1f);
	own.SetLookRotation(FromEuler({0, 110.5f, 0}));
	own.SetLookRotation(FromEuler({0, 120.5f, 0}));
	own.RequestExitVehicle();
	// Two frames are much shorter than the wait above, so the request itself has to push the
	// pending look out ahead of it.
	world.Run(2.0f / 60.0f);
	EXPECT_NEAR(ToEuler(onServer.Rotation()).y, 120.0f, 0.1f);
}

INSTANTIATE_TEST_SUITE_P(BothModes, MovementTest,
						 testing::Values(MovementSecure::NotSecure, MovementSecure::ServerAuthoritative));

TEST(RigidBodyEntityMovement, WalksJumpsClimbsAndSwims)
{
	TestWorld world(CourseFor(MovementSecure::NotSecure));
	auto &host = world.Host();
	world.Run(0.5f);
	TestWalker &entity = Own(host);
	auto &movement = *entity.Get<RigidBodyEntityMovement>();
	// The speed that reaches a height of 2 m is sqrt(2 * 9.8 * 2) = 6.26.
	EXPECT_NEAR(movement.JumpVerticalSpeed(), 6.26f, 0.01f);
	EXPECT_NEAR(entity.Position().y, 0.0f, 0.05f);

	Walk(world, host, Forward, MovementState::Forward, 1.0f);
	EXPECT_NEAR(entity.Position().z, 4.0f, 0.5f);

	// A jump peaks at jumpHeight and lands again, also when the body was asleep.
	Walk(world, host, Zero, MovementState::None, 3.0f);
	float apex = 0.0f;
	entity.KeyMovement(Zero, MovementState::IsJump);
	// Up and down take about 2 * 6.26 / 9.8 = 1.3 s, so 90 frames, or 1.5 s, include the landing.
	for (int i = 0; i < 90; ++i)
	{
		world.Run(1.0f / 60.0f);
		apex = std::max(apex, entity.Position().y);
	}
	EXPECT_NEAR(apex, 2.0f, 0.15f);
	EXPECT_TRUE(movement.IsGrounded());

	// Up to 18 m further from z 4 leads well past the foot of the slope.
	Walk(world, host, Forward, MovementState::Forward, 4.5f);
	EXPECT_GT(entity.Position().y, 1.5f); // up the slope
	const float height = entity.Position().y;
	Walk(world, host, Zero, MovementState::None, 1.0f);
	EXPECT_NEAR(entity.Position().y, height, 0.1f); // does not slide down

	// Slides along a wall that it meets almost head-on.
	entity.Teleport({-30, 0, 0});
	// The sideways part of the normalized direction is 0.24, so at 4 m/s it yields at most 1.9 m
	// in 2 s. The check wants 1.4 m of it, which a walker stuck to the wall would miss.
	Walk(world, host, Normalized({0.25f, 0, 1}), MovementState::Forward, 2.0f);
	EXPECT_GT(entity.Position().x, -28.6f);

	entity.Teleport({30, 0.5f, 0});
	Walk(world, host, Forward, MovementState::Forward, 0.3f);
	EXPECT_TRUE(Has(entity.GetMovementState(), MovementState::IsUnderWater));
	Walk(world, host, Up, MovementState::Forward, 3.0f);
	// The surface is at 3 and the body 1.8 high. With three quarters of it under water the feet
	// are at 3 - 1.35 = 1.65.
	EXPECT_NEAR(entity.Position().y, 3.0f - 0.75f * 1.8f, 0.25f); // stops at the surface
}

TEST(RigidBodyEntityMovement, KeepsItsPaceRoundCornersAndStopsAtTheDestination)
{
	for (const float speed : {1.5f, 4.0f, 9.0f})
	{
		SCOPED_TRACE(speed);
		constexpr float seconds = 0.02f; // of a physics step
		TestWorld world(CourseFor(MovementSecure::NotSecure));
		auto &host = world.Host();
		TestWalker &entity = Own(host);
		entity.moveSpeed = speed;
		entity.Teleport({-26, 0, -2});
		// The path round the wall comes from this navigation data, so it has to be built before
		// the click.
		ASSERT_TRUE(host.App().Get<Navigation>().Build());
		world.Run(0.5f);

		// The straight line is blocked, and the near end of the wall at x -25 is the corner to
		// round.
		const Vector3 destination{-26, 0, 3}; // behind the wall
		entity.PointClickMovement(destination);
		float way = 0.0f;
		// The loop ends 0.2 m early, so that braking at the destination doesn't count as a loss of
		// pace. The limit of 20 m ends a walk that goes astray, and the check of the distance then
		// fails.
		while (way < 20.0f && Distance(entity.Position(), destination) > 0.2f)
		{
			const Vector3 before = entity.Position();
			// One frame is exactly one physics step here. Otherwise a frame could contain no step
			// or two, and the measured pace would jump.
			world.Run(seconds, seconds);
			const float step = Distance(entity.Position(), before);
			way += step;
			// At 4 m/s a step is 0.08 m and must not drop below 0.056 m. The assertion also ends
			// the loop for a walker that is stuck and adds nothing to the way.
			ASSERT_GT(step, speed * seconds * 0.7f) << "after " << way << " m";
		}
		world.Run(0.5f);
		EXPECT_LT(Distance(entity.Position(), destination), entity.StoppingDistance());
		EXPECT_EQ(entity.GetMovementState(), MovementState::IsGrounded);
	}
}

TEST(RigidBodyEntityMovement, OnlyASwimmerClimbsASteepBank)
{
	TestWorld::Settings settings = CourseFor(MovementSecure::NotSecure);
	settings.files.emplace_back("Swimmer.json", R"({"from": "Walker",
		"RigidBodyEntityMovement": {"slopeLimit": 50, "autoSwimToSurface": true}})");
	// The slope is at 60 degrees, above the swimmer's slopeLimit of 50. The top of the land is at
	// 3.1 + 0.5 = 3.6, so a height over 3.4 means ashore.
	settings.files.emplace_back("Bank.json", R"({"children": {
		"Slope": {"position": [38, 1, 4], "rotation": [-60, 0, 0], "BoxCollider": {"size": [20, 1, 6]}},
		"Land": {"position": [38, 3.1, 8.5], "BoxCollider": {"size": [20, 1, 6]}}}})");
	TestWorld world(settings);
	auto &host = world.Host();
	Instantiate(*host.App().content.Template("Bank"));
	auto &entity = *host.Spawn("Swimmer", host).Get<TestWalker>();
	// The bank spans x 28 to 48 but the water ends at 35. The first start is therefore in the
	// water and the second on dry ground before the same slope.
	for (const auto &[start, isAshore] : {std::pair(Vector3(31.0f, 1.6f, 1.0f), true), {{42.0f, 0.0f, 1.0f}, false}})
	{
		entity.Teleport(start);
		for (int i = 0; i < 120; ++i)
		{
			entity.KeyMovement(Forward, MovementState::Forward);
			world.Run(1.0f / 60.0f);
		}
		EXPECT_EQ(entity.Position().y > 3.4f, isAshore) << entity.Position().y;
	}
}

TEST(RigidBodyEntityMovement, NobodyJumpsUpTheCornersOfAStone)
{
	TestWorld::Settings settings = CourseFor(MovementSecure::NotSecure);
	settings.files.emplace_back("Climber.json", R"({"from": "Walker", "RigidBodyEntityMovement": {"slopeLimit": 50}})");
	// Only the four sides have triangles; there is no top or bottom. The sides are 3.2 m high,
	// more than a jump of 2 m.
	settings.files.emplace_back("Box.json", R"({"class": "CollisionMesh", "vertices": [
		[-0.65, 0, -0.45], [0.65, 0, -0.45], [0.65, 0, 0.45], [-0.65, 0, 0.45],
		[-0.65, 3.2, -0.45], [0.65, 3.2, -0.45], [0.65, 3.2, 0.45], [-0.65, 3.2, 0.45]],
		"triangles": [0, 4, 5, 0, 5, 1, 1, 5, 6, 1, 6, 2, 2, 6, 7, 2, 7, 3, 3, 7, 4, 3, 4, 0]})");
	settings.files.emplace_back("Stone.json", R"({"MeshCollider": {"mesh": "Box"}})");
	TestWorld world(settings);
	auto &host = world.Host();
	const Vector3 stone(0, 0, -20);
	Instantiate(*host.App().content.Template("Stone"), stone);
	auto &entity = *host.Spawn("Climber", host, stone + Forward * 2.0f).Get<TestWalker>();
	// Twelve approaches, 30 degrees apart, cover faces as well as corners.
	for (float yaw = 0.0f; yaw < 360.0f; yaw += 30.0f)
	{
		entity.Teleport(stone + FromEuler({0, yaw, 0}) * Forward * 2.0f);
		world.Run(0.2f);
		float apex = 0.0f;
		for (int i = 0; i < 240; ++i)
		{
			// The direction is taken anew each frame and kept level, so the walker goes on
			// pressing against the stone while it slides round it.
			const Vector3 offset = stone - entity.Position(), direction = Normalized({offset.x, 0, offset.z});
			entity.SetLookRotation(LookRotation(direction));
			// Jump is held for 2 frames and released for 10, which makes 20 presses in the 4 s.
			entity.KeyMovement(direction,
							   i % 12 < 2 ? MovementState::Forward | MovementState::IsJump : MovementState::Forward);
			world.Run(1.0f / 60.0f);
			apex = std::max(apex, entity.Position().y);
		}
		// An ordinary jump reaches 2 m. More than 2.5 would mean that a jump began from a hold on
		// the stone.
		EXPECT_LT(apex, 2.5f) << "from " << yaw;
	}
}

TEST(RigidBodyEntityMovement, NobodyIsPressedThroughTheWallThatBoundsAMap)
{
	TestWorld::Settings settings = CourseFor(MovementSecure::NotSecure);
	// Two triangles in the plane z -20 form the wall, so it has no thickness that could push a
	// body back out.
	settings.files.emplace_back("Sheer.json", R"({"class": "CollisionMesh", "triangles": [0, 1, 2, 2, 1, 3],
		"vertices": [[-9, -9, -20], [-9, 9, -20], [9, -9, -20], [9, 9, -20]]})");
	settings.files.emplace_back("Bounds.json", R"({"layer": 1, "MeshCollider": {"mesh": "Sheer"}})");
	settings.files.emplace_back("Crowd.json",
								R"({"RigidBody": {"isKinematic": true}, "BoxCollider": {"size": [9, 2, 4]}})");
	TestWorld world(settings);
	auto &host = world.Host();
	Instantiate(*host.App().content.Template("Bounds"));
	SceneObject &crowd = Instantiate(*host.App().content.Template("Crowd"), Vector3(0, 1.1f, -24));
	TestWalker &entity = Own(host);
	entity.Teleport({0, 0, -21});
	// The crowd's front is 2 m ahead of its centre and moves from z -22 to about -18.5 at 0.05 m
	// per frame. It thus passes through the wall and squeezes the walker against it from behind.
	for (; crowd.Position().z < -20.5f; crowd.SetPosition(crowd.Position() + Forward * 0.05f))
	{
		entity.KeyMovement(Forward, MovementState::Forward);
		world.Run(1.0f / 60.0f);
	}
	// With the crowd gone the walker can settle, and it must do so on its own side of the wall.
	crowd.Destroy();
	world.Run(0.5f);
	EXPECT_LT(entity.Position().z, -20.0f);
}

TEST(RigidBodyEntityMovement, TurnsByLessThanADegree)
{
	TestWorld world(CourseFor(MovementSecure::ServerAuthoritative));
	const PeerScope scope(world.Host().App());
	TestWalker &entity = Own(world.Host());
	for (const float wanted : {90.0f, 0.0f})
	{
		// 200 steps of 0.5 degrees are enough for 90. Each step starts from the stored look, so
		// storing whole degrees could swallow every half step and the turn would not progress.
		for (int i = 0; i < 200; ++i)
			entity.SetLookRotation(RotateTowards(entity.GetLookRotation(), FromEuler({0, wanted, 0}), 0.5f));
		EXPECT_NEAR(ToEuler(entity.GetLookRotation()).y, wanted, 0.1f);
	}
}

TEST(BaseGameEntity, AppliesATeleportRequestedBeforeCreation)
{
	TestWorld world(CourseFor(MovementSecure::NotSecure));
	Application &app = world.Host().App();
	SceneObject &object = Instantiate(*app.content.Template("Walker"), InstantiateOptions{.active = false});
	object.Get<TestWalker>()->Teleport({5, 0, -5});
	object.SetActive(true);
	world.Host().Manager().Spawn(object);
	// No time is run before this check, so the position must already hold once the object is
	// spawned.
	EXPECT_EQ(object.Position(), Vector3(5, 0, -5));
}

// Templates for the other movement components.
const TestPeer::Files otherTemplates = {
	{"Walker2D.json", R"({"CircleCollider2D": {}, "TestWalker": {"moveSpeed": 4}, "RigidBodyEntityMovement2D": {}})"},
	{"NavMeshWalker.json", R"({"TestWalker": {"moveSpeed": 4}, "NavMeshEntityMovement": {}})"},
};

// World and entity are shared through the members: Make has to come first, as guest is null and id
// unset until then.
class OtherMovementTest : public testing::TestWithParam<MovementSecure>
{
protected:
	// Spawns an entity owned by a new guest and returns the guest's replica.
	TestWalker &Make(const std::string &templateName)
	{
		guest = &world.Join();
		id = world.Host().Spawn(templateName, *guest, {1, 0, 1}).Id();
		// The templates don't set the mode, so it is set on each peer's replica. The guest's turn
		// comes after the run, once the spawn has reached it.
		Replica(world.Host()).movementSecure = GetParam();
		world.Run(0.2f);
		Replica(*guest).movementSecure = GetParam();
		return Replica(*guest);
	}
	TestWalker &Replica(TestWorld::Peer &peer) { return *peer.Get<TestWalker>(id); }
	// Static, because it is called to initialize the member world.
	static TestWorld::Settings Settings()
	{
		TestWorld::Settings settings = CourseFor(MovementSecure::NotSecure);
		settings.files.insert(settings.files.end(), otherTemplates.begin(), otherTemplates.end());
		return settings;
	}

	TestWorld world{Settings()};
	TestWorld::Peer *guest = nullptr;
	ObjectId id;
};

TEST_P(OtherMovementTest, RigidBody2DTurnsAndMovesWithKeyInput)
{
	TestWalker &own = Make("Walker2D");
	own.SetLookRotation(LookRotation(Right));
	// An input of 0.4 must turn into no motion at all, while the 0.6 further down does move the
	// walker.
	own.KeyMovement({0.4f, 0, 0}, MovementState::Forward); // inside the dead zone
	world.Run(0.5f);
	EXPECT_EQ(Replica(world.Host()).Direction2D(), Vector2(1, 0));
	EXPECT_NEAR(Replica(world.Host()).Position().x, 1.0f, 0.01f);
	Replica(*guest).KeyMovement({0.6f, 0, 0}, MovementState::Forward);
	world.Run(1.0f);
	Replica(*guest).KeyMovement(Zero, MovementState::None);
	world.Run(0.5f);
	// Speed scales with the length of the input: 0.6 * 4 m/s for 1 s adds 2.4 m to the start at x
	// 1.
	EXPECT_NEAR(Replica(world.Host()).Position().x, 1.0f + 0.6f * 4.0f, 0.3f);
	EXPECT_NEAR(Replica(*guest).Position().x, Replica(world.Host()).Position().x, 0.1f);
}

TEST_P(OtherMovementTest, NavMeshAgentFollowsItsPathAndStops)
{
	TestWalker &own = Make("NavMeshWalker");
	// Each application has its own navigation, and depending on the mode either peer may have to
	// find the path.
	for (TestWorld::Peer *peer : {guest, &world.Host()})
	{
		const PeerScope scope(peer->App());
		ASSERT_TRUE(peer->App().Get<Navigation>().Build());
	}
	const PeerScope onGuest(guest->App());
	own.PointClickMovement({1, 0, -20});
	// The way is 21 m long, so after 1 s at 4 m/s the walker is still under way when it is told to
	// stop.
	world.Run(1.0f);
	EXPECT_EQ(Replica(world.Host()).GetMovementState(), MovementState::Forward | MovementState::IsGrounded);
	Replica(*guest).StopMove();
	world.Run(0.5f);
	const float z = Replica(world.Host()).Position().z;
	EXPECT_LT(z, -1.5f);
	// The position was noted after the stop had time to arrive. A second wait shows that the agent
	// does not resume its path.
	world.Run(0.5f);
	EXPECT_NEAR(Replica(world.Host()).Position().z, z, 0.01f);
	EXPECT_EQ(Replica(world.Host()).GetMovementState(), MovementState::IsGrounded);
}

INSTANTIATE_TEST_SUITE_P(BothModes, OtherMovementTest,
						 testing::Values(MovementSecure::NotSecure, MovementSecure::ServerAuthoritative));

}
