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

std::vector<std::string> heard;

// Says what it hears.
class Ear : public Component, public IPointerDown, public IPointerUp, public IPointerClick, public IDrag, public IDrop
{
public:
	static void Describe(ClassInfo<Ear> &c) { c.Base<Component>(); }
	void OnPointerDown(const PointerEvent &) override { Say("down"); }
	void OnPointerUp(const PointerEvent &) override { Say("up"); }
	void OnPointerClick(const PointerEvent &) override { Say("click"); }
	void OnBeginDrag(const PointerEvent &) override { Say("begin"); }
	void OnDrag(const PointerEvent &) override { Say("drag"); }
	void OnEndDrag(const PointerEvent &) override { Say("end"); }
	void OnDrop(const PointerEvent &event) override
	{
		Say("gets " + (event.dragged ? event.dragged->Name() : "nothing"));
	}

private:
	void Say(const std::string &what) { heard.push_back(Self().Name() + " " + what); }
};

constexpr auto scene = R"({"children": {"Canvas": {"Canvas": {}, "children": {
	"Back": {"Image": {"box": "Slot"}, "Ear": {}, "Place": {"size": [60, 60], "anchor": "BottomRight"}},
	"Source": {"Image": {"box": "Slot"}, "Ear": {}, "Place": {"size": [60, 60], "anchor": "TopLeft"}},
	"Label": {"Text": "catches nothing", "Place": {"size": [60, 60], "anchor": "TopLeft"}}
}}}})";

class PointerTest : public testing::Test
{
protected:
	static TestPeer::Files Files()
	{
		RegisterWidgets();
		RegisterClasses<Ear>();
		return {{"scenes/Pointer.json", scene}};
	}

	PointerTest()
	{
		heard.clear();
		peer->scenes.LoadNow("Pointer");
		peer.Frame();
	}

	TestPeer peer{Files()};
	TestHands hands{peer};
};

}

TEST_F(PointerTest, ADragDropsOnItsTargetAndThenEndsAtItsSource)
{
	hands.Drag("Source", "Back");
	EXPECT_THAT(heard, ElementsAre("Source down", "Source begin", "Source drag", "Source drag", "Source up",
								   "Back gets Source", "Source end"));
}

TEST_F(PointerTest, ADragEndsWhateverBecomesOfItsSource)
{
	const struct
	{
		const char *what;
		std::function<void(SceneObject &)> change;
	} cases[] = {
		{"switched off", [](SceneObject &source) { source.SetActive(false); }},
		{"destroyed", [](SceneObject &source) { source.Destroy(); }},
		{"destroyed at once", [](SceneObject &source) { source.DestroyNow(); }},
		{"another scene", [](SceneObject &source) { source.App().scenes.LoadNow("Pointer"); }},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		peer->scenes.LoadNow("Pointer");
		heard.clear();
		hands.PointAt("Source");
		hands.Down();
		hands.MoveTo({400, 300});
		c.change(hands.Find("Source"));
		hands.MoveTo({300, 300});
		hands.Up();
		EXPECT_EQ(std::count(heard.begin(), heard.end(), "Source end"), 1);
		EXPECT_EQ(std::count(heard.begin(), heard.end(), "Source up"), 1);
	}
}

TEST_F(PointerTest, AClickNeedsOnlyTheSameObject)
{
	hands.PointAt("Source");
	hands.Down();
	SceneObject &source = hands.Find("Source");
	source.SetActive(false);
	peer.Frame();
	source.SetActive(true);
	hands.Up();
	EXPECT_THAT(heard, ElementsAre("Source down", "Source up", "Source click"));

	heard.clear();
	hands.PointAt("Source");
	hands.Down();
	peer->Get<Input>().FeedFocusLost();
	peer.Frame();
	hands.Up();
	EXPECT_THAT(heard, ElementsAre("Source down", "Source up"));
}

TEST_F(PointerTest, PositionsAreThoseOfTheScreen)
{
	SceneObject &source = hands.Find("Source");
	EXPECT_EQ(Vector2(source.Position()), Vector2(30, 690));
	EXPECT_TRUE(source.Get<Place>()->Contains({5, 715}));

	// What code moves stays there, and goes back when it is put back.
	const Vector3 before = source.LocalPosition();
	source.SetPosition({400, 300, 0});
	EXPECT_EQ(hands.MiddleOf("Source"), Vector2(400, 300));
	EXPECT_THAT(peer->Get<Ui>().Hits({400, 300}), ElementsAre(&source));
	EXPECT_THAT(peer->Get<Ui>().Hits({30, 690}), IsEmpty());
	source.SetLocalPosition(before);
	EXPECT_EQ(hands.MiddleOf("Source"), Vector2(30, 690));

	// A scale is about the pivot.
	source.SetLocalScale(Vector3(2.0f));
	peer.Frame();
	EXPECT_EQ(source.Get<Place>()->Size(), Vector2(120, 120));
	EXPECT_EQ(hands.MiddleOf("Source"), Vector2(30, 690));
}

TEST_F(PointerTest, AWidgetCanBeLiftedOutOfItsListAndPutBack)
{
	TestPeer list({{"scenes/List.json", R"({"children": {"Canvas": {"Canvas": {}, "children": {
		"List": {"Row": {"gap": 10}, "Place": {"anchor": "TopLeft"}, "children": {
			"A": {"Button": {"look": "Slot"}}, "B": {"Button": {"look": "Slot"}}, "C": {"Button": {"look": "Slot"}}}}
	}}}})"}});
	list->scenes.LoadNow("List");
	TestHands look(list);
	SceneObject &item = look.Find("B");
	EXPECT_EQ(look.MiddleOf("B"), Vector2(88, 694));

	SceneObject *parent = item.Parent();
	const Vector3 local = item.LocalPosition();
	const int index = item.SiblingIndex();
	item.SetParent(&item.Root());
	EXPECT_EQ(look.MiddleOf("B"), Vector2(88, 694));
	item.SetPosition({300, 300, 0});
	EXPECT_EQ(look.MiddleOf("B"), Vector2(300, 300));
	EXPECT_EQ(item.Get<Place>()->Size(), Vector2(52, 52));
	EXPECT_EQ(look.MiddleOf("C"), Vector2(88, 694));

	item.SetParent(parent);
	item.SetSiblingIndex(index);
	item.SetLocalPosition(local);
	EXPECT_EQ(look.MiddleOf("B"), Vector2(88, 694));
	EXPECT_EQ(look.MiddleOf("C"), Vector2(150, 694));
}

TEST_F(PointerTest, FingersHaveDragsOfTheirOwn)
{
	auto &input = peer->Get<Input>();
	input.FeedTouch(1, TouchPhase::Began, hands.MiddleOf("Source"));
	input.FeedTouch(2, TouchPhase::Began, hands.MiddleOf("Back"));
	peer.Frame();
	ASSERT_EQ(input.Touches().size(), 2u);
	EXPECT_EQ(input.Touches()[0].phase, TouchPhase::Began);
	input.FeedTouch(2, TouchPhase::Moved, {500, 300});
	input.FeedTouch(1, TouchPhase::Ended, hands.MiddleOf("Source"));
	peer.Frame();
	EXPECT_THAT(heard, ElementsAre("Source down", "Back down", "Back begin", "Back drag", "Source up", "Source click"));
	input.FeedTouch(2, TouchPhase::Ended, {500, 300});
	peer.Frames(2);
	EXPECT_EQ(heard.back(), "Back end");
	EXPECT_THAT(input.Touches(), IsEmpty());
}

TEST_F(PointerTest, NamedButtonsAndAxesFollowTheTable)
{
	TestPeer other({{"Controls.json", R"({"class": "Controls", "buttons": {"Jump": ["Space", "MouseRight"]},
		"axes": {"Horizontal": {"more": ["D"], "less": ["A"]}, "Mouse X": {"motion": "MouseX", "scale": 0.5}}})"}});
	auto &input = other->Get<Input>();
	input.FeedKey(Key::Space, true);
	input.FeedKey(Key::A, true);
	input.FeedMotion({6, 0});
	other.Frame(0.1);
	EXPECT_TRUE(input.ButtonWentDown("Jump") && input.IsButtonHeld("Jump"));
	EXPECT_FLOAT_EQ(input.RawAxis("Horizontal"), -1.0f);
	EXPECT_FLOAT_EQ(input.Axis("Horizontal"), -0.3f);
	EXPECT_FLOAT_EQ(input.Axis("Mouse X"), 3.0f);
	EXPECT_FALSE(input.IsButtonHeld("Fly"));
	EXPECT_EQ(input.Axis("Fly"), 0.0f);
	input.FeedKey(Key::Space, false);
	other.Frame();
	EXPECT_TRUE(input.ButtonWentUp("Jump") && !input.IsButtonHeld("Jump"));
	EXPECT_EQ(input.Axis("Mouse X"), 0.0f);
}
