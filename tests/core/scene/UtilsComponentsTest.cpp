/*
 * Exercises small scene components by advancing a peer for a known time and comparing the
 * resulting rotation, scale, alpha or registry contents with values worked out by hand. The
 * components act during frames, so a test first sets them up, then runs the peer and only then
 * reads the results. ComponentCollector is reached through static calls and is filled here both
 * directly and by a register component.
 */
#include "core/scene/UtilsComponents.h"

#include <gtest/gtest.h>

#include "core/scene/ComponentCollector.h"
#include "core/scene/SimpleFade.h"
#include "engine/visual/scene/Camera.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

TEST(UtilsComponents, RotateAndScale)
{
	TestPeer peer;
	AutoRotate &turning = peer.Make<AutoRotate>();
	turning.eulerAngles = {0, 90, 0};
	AutoRotate &rolling = peer.Make<AutoRotate>();
	rolling.eulerAngles = {180, 0, 0};
	Rotate &slow = peer.Make<Rotate>();
	SceneObject &parent = SceneObject::Make(*peer, "Parent");
	FixRotation &fixed = SceneObject::Make(*peer, "Fixed", &parent).Add<FixRotation>();
	fixed.eulerAngles = {0, 30, 0};
	// This scale, and the parent's turn further down, would show in the children's world values if
	// FixScale and FixRotation didn't counter them.
	parent.SetLocalScale({2, 2, 2});
	FixScale &sized = SceneObject::Make(*peer, "Sized", &parent).Add<FixScale>();
	sized.scale = {1, 3, 1};
	peer.Run(1.0, 0.1);
	parent.SetEulerAngles({0, 70, 0});
	// A frame without duration lets FixRotation react to the parent's new angle while the turning
	// objects stay where they are.
	peer.Frame(0.0);
	// Half a turn about x can be written as different Euler angles, so the test looks at where the
	// up axis points instead.
	EXPECT_NEAR((rolling.Rotation() * Up).y, -1.0f, 0.001f);
	EXPECT_NEAR(turning.Self().EulerAngles().y, 90, 0.1);
	EXPECT_NEAR(slow.Self().EulerAngles().y, 45, 0.1);
	EXPECT_NEAR(fixed.Self().EulerAngles().y, 30, 0.01);
	EXPECT_EQ(sized.Self().Scale(), Vector3(1, 3, 1));
}

TEST(Billboard, MatchesTheCameraOrientation)
{
	TestPeer peer;
	Camera &camera = peer.Make<Camera>();
	camera.Self().SetEulerAngles({10, 40, 0});
	Billboard &lone = peer.Make<Billboard>();
	peer.Frame();
	EXPECT_EQ(lone.Rotation(), IdentityRotation);
	Billboard &sign = peer.Make<Billboard>();
	sign.targetCamera = &camera;
	// These keep the default orientation, so a billboard that followed one of them would miss the
	// expected rotation by far.
	for (int i = 0; i < 3; ++i)
		peer.Make<Camera>();
	Billboard &late = peer.Make<Billboard>();
	peer.Frame();
	EXPECT_NEAR(Angle(sign.Rotation(), camera.Rotation()), 0, 0.1);
	EXPECT_NEAR(Angle(late.Rotation(), camera.Rotation()), 0, 0.1);
}

namespace
{

class RotateRegister : public BaseComponentRegister<Rotate>
{
public:
	static void Describe(ClassInfo<RotateRegister> &c) { c.Base<Component>(); }
};

}

TEST(ComponentCollector, CollectsByRegisterAndDropsDestroyedComponents)
{
	TestPeer peer;
	Rotate &first = peer.Make<Rotate>(), &second = peer.Make<Rotate>();
	peer.Make<Rotate>();
	first.Self().Add<RotateRegister>();
	ComponentCollector::Add(second);
	// The third Rotate was neither added nor given a register, so it doesn't count.
	EXPECT_EQ(ComponentCollector::Get(TypeOf<Rotate>()).size(), 2u);
	first.Self().Destroy();
	EXPECT_EQ(ComponentCollector::Get(TypeOf<Rotate>()), std::vector<Ref<Component>>{&second});
	EXPECT_TRUE(ComponentCollector::Remove(second));
	EXPECT_FALSE(ComponentCollector::Remove(second));
}

TEST(SimpleFade, StaysBlackUntilFadeOut)
{
	TestPeer peer;
	SimpleFade &fade = peer.Make<SimpleFade>();
	peer.Run(1.0);
	EXPECT_EQ(fade.Alpha(), 1);
	fade.FadeOut();
	// Alpha changes by 0.2 per second, so 2.5 seconds lead from 1 to 0.5. The 3 seconds after that
	// are more than the rest needs, and alpha has to stop at exactly 0.
	peer.Run(2.5, 0.1);
	EXPECT_NEAR(fade.Alpha(), 0.5f, 0.01f);
	peer.Run(3.0, 0.1);
	EXPECT_EQ(fade.Alpha(), 0);
	fade.FadeIn();
	peer.Run(1.0, 0.1);
	EXPECT_NEAR(fade.Alpha(), 0.2f, 0.01f);
}
