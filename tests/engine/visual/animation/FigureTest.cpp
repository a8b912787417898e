/*
 * Checks figures against the game's own content: that walking feet don't slide, that a seed fixes
 * the looks, and that a clip brings the things it needs. Each test builds a peer with that content
 * and looks up a figure kind in it. The first test samples clips directly through the skeleton,
 * while the others work on Figure components.
 */
#include "engine/visual/animation/Figure.h"

#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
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

// The clips of all figures at the speeds that they promise.
TEST(Figure, FeetStandStillWhileTheBodyWalks)
{
	TestPeer peer = World();
	const struct
	{
		const char *kind, *clip, *foot;
	} cases[] = {{"Human", "Walk", "FootL"},
				 {"Human", "Run", "FootR"},
				 {"Human", "WalkLeft", "FootL"},
				 {"Wolf", "Walk", "ForepawL"}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(std::string(c.kind) + " " + c.clip);
		const auto *kind = peer->content.Find<FigureKind>(c.kind);
		const Clip *clip = kind->FindClip(c.clip);
		ASSERT_TRUE(clip);
		const Skeleton &skeleton = kind->GetSkeleton();
		const int foot = skeleton.Find(c.foot);
		// The clip is sampled in 200 steps, each compared with the pose before it.
		const float step = clip->length / 200.0f;
		float slid = 0.0f, onGround = 0.0f;
		Vector3 before = skeleton.Where(clip->At(0.0f), foot).at;
		for (float time = step; time < clip->length; time += step)
		{
			const Vector3 now = skeleton.Where(clip->At(time), foot).at;
			// The clip moves the foot relative to the body. Adding the way the body covers in one
			// step gives the movement over the ground, which is near zero for a planted foot.
			const Vector3 way = now - before + clip->speed * step; // over the ground
			// The foot counts as planted while it is less than 0.005 above its height in the
			// skeleton.
			if (now.y < skeleton.Joints()[foot].at.y + 0.005f)
			{
				slid += Length({way.x, 0.0f, way.z});
				onGround += step;
			}
			before = now;
		}
		// Without this, a foot that never comes down would pass the next check or make it
		// meaningless.
		EXPECT_GT(onGround, clip->length * 0.1f);
		// The foot may slide by less than a tenth of the way the body covers while the foot is
		// down.
		EXPECT_LT(slid, 0.1f * Length(clip->speed) * onGround);
	}
}

TEST(Figure, ASeedGivesThePersonItsLooks)
{
	TestPeer peer = World();
	Figure &first = peer.Make<Figure>(), &second = peer.Make<Figure>();
	first.kind = second.kind = peer->content.Find<FigureKind>("Human");
	first.seed = second.seed = 12;
	// Equal seeds must give equal looks, though the two figures are separate components.
	EXPECT_EQ(first.Appear().pieces, second.Appear().pieces);
	EXPECT_EQ(first.Appear().height, second.Appear().height);
	second.seed = 13;
	second.height = 0.7f;
	second.dyes["Scarf"] = {{1.0f, 0.0f, 0.0f, 1.0f}};
	EXPECT_NE(first.Appear().dyes, second.Appear().dyes);
	// A height that is set by hand wins over the one from the seed.
	EXPECT_EQ(second.Appear().height, 0.7f);
	// Each dye has two entries in a row, and the chosen colour is the first of the pair.
	EXPECT_EQ(second.Appear().dyes[static_cast<int>(Dye::Scarf) * 2], Vector4(1.0f, 0.0f, 0.0f, 1.0f));
}

TEST(Figure, ClipsBringTheirThingsAlong)
{
	TestPeer peer = World();
	Figure &archer = peer.Make<Figure>();
	archer.kind = peer->content.Find<FigureKind>("Human");
	archer.Play("Shoot");
	EXPECT_EQ(archer.Holds().front(), "Bow");
	const Clip *shot = archer.GetPerformer()->Whole();
	EXPECT_NEAR(shot->length, 1.7f, 0.01f);
	EXPECT_NEAR(shot->hit, 1.05f, 0.01f);
	// The arrow is in hand until the moment of the hit and gone after it.
	EXPECT_THAT(shot->HoldsAt(shot->hit - 0.1f), testing::Contains("Arrow"));
	EXPECT_THAT(shot->HoldsAt(shot->hit + 0.1f), testing::Not(testing::Contains("Arrow")));
	archer.Play("NoSuchClip");
	// An unknown name leaves the current clip playing, so the pointer is still the same.
	EXPECT_EQ(archer.GetPerformer()->Whole(), shot);
}
