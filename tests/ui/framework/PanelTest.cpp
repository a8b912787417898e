/*
 * Checks the basic pieces of windows on a small stage with a camera, a canvas and a few named
 * widgets: showing and hiding, listeners, gauges, text wrappers, mouse clicks, followers and
 * combat numbers. Tests look the widgets up by name, act on them directly or through the input
 * driver, and run frames where the result depends on time. Screen positions are compared in pixels
 * around the center at 640, 360.
 */
#include "engine/visual/scene/Camera.h"
#include "tests/ui/UiFixture.h"
#include "ui/framework/panels/UIGroup.h"
#include "ui/framework/widgets/DropdownWrapper.h"
#include "ui/framework/widgets/UIClick.h"
#include "ui/framework/widgets/UICombatText.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

namespace
{

class ClickCounter : public UIBase
{
public:
	static void Describe(ClassInfo<ClickCounter> &c) { c.Base<UIBase>(); }

	Ref<Button> button;
	int clicks = 0;

protected:
	// Runs again on a second Show without a Hide between, so Listen must not leave two listeners
	// behind.
	void OnShowing() override
	{
		Listen(button, [this] { ++clicks; });
	}
};

struct PanelTest : UiFixture
{
	// "Late" starts inactive and asks to be hidden on awake, so its awake happens no sooner than
	// the first Show. "Group" hides on awake too and takes "Member" with it.
	PanelTest()
		: UiFixture("Stage", {{"scenes/Stage.json", R"({"children": {
			"Eye": {"tag": "MainCamera", "Camera": {}},
			"Target": {"position": [0, 0, 10]},
			"Screen": {"Canvas": {}, "children": {
				"Group": {"UIGroup": {"hideOnAwake": true, "subSet": ["Member"]}},
				"Member": {"UIBase": {}},
				"Late": {"active": false, "UIBase": {"hideOnAwake": true}},
				"Meter": {"Image": {"box": "Hp"}, "Text": {}, "UIClick": {}, "LayoutRect": [100, 20]},
				"Follower": {"UIFollowWorldPosition": {"targetPosition": [0, 0, 10]}, "LayoutRect": [10, 10]}
			}}}})"}})
	{
	}
};

}

TEST_F(PanelTest, ShowingSwitchesRootAndCanvas)
{
	auto &late = *peer.Find<UIBase>("Late"), &group = *peer.Find<UIBase>("Group"),
		 &member = *peer.Find<UIBase>("Member");
	late.Show();
	EXPECT_TRUE(late.IsVisible()) << "its creation must not hide it again";
	// Visibility needs both an active root and an enabled canvas. Toggle then has to switch the
	// canvas on again.
	late.CacheRootCanvas()->SetEnabled(false);
	EXPECT_FALSE(late.IsVisible());
	late.Toggle();
	EXPECT_TRUE(late.IsVisible());

	EXPECT_FALSE(member.IsVisible());
	int shown = 0;
	// Adds 1 only if the member is already visible when the event fires, so the group must show
	// its subset first. The total of 2 also proves that a repeated Show raises the event again.
	group.onShow.Add(nullptr, [&] { shown += member.IsVisible(); });
	group.Show();
	group.Show();
	EXPECT_EQ(shown, 2);
}

TEST_F(PanelTest, ListenersLastWhileTheWindowIsShown)
{
	auto &button = peer.Make<Button>();
	auto &window = peer.Make<ClickCounter>();
	window.button = &button;
	window.Show();
	window.Show();
	button.Click();
	EXPECT_EQ(window.clicks, 1);
	window.Hide();
	EXPECT_TRUE(button.onClick.IsEmpty());

	window.Show();
	// Right after Destroy the listener is still registered but must not run. The frame below is
	// what removes it from the button.
	window.Self().Destroy();
	button.Click();
	EXPECT_EQ(window.clicks, 1);
	peer.Frame();
	EXPECT_TRUE(button.onClick.IsEmpty());
}

TEST_F(PanelTest, GaugesShowTextAndFill)
{
	using enum UIGageValue::DisplayType;
	const struct
	{
		UIGageValue::DisplayType type;
		int current, max;
		const char *text;
		// The fill stays within 0 to 1: 300 of 200 gives a full bar although the text keeps the
		// real numbers, and 0 of 0 counts as full instead of dividing by zero.
		float fill;
	} cases[] = {{CurrentByMax, 0, 0, "0/0", 1.0f},
				 {Percentage, 50, 200, "25%", 0.25f},
				 {CurrentByMax, 1250, 5000, "1,250/5,000", 0.25f},
				 {CurrentByMax, 300, 200, "300/200", 1.0f}};
	UIGageValue gauge;
	gauge.textValue = peer.Find<Text>("Meter");
	gauge.imageGage = peer.Find<Image>("Meter");
	for (const auto &c : cases)
	{
		gauge.displayType = c.type;
		gauge.Update(c.current, c.max);
		EXPECT_EQ(TextOf("Meter"), c.text);
		EXPECT_FLOAT_EQ(gauge.imageGage->Fill(), c.fill);
	}
}

TEST_F(PanelTest, WrappersWithoutAWidgetAreHarmless)
{
	// There is no Text on this object yet, so the written text is dropped and not kept for later.
	auto &text = peer.Make<TextWrapper>();
	text.SetText("lost");
	EXPECT_EQ(text.GetText(), "");
	EXPECT_EQ(peer.Make<InputFieldWrapper>().OnValueChanged(), nullptr);
	EXPECT_TRUE(peer.Make<DropdownWrapper>().Options().empty());

	// The wrapper finds a widget that is added after its first use.
	auto &label = text.Self().Add<Text>();
	// The first argument looks like a placeholder itself. It must appear as written and not be
	// replaced by the amount.
	TextRef(&label).Format(UIFormatKeys::UI_FORMAT_NOTIFY_REWARD_ITEM, "{1}", 1200);
	EXPECT_EQ(text.GetText(), "{1} × 1,200");
}

TEST_F(PanelTest, ClicksAreToldApartByButton)
{
	std::string heard;
	auto &click = *peer.Find<UIClick>("Meter");
	click.onLeftClick.Add(nullptr, [&] { heard += 'L'; });
	click.onMiddleClick.Add(nullptr, [&] { heard += 'M'; });
	click.onRightClick.Add(nullptr, [&] { heard += 'R'; });
	// The order differs from the order of registration, so a mixed-up button would show.
	for (const Key button : {Key::MouseRight, Key::MouseLeft, Key::MouseMiddle})
		driver.Click("Meter", button);
	EXPECT_EQ(heard, "RLM");
}

TEST_F(PanelTest, ADoubleClickMayTakeLongFrames)
{
	int doubleClicks = 0;
	peer.Find<UIClick>("Meter")->onDoubleClick.Add(nullptr, [&] { ++doubleClicks; });
	// Each click is pressed and released before a frame runs. One frame of 0.6 s and twelve of
	// 0.05 s put the clicks equally far apart, yet only those in neighboring frames may count as a
	// double click.
	const auto clickTwice = [&](double frame, int framesBetween)
	{
		driver.PointAt("Meter");
		for (int i = 0; i < 2; ++i)
		{
			peer->Get<Input>().FeedKey(Key::MouseLeft, true);
			peer->Get<Input>().FeedKey(Key::MouseLeft, false);
			peer.Frames(framesBetween, frame);
		}
		// Lets the last click grow old, so that it cannot pair with the first one of the next
		// call.
		peer.Run(1.0);
		return std::exchange(doubleClicks, 0);
	};
	EXPECT_EQ(clickTwice(0.6, 1), 1) << "in two frames in a row";
	EXPECT_EQ(clickTwice(0.05, 12), 0) << "as far apart";
}

TEST_F(PanelTest, FollowersGlideWhenNearAndJumpWhenFar)
{
	auto &follower = *peer.Find<UIFollowWorldPosition>("Follower");
	const auto aimAt = [&](float x)
	{
		follower.targetPosition = Camera::Main(*peer)->ScreenToWorld({x, 360.0f, 10.0f});
		peer.Frame();
		// The follower is 10 wide, so 5 more than its left edge is its center.
		return follower.Get<LayoutRect>()->ScreenRect().x + 5.0f;
	};
	EXPECT_NEAR(aimAt(790.0f), 790.0f, 0.1f);
	// The new aim is 60 pixels away, and a single frame covers 5 of them. The larger distance
	// before was covered in one frame.
	EXPECT_NEAR(aimAt(850.0f), 795.0f, 0.1f);
}

TEST_F(PanelTest, CombatNumbersRiseHideBehindTheCameraAndExpire)
{
	SceneObject &target = driver.Find("Target");
	const Ref<UICombatText> text =
		&Instantiate(*peer->content.Template<UICombatText>("CombatTextHpRecovery"), {.parent = &driver.Find("Screen")});
	text->CacheObjectFollower().SetTargetObject(&target);
	// Gains carry a plus sign, losses a minus and zero neither.
	for (const auto &[amount, expected] : {std::pair(0, "0"), {-15, "-15"}, {1500, "+1,500"}})
	{
		text->SetAmount(amount);
		EXPECT_EQ(text->CacheText().GetText(), expected);
	}
	peer.Run(0.3);
	const UiRect area = text->Get<LayoutRect>()->ScreenRect();
	EXPECT_NEAR(area.x + area.w / 2.0f, 640.0f - 80.0f, 0.1f); // recoveries rise beside the damage numbers
	EXPECT_NEAR(area.Bottom(), 360.0f + 50.0f - 40.0f, 1.0f);
	EXPECT_EQ(text->Get<CanvasGroup>()->Opacity(), 1.0f);

	// Behind the camera the number turns transparent but goes on living, since its target may come
	// back into view.
	target.SetPosition({0.0f, 0.0f, -10.0f});
	peer.Frame();
	EXPECT_EQ(text->Get<CanvasGroup>()->Opacity(), 0.0f);
	// The number must run out on its own time even when its target is gone. The Ref then turns
	// null.
	target.Destroy();
	peer.Run(0.7);
	EXPECT_FALSE(text);
}

}
