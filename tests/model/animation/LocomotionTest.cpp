/*
 * Drives character models frame by frame and measures what their animation does to joints, clips
 * and root motion. The tests that need a scene build one through ModelPeer, set a state on the
 * model, let time pass and then read a joint position or the name of the clip on a layer. What is
 * read depends on the frames run before it, because clips blend into each other. The last test
 * needs no scene and calls the 2D clip lookup directly.
 */
#include "engine/ui/paint/Picture.h"
#include "model/animation/Animation2D.h"
#include "model/animation/CharacterPitchIK.h"
#include "tests/model/support/ModelPeer.h"

namespace Talvaro
{

TEST(Locomotion, StandingFootSlipsLessThanAFifthOfTheWay)
{
	using enum MovementState;
	struct Case
	{
		const char *model, *foot;
		MovementState direction;
		ExtraMovementState posture;
		float speed;
	};
	// Speeds are per second; the step below divides them by 60 for each frame. The loop after this
	// list adds eight walking directions, which makes 16 cases.
	std::vector<Case> cases = {{"HumanMaleModel", "FootL", Forward, ExtraMovementState::IsSprinting, 7.5f},
							   {"HumanMaleModel", "FootL", Forward, ExtraMovementState::IsCrouching, 1.75f},
							   {"HumanMaleModel", "FootL", Forward, ExtraMovementState::IsCrawling, 0.75f},
							   {"MarshFemaleModel", "FootL", Forward, {}, 1.0f}, // slowed by a blow
							   {"WolfModel", "ForepawL", Forward, {}, 1.2f},
							   {"GreyWolfModel", "ForepawL", Forward, {}, 6.0f},
							   {"BoarModel", "ForepawL", Forward, {}, 4.5f},
							   {"HorseModel", "ForepawL", Forward, {}, 9.0f}};
	for (const MovementState direction :
		 {Forward, Forward | Left, Forward | Right, Left, Right, Backward, Backward | Left, Backward | Right})
		cases.push_back({"HumanMaleModel", "FootL", direction, {}, Has(direction, Backward) ? 3.75f : 5.0f});

	ModelPeer peer;
	for (const Case &c : cases)
	{
		SCOPED_TRACE(testing::Message() << c.model << " " << static_cast<int>(c.direction) << " at " << c.speed);
		auto &model = peer.Make<BaseCharacterModel>(c.model);
		const SkinnedRenderer &body = *model.GetInChildren<SkinnedRenderer>();
		const int foot = body.rig->GetSkeleton().FindJoint(c.foot);
		// Opposite flags cancel, and normalizing keeps diagonals from being faster. Forward and
		// Left at 5.0 give about (-0.059, 0, 0.059), still 0.083 long.
		const Vector3 step = Normalized({Has(c.direction, Right) - Has(c.direction, Left), 0.0f,
										 Has(c.direction, Forward) - Has(c.direction, Backward)}) *
							 c.speed / 60.0f;
		std::vector<Vector3> track;
		for (int frame = 0; frame < 130; ++frame)
		{
			model.SetMovementState(c.direction | IsGrounded, c.posture, {});
			// The test moves the model itself, so a foot stays in place only if its clip carries
			// it back as fast as the body goes forward.
			model.SetPosition(model.Position() + step);
			peer.Frame();
			// The first 40 frames hold the change from standing into the gait and are left out,
			// which leaves 90 samples.
			if (frame >= 40)
				track.push_back(body.JointPosition(foot));
		}
		// The foot counts as standing within 0.02 of its lowest sampled height. Both ends of a
		// frame must be that low, so lifting off and touching down add nothing.
		const float ground = std::ranges::min(track, {}, [](Vector3 position) { return position.y; }).y + 0.02f;
		float slipped = 0.0f, walked = 0.0f;
		for (std::size_t i = 1; i < track.size(); ++i)
			if (track[i].y < ground && track[i - 1].y < ground)
			{
				// The product drops the height, so only sliding along the ground counts. At 7.5 a
				// step is 0.125; over ten standing frames the body walks 1.25 and the foot may
				// slip less than 0.25.
				slipped += Length((track[i] - track[i - 1]) * Vector3(1.0f, 0.0f, 1.0f));
				walked += Length(step);
			}
		// The comparison is strict, so a foot that never stands for two samples in a row fails
		// too, with 0 against 0.
		EXPECT_LT(slipped, walked / 5.0f);
		model.Self().Destroy();
	}
}

TEST(Locomotion, EveryStateHasItsClipOnceToldEvenWhileHidden)
{
	using enum MovementState;
	// The rows run in order on one model, so each also tests the change from the row before; the
	// last one brings the model back from death. Sprinting without a direction is plain Idle,
	// water wins over ground and posture, and death wins over movement.
	const struct
	{
		MovementState state;
		ExtraMovementState posture;
		bool isDead;
		const char *clip;
	} cases[] = {{IsGrounded | Forward | Left, ExtraMovementState::IsSprinting, false, "SprintForwardLeft"},
				 {IsGrounded, ExtraMovementState::IsSprinting, false, "Idle"},
				 {IsGrounded | Backward | Right, ExtraMovementState::IsCrouching, false, "CrouchWalkBackRight"},
				 {IsGrounded, ExtraMovementState::IsCrawling, false, "CrawlIdle"},
				 {IsUnderWater | IsGrounded, {}, false, "SwimIdle"},
				 {IsUnderWater | Forward, ExtraMovementState::IsSprinting, false, "Swim"},
				 {None, {}, false, "Fall"},
				 {IsGrounded, {}, false, "Idle"},
				 {IsGrounded | Forward, {}, true, "Die"},
				 {IsGrounded, {}, false, "Idle"}};
	ModelPeer peer;
	auto &model = peer.Make<BaseCharacterModel>("HumanFemaleModel");
	for (const auto &c : cases)
	{
		// The state arrives while the object is inactive. It must be kept and take effect after
		// activation, where 1.2 seconds leave time for the blend.
		model.Self().SetActive(false);
		model.SetIsDead(c.isDead);
		model.SetMovementState(c.state, c.posture, {});
		model.Self().SetActive(true);
		peer.Run(1.2f, 0.05);
		EXPECT_EQ(ClipOn(*model.GetInChildren<Animator>(), BaseLayer), c.clip);
	}
}

TEST(Locomotion, AReplacedClipFadesOutFromItsLastPose)
{
	ModelPeer peer;
	auto &model = peer.Make<BaseCharacterModel>("HumanMaleModel");
	const SceneObject &hand = *model.Self().FindDescendant("RightHand");
	peer.Run(0.3f);
	const Vector3 before = hand.Position();
	model.SetEquipWeapons({peer.Item("Rifle"), peer.Item("")});
	peer.Frame();
	// A hard cut would cover nearly the whole way to the rifle pose in this first frame. The check
	// below allows less than a quarter of it: if the hand ends 0.4 away, the first step must stay
	// under 0.1.
	const float firstStep = Distance(before, hand.Position());
	peer.Run(0.4f);
	EXPECT_LT(firstStep * 4.0f, Distance(before, hand.Position()));
}

TEST(Locomotion, RootMotionWorksWithoutGraphics)
{
	ModelPeer peer({{"SlugClips.json", R"({"class": "AnimationSet", "clips": {"Creep": {"length": 1, "keys": [
			{"time": 0}, {"time": 1, "ease": "Linear", "RootMotion": [0, 0, 2]}]}}})"},
					{"Slug.json", R"({"class": "CharacterRig", "clips": "SlugClips", "joints": [{"name": "Body"}]})"},
					{"Creeping.json",
					 R"({"class": "AnimatorController", "layers": [{"defaultState": "A", "states": {"A": "Creep"}}]})"},
					{"SlugModel.json", R"({"rotation": [0, 90, 0], "SkinnedRenderer": {"rig": "Slug"},
			"Animator": {"controller": "Creeping", "applyRootMotion": true}})"}});
	// Without computed poses the joints are not there to carry the motion, so it has to come from
	// the clip's own keys.
	peer->Get<AnimationSystem>().computesPoses = false;
	auto &animator = peer.Make<Animator>("SlugModel");
	Vector3 moved = Zero;
	animator.onRootMotion.Add(&animator, [&](Vector3 step) { moved += step; });
	// 50 frames of 0.05 are 2.5 rounds of the one-second clip at 2 units each, so 5 units. The
	// model is turned by 90 degrees about y, which makes the clip's z the world's x. Motion lost
	// where the clip starts over would show in the sum.
	peer.Frames(50, 0.05);
	EXPECT_LT(Distance(moved, {5.0f, 0.0f, 0.0f}), 0.01f);
}

TEST(CharacterPitchIK, ClampsThePitchInBothDirections)
{
	ModelPeer peer;
	auto &ik = peer.Make<CharacterPitchIK>();
	ik.axis = CharacterPitchIK::Axis::X;
	ik.maxAngle = 30.0f;
	// Pitches above 180 count as negative. 200 is -160, clamped to -30, which is 330; 350 is -10
	// and stays as it is.
	for (const auto &[pitch, expected] : {std::pair(200.0f, 330.0f), {100.0f, 30.0f}, {350.0f, 350.0f}, {10.0f, 10.0f}})
		EXPECT_LT(Angle(ik.TargetRotation(pitch), FromEuler({expected, 0.0f, 0.0f})), 0.1f) << pitch;
	peer.Frame();
	EXPECT_FALSE(ik.IsEnabled()) << "without a character";
}

TEST(Animation2D, DiagonalsFallBackToUpAndDown)
{
	AnimationClip2D down, up;
	ActionAnimation2D action;
	action.down = &down;
	action.up = &up;
	EXPECT_EQ(action.GetClipByDirection(DirectionType2D::DownRight), &down);
	EXPECT_EQ(action.GetClipByDirection(DirectionType2D::UpLeft), &up);
	EXPECT_EQ(action.GetClipByDirection(DirectionType2D::Left), nullptr);
	EXPECT_EQ(action.GetClipByDirection(static_cast<DirectionType2D>(3)), &down);
	down.frames.resize(12);
	// The length sets the frame rate: 12 frames in 4 seconds are 3 per second. The trigger at rate
	// 0.5 then falls at 2 seconds.
	down.SetLength(4.0f);
	action.triggerDurationRate = 0.5f;
	EXPECT_EQ(down.framesPerSec, 3.0f);
	EXPECT_THAT(action.GetTriggerDurations(down.Length()), testing::ElementsAre(2.0f));
}

}
