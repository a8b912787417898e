#include "engine/visual/animation/SkinnedRenderer.h"

#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
#include "engine/visual/animation/AnimationPlayer.h"
#include "engine/visual/animation/AnimationSystem.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

TestPeer World()
{
	RegisterAllClasses();
	return TestPeer(TestPeer::GameContent());
}

}

// Each locomotion clip is sampled while moving at its nominal speed.
TEST(SkinnedRenderer, PlantedFeetDoNotSlide)
{
	TestPeer peer = World();
	const struct
	{
		const char *rig, *clip, *foot;
	} cases[] = {{"Human", "Walk", "FootL"},
				 {"Human", "Run", "FootR"},
				 {"Human", "WalkLeft", "FootL"},
				 {"Wolf", "Walk", "ForepawL"}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(std::string(c.rig) + " " + c.clip);
		const auto *rig = peer->content.Find<CharacterRig>(c.rig);
		const AnimationClip *clip = rig->FindClip(c.clip);
		ASSERT_TRUE(clip);
		const Skeleton &skeleton = rig->GetSkeleton();
		const int foot = skeleton.FindJoint(c.foot);
		const float step = clip->length / 200.0f;
		float slideDistance = 0.0f, onGround = 0.0f;
		Vector3 previous = skeleton.ModelTransform(clip->Sample(0.0f), foot).position;
		for (float time = step; time < clip->length; time += step)
		{
			const Vector3 now = skeleton.ModelTransform(clip->Sample(time), foot).position;
			const Vector3 groundMotion = now - previous + clip->speed * step; // in world space
			if (now.y < skeleton.Joints()[foot].position.y + 0.005f)
			{
				slideDistance += Length({groundMotion.x, 0.0f, groundMotion.z});
				onGround += step;
			}
			previous = now;
		}
		EXPECT_GT(onGround, clip->length * 0.05f); // a runner's sole is flat only briefly
		EXPECT_LT(slideDistance, 0.1f * Length(clip->speed) * onGround);
	}
}

TEST(SkinnedRenderer, SeedDeterminesAppearance)
{
	TestPeer peer = World();
	SkinnedRenderer &first = peer.Make<SkinnedRenderer>(), &second = peer.Make<SkinnedRenderer>();
	first.rig = second.rig = peer->content.Find<CharacterRig>("Human");
	first.seed = second.seed = 12;
	EXPECT_EQ(first.ResolveAppearance().pieces, second.ResolveAppearance().pieces);
	EXPECT_EQ(first.ResolveAppearance().height, second.ResolveAppearance().height);
	second.seed = 13;
	second.height = 0.7f;
	second.dyes["Scarf"] = {{1.0f, 0.0f, 0.0f, 1.0f}};
	EXPECT_NE(first.ResolveAppearance().dyes, second.ResolveAppearance().dyes);
	EXPECT_EQ(second.ResolveAppearance().height, 0.7f);
	EXPECT_EQ(second.ResolveAppearance().dyes[static_cast<int>(Dye::Scarf) * 2], Vector4(1.0f, 0.0f, 0.0f, 1.0f));
}

TEST(SkinnedRenderer, ADestroyedBodyLiesInItsLastFrameToo)
{
	TestPeer peer = World();
	peer->Get<AnimationSystem>().computesPoses = true;
	SceneObject &object = SceneObject::Make(*peer, "Body");
	object.SetActive(false);
	auto &body = object.Add<SkinnedRenderer>();
	body.rig = peer->content.Find<CharacterRig>("Human");
	auto &player = object.Add<AnimationPlayer>();
	object.SetActive(true);
	player.SetClip("Die", body.rig->FindClip("Die"));
	player.CrossFade("Die", 0.0f, WrapMode::Once);
	peer.Run(3.0f);
	const int head = body.rig->GetSkeleton().FindJoint("Head");
	const float lying = body.JointPosition(head).y;
	ASSERT_LT(lying, 0.8f);
	float drawn = 0.0f;
	peer->AddFrameCallback(FramePhase::Render, [&] { drawn = body.JointPosition(head).y; });
	object.Destroy();
	peer.Frames(1);
	EXPECT_NEAR(drawn, lying, 0.01f);
}

TEST(SkinnedRenderer, ClipsSetTheirProps)
{
	TestPeer peer = World();
	SkinnedRenderer &archer = peer.Make<SkinnedRenderer>();
	archer.rig = peer->content.Find<CharacterRig>("Human");
	archer.Play("Shoot");
	EXPECT_EQ(archer.Props().front(), "Bow");
	const AnimationClip *shot = archer.rig->FindClip("Shoot");
	EXPECT_NEAR(shot->length, 1.7f, 0.01f);
	EXPECT_NEAR(shot->hitTime, 1.05f, 0.01f);
	EXPECT_THAT(shot->PropsAt(shot->hitTime - 0.1f), testing::Contains("Arrow"));
	EXPECT_THAT(shot->PropsAt(shot->hitTime + 0.1f), testing::Not(testing::Contains("Arrow")));
	const int string = archer.rig->GetSkeleton().FindJoint("String");
	EXPECT_NEAR(shot->Sample(shot->hitTime).translations[string].y, 0.5f, 0.001f) << "the bow is fully drawn";
	archer.Play("NoSuchClip");
	EXPECT_EQ(archer.clip, "Shoot");
}

TEST(SkinnedRenderer, ALoopStillRunsAfterDays)
{
	TestPeer peer = World();
	const AnimationClip *idle = peer->content.Find<CharacterRig>("Human")->FindClip("Idle");
	ClipBlender blender;
	blender.Play(*idle, 0.0f);
	blender.Advance(std::round(7.0f * 86400.0f / idle->length) * idle->length, 1.0f, 0.0f);
	for (int frame = 0; frame < 60; ++frame)
		blender.Advance(1.0f / 60.0f, 1.0f, 0.0f);
	const Pose pose = blender.Evaluate(), wanted = idle->Sample(1.0f);
	for (int joint = 0; joint < MaxJoints; ++joint)
		EXPECT_LT(Angle(pose.rotations[joint], wanted.rotations[joint]), 0.2f) << joint;
}
