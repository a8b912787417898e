/*
 * Feeds mouse, touch and key input to small scenes and compares what the widgets receive, in
 * order. Each PointerLogger appends its object's name and the event to one shared list, which the
 * fixture clears before it loads the scene; tests with several rounds clear it again themselves.
 * Further tests check positions, reparenting and named bindings. Screen coordinates start at the
 * bottom left, so on a screen 720 high the top has the largest y.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/ui/RegisterWidgets.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "tests/support/InputDriver.h"

using namespace Talvaro;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Kept outside the components, so the record survives when the object that wrote it is destroyed.
std::vector<std::string> events;
// Called after an "up" is recorded, which lets a test change the scene in the middle of event
// delivery.
std::function<void()> onUp;

// Records the pointer events that it receives.
class PointerLogger : public Component,
					  public IPointerDown,
					  public IPointerUp,
					  public IPointerClick,
					  public IDrag,
					  public IDrop
{
public:
	static void Describe(ClassInfo<PointerLogger> &c) { c.Base<Component>(); }
	void OnPointerDown(const PointerEvent &) override { Record("down"); }
	void OnPointerUp(const PointerEvent &) override
	{
		Record("up");
		if (onUp)
			onUp();
	}
	void OnPointerClick(const PointerEvent &) override { Record("click"); }
	void OnBeginDrag(const PointerEvent &) override { Record("begin"); }
	void OnDrag(const PointerEvent &) override { Record("drag"); }
	void OnEndDrag(const PointerEvent &) override { Record("end"); }
	void OnDrop(const PointerEvent &event) override
	{
		// The dragged object can be null, so the name is only asked for when there is one.
		Record("gets " + (event.dragged ? event.dragged->Name() : "nothing"));
	}

private:
	void Record(const std::string &what) { events.push_back(Self().Name() + " " + what); }
};

// Takes another object along when it is destroyed.
class Owner : public Component
{
public:
	static void Describe(ClassInfo<Owner> &c) { c.Base<Component>(); }
	Ref<SceneObject> owned;

protected:
	void OnDestroy() override { owned->Destroy(); }
};

// Label comes after Source and covers the same area. If text could be hit, it would take the
// events that the tests expect at Source.
constexpr auto scene = R"({"children": {"Canvas": {"Canvas": {}, "children": {
	"Back": {"Image": {"box": "Slot"}, "PointerLogger": {}, "LayoutRect": {"size": [60, 60], "anchor": "BottomRight"}},
	"Source": {"Image": {"box": "Slot"}, "PointerLogger": {}, "LayoutRect": {"size": [60, 60], "anchor": "TopLeft"}},
	"Label": {"Text": "not a hit target", "LayoutRect": {"size": [60, 60], "anchor": "TopLeft"}}
}}}})";

class PointerTest : public testing::Test
{
protected:
	// Static because it runs while the peer member is being initialised. The classes have to be
	// registered before a scene that names them is loaded.
	static TestPeer::Files Files()
	{
		RegisterWidgets();
		RegisterClasses<PointerLogger>();
		return {{"scenes/Pointer.json", scene}};
	}

	PointerTest()
	{
		events.clear();
		onUp = nullptr;
		peer->scenes.LoadNow("Pointer");
		// One frame lets the layout settle before a test asks for positions.
		peer.Frame();
	}

	// Must stay above the driver, which is built from it.
	TestPeer peer{Files()};
	InputDriver driver{peer};
};

}

TEST_F(PointerTest, DropIsDeliveredBeforeEndDrag)
{
	driver.Drag("Source", "Back");
	// The target hears of the drop while the drag is still open; "end" comes last, so a source
	// that cleans up in OnEndDrag doesn't do so before the target has looked at it.
	EXPECT_THAT(events, ElementsAre("Source down", "Source begin", "Source drag", "Source drag", "Source up",
									"Back gets Source", "Source end"));
}

TEST_F(PointerTest, DragEndsWhenSourceIsDeactivatedOrDestroyed)
{
	// Ways in which Source can vanish in the middle of a drag: at once, later, through another
	// object or with its whole scene.
	const struct
	{
		const char *what;
		std::function<void(SceneObject &)> change;
	} cases[] = {
		{"deactivated", [](SceneObject &source) { source.SetActive(false); }},
		{"destroyed", [](SceneObject &source) { source.Destroy(); }},
		{"destroyed immediately", [](SceneObject &source) { source.DestroyNow(); }},
		{"destroyed with its owner",
		 [](SceneObject &source)
		 {
			 auto &owner = SceneObject::Make(source.App(), "Owner").Add<Owner>();
			 owner.owned = &source;
			 owner.Self().Destroy();
		 }},
		{"another scene", [](SceneObject &source) { source.App().scenes.LoadNow("Pointer"); }},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		// Each case needs a new Source, since the one before may be destroyed.
		peer->scenes.LoadNow("Pointer");
		events.clear();
		driver.PointAt("Source");
		driver.Down();
		// The long move turns the press into a drag before the source is taken away.
		driver.MoveTo({400, 300});
		c.change(driver.Find("Source"));
		// Moving and releasing afterwards must neither touch the lost object nor repeat its
		// events. Each case expects exactly one "end" and one "up", whether they come at the loss
		// or at the release.
		driver.MoveTo({300, 300});
		driver.Up();
		EXPECT_EQ(std::count(events.begin(), events.end(), "Source end"), 1);
		EXPECT_EQ(std::count(events.begin(), events.end(), "Source up"), 1);
	}
}

TEST_F(PointerTest, ADestroyedTargetMayTakeAlongWhatAnotherButtonHolds)
{
	driver.PointAt("Source");
	driver.Down();
	driver.PointAt("Back");
	// Now the left button holds Source and the right one Back.
	driver.Down(Key::MouseRight);
	// Destroying Back sends it an "up", and this handler then destroys Source, which the other
	// button still holds. What is held thus changes while the pointer code is busy releasing it.
	onUp = [&source = driver.Find("Source")] { source.DestroyNow(); };
	driver.Find("Back").Destroy();
	peer.Frame();
	// Cleared before the release, because the handler refers to an object that is gone by now.
	onUp = nullptr;
	driver.Up();
	EXPECT_EQ(std::count(events.begin(), events.end(), "Source end"), 1);
}

TEST_F(PointerTest, ClickSurvivesReactivationButNotFocusLoss)
{
	driver.PointAt("Source");
	driver.Down();
	SceneObject &source = driver.Find("Source");
	// Inactive for one frame during the press; the release must still count as a click on the same
	// object.
	source.SetActive(false);
	peer.Frame();
	source.SetActive(true);
	driver.Up();
	EXPECT_THAT(events, ElementsAre("Source down", "Source up", "Source click"));

	events.clear();
	driver.PointAt("Source");
	driver.Down();
	// Losing the focus ends the press with an "up" but no click, and the later release adds
	// nothing.
	peer->Get<Input>().FeedFocusLost();
	peer.Frame();
	driver.Up();
	EXPECT_THAT(events, ElementsAre("Source down", "Source up"));
}

TEST_F(PointerTest, ASecondTapDoesNotReachWhatTheFirstHasBroughtUp)
{
	SceneObject &source = driver.Find("Source");
	driver.Find("Back").SetPosition(source.Position()); // it lies below
	// In the first case Source disappears and uncovers Back; in the second it stays but is marked
	// as showing something new. Both times a quick second tap was meant for what was there before.
	const struct
	{
		const char *what;
		std::function<void()> change;
		std::string reached;
	} cases[] = {
		{"it has closed", [&] { source.SetActive(false); }, "Back"},
		{"it shows the next tip", [&] { peer->Get<Ui>().MarkReplaced(source); }, "Source"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		source.SetActive(true);
		// Lets the protection from the previous round run out, so the first tap counts.
		peer.Run(0.6);
		driver.PointAt("Source");
		const auto tap = [&]
		{
			events.clear();
			driver.Down();
			driver.Up();
			return events;
		};
		ASSERT_THAT(tap(), ElementsAre("Source down", "Source up", "Source click"));
		c.change();
		// The tap is swallowed entirely and doesn't fall through to the object below either.
		EXPECT_THAT(tap(), IsEmpty());
		peer.Run(0.6);
		EXPECT_THAT(tap(), ElementsAre(c.reached + " down", c.reached + " up", c.reached + " click"));
	}
}

TEST_F(PointerTest, ATapOnTheWorldDoesNotReachAWindowThatOpensUnderIt)
{
	TestPeer village({{"scenes/Village.json", R"({"children": {"Canvas": {"Canvas": {}, "children": {
		"TouchArea": {"Image": {}, "PointerLogger": {}, "LayoutRect": {"size": [1280, 720]}},
		"Dialog": {"Window": {"width": 300}, "children": {
			"Top": {"Image": {"box": "Slot"}, "PointerLogger": {}, "LayoutRect": {"size": [60, 60]}},
			"Bottom": {"Image": {"box": "Slot"}, "PointerLogger": {}, "LayoutRect": {"size": [60, 60]}}}}
	}}}})"}});
	village->scenes.LoadNow("Village");
	village.Frame();
	InputDriver villageDriver(village);
	SceneObject &dialog = villageDriver.Find("Dialog");
	// Both centres are taken while the dialog is active and laid out, since it is closed for the
	// first tap.
	const Vector2 top = villageDriver.CenterOf("Top");
	const Vector2 bottom = villageDriver.CenterOf("Bottom");
	const auto tap = [&](Vector2 point)
	{
		events.clear();
		villageDriver.MoveTo(point);
		villageDriver.Down();
		villageDriver.Up();
		return events;
	};
	dialog.SetActive(false);
	ASSERT_THAT(tap(top), ElementsAre("TouchArea down", "TouchArea up", "TouchArea click"));
	// Only 0.3 seconds pass, and the second tap goes to another point than the first. It must
	// still be ignored, so the protection covers the window as a whole and not just the place of
	// the first tap. After another 0.6 seconds the same point works.
	village.Run(0.3); // the villager is elsewhere on the screen by now
	dialog.SetActive(true);
	village.Frame();
	EXPECT_THAT(tap(bottom), IsEmpty());
	village.Run(0.6);
	EXPECT_THAT(tap(bottom), ElementsAre("Bottom down", "Bottom up", "Bottom click"));
}

TEST_F(PointerTest, TransformsAreInScreenSpace)
{
	SceneObject &source = driver.Find("Source");
	// A 60 by 60 box in the top left corner has its centre at x 30 and y 720 - 30 = 690.
	EXPECT_EQ(Vector2(source.Position()), Vector2(30, 690));
	EXPECT_TRUE(source.Get<LayoutRect>()->Contains({5, 715}));

	// A position set by code overrides the anchor until it is restored.
	const Vector3 before = source.LocalPosition();
	source.SetPosition({400, 300, 0});
	EXPECT_EQ(driver.CenterOf("Source"), Vector2(400, 300));
	// Source is found only at its new place. Its old place is empty although Label is still there,
	// because text isn't a hit target.
	EXPECT_THAT(peer->Get<Ui>().HitTest({400, 300}), ElementsAre(&source));
	EXPECT_THAT(peer->Get<Ui>().HitTest({30, 690}), IsEmpty());
	source.SetLocalPosition(before);
	EXPECT_EQ(driver.CenterOf("Source"), Vector2(30, 690));

	// Scaling is about the pivot.
	source.SetLocalScale(Vector3(2.0f));
	peer.Frame();
	// Size includes the scale, 60 * 2 = 120, while the centre stays where it was.
	EXPECT_EQ(source.Get<LayoutRect>()->Size(), Vector2(120, 120));
	EXPECT_EQ(driver.CenterOf("Source"), Vector2(30, 690));
}

TEST_F(PointerTest, WidgetCanBeReparentedAndRestored)
{
	TestPeer list({{"scenes/List.json", R"({"children": {"Canvas": {"Canvas": {}, "children": {
		"List": {"Row": {"gap": 10}, "LayoutRect": {"anchor": "TopLeft"}, "children": {
			"A": {"Button": {"variant": "Slot"}}, "B": {"Button": {"variant": "Slot"}}, "C": {"Button": {"variant": "Slot"}}}}
	}}}})"}});
	list->scenes.LoadNow("List");
	InputDriver listDriver(list);
	SceneObject &item = listDriver.Find("B");
	// Slots are 52 wide with a gap of 10, so the centre of B is at 52 + 10 + 26 = 88, and y is 720
	// - 26 = 694.
	EXPECT_EQ(listDriver.CenterOf("B"), Vector2(88, 694));

	// Parent, local position and sibling index together are what it takes to put the widget back.
	SceneObject *parent = item.Parent();
	const Vector3 local = item.LocalPosition();
	const int index = item.SiblingIndex();
	// Changing the parent keeps the place on the screen. The row closes the gap, so C later stands
	// where B was.
	item.SetParent(&item.Root());
	EXPECT_EQ(listDriver.CenterOf("B"), Vector2(88, 694));
	item.SetPosition({300, 300, 0});
	EXPECT_EQ(listDriver.CenterOf("B"), Vector2(300, 300));
	EXPECT_EQ(item.Get<LayoutRect>()->Size(), Vector2(52, 52));
	EXPECT_EQ(listDriver.CenterOf("C"), Vector2(88, 694));

	item.SetParent(parent);
	// The index counts among the children of the restored parent, so it is set after SetParent.
	// The old local position then hands B back to the row, and C returns to 88 + 62 = 150.
	item.SetSiblingIndex(index);
	item.SetLocalPosition(local);
	EXPECT_EQ(listDriver.CenterOf("B"), Vector2(88, 694));
	EXPECT_EQ(listDriver.CenterOf("C"), Vector2(150, 694));
}

TEST_F(PointerTest, TouchesDragIndependently)
{
	auto &input = peer->Get<Input>();
	input.FeedTouch(1, TouchPhase::Began, driver.CenterOf("Source"));
	input.FeedTouch(2, TouchPhase::Began, driver.CenterOf("Back"));
	peer.Frame();
	ASSERT_EQ(input.Touches().size(), 2u);
	EXPECT_EQ(input.Touches()[0].phase, TouchPhase::Began);
	// Both touches change within one frame: the second becomes a drag, while the first ends where
	// it began and still gives a click.
	input.FeedTouch(2, TouchPhase::Moved, {500, 300});
	input.FeedTouch(1, TouchPhase::Ended, driver.CenterOf("Source"));
	peer.Frame();
	EXPECT_THAT(events,
				ElementsAre("Source down", "Back down", "Back begin", "Back drag", "Source up", "Source click"));
	input.FeedTouch(2, TouchPhase::Ended, {500, 300});
	// The ended touch is delivered first and has left the list by the end of the second frame.
	peer.Frames(2);
	EXPECT_EQ(events.back(), "Back end");
	EXPECT_THAT(input.Touches(), IsEmpty());
}

TEST_F(PointerTest, NamedButtonsAndAxesUseTheBindings)
{
	TestPeer other({{"InputBindings.json", R"({"class": "InputBindings", "buttons": {"Jump": ["Space", "MouseRight"]},
		"axes": {"Horizontal": {"positive": ["D"], "negative": ["A"]}, "Mouse X": {"source": "MouseX", "scale": 0.5}}})"}});
	auto &input = other->Get<Input>();
	input.FeedKey(Key::Space, true);
	input.FeedKey(Key::A, true);
	input.FeedMotion({6, 0});
	other.Frame(0.1);
	EXPECT_TRUE(input.WasButtonPressed("Jump") && input.IsButtonHeld("Jump"));
	EXPECT_FLOAT_EQ(input.RawAxis("Horizontal"), -1.0f);
	// The raw axis jumps to -1 at once, but the smoothed one moves by 3 per second and reaches
	// -0.3 after 0.1 seconds.
	EXPECT_FLOAT_EQ(input.Axis("Horizontal"), -0.3f);
	// Mouse motion is only scaled, 6 * 0.5 = 3, without regard to the frame time.
	EXPECT_FLOAT_EQ(input.Axis("Mouse X"), 3.0f);
	// Unknown names read as not held and zero.
	EXPECT_FALSE(input.IsButtonHeld("Fly"));
	EXPECT_EQ(input.Axis("Fly"), 0.0f);
	input.FeedKey(Key::Space, false);
	other.Frame();
	EXPECT_TRUE(input.WasButtonReleased("Jump") && !input.IsButtonHeld("Jump"));
	// Motion counts for a single frame, so without new input the axis is back at zero.
	EXPECT_EQ(input.Axis("Mouse X"), 0.0f);
	input.FeedKey(Key::Space, true, true); // is still down at the end of a keyboard grab
	other.Frame();
	EXPECT_TRUE(!input.WasButtonPressed("Jump") && input.IsButtonHeld("Jump"));
}
