/*
 * Loads small scenes written as JSON and checks what windows, dialogs, scroll views and window
 * areas make of them. Most tests wrap their JSON in a canvas, load it as the scene "Test", and
 * then press, click or swipe through the driver before reading rectangles, focus or recorded
 * calls. A test panel stands in for a game panel and keeps the calls that buttons make on it, in
 * order. The expected positions follow from the sizes in the JSON and from the size of the screen.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Window.h"
#include "engine/ui/widgets/WindowArea.h"
#include "engine/visual/scene/Screen.h"
#include "tests/support/InputDriver.h"

using namespace Talvaro;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Like the game's panels, it hides its canvas and its object together.
class TestPanel : public Component, public IHideable
{
public:
	// Record is listed here so that scenes can call it by name with an argument, as in
	// "Record(keep)".
	static void Describe(ClassInfo<TestPanel> &c)
	{
		c.Base<Component>();
		c.Methods<&TestPanel::Record>();
	}
	// Makes sure that Hide finds a canvas, whether or not the scene gives the object one.
	void OnCreate() override { Self().GetOrAdd<Canvas>(); }
	// Switches off both the canvas and the object, so showing the panel again takes both steps in
	// reverse.
	void Hide() override
	{
		Get<Canvas>()->SetEnabled(false);
		Self().SetActive(false);
	}
	void Record(std::string what) { calls.push_back(what); }
	std::vector<std::string> calls;
};

// Wraps the JSON of one object, braces included, as "Window" below "Canvas". The classes are
// registered here, before the peer is built from the result, because loading the scene needs them.
TestPeer::Files Scene(const std::string &window)
{
	RegisterAllClasses();
	RegisterClasses<TestPanel>();
	return {
		{"scenes/Test.json", R"({"children": {"Canvas": {"Canvas": {}, "children": {"Window": )" + window + "}}}}"}};
}

}

TEST(Window, MisspelledNamesAreReportedWithSuggestions)
{
	TestPeer peer(Scene(R"json({"Window": {"ribon": "People"}, "children": {
		"List": {"ScrolView": {}},
		"Buttons": {"Row": {"justify": "Bottom"}, "children": {
			"Invite": {"Text": "Invite", "Button": {"onClick": "Clsoe", "variant": "Primray"}}}},
		"Tab": {"Toggle": {"pages": ["Lits"], "symbol": "Lock"}}
	}})json"));
	peer->scenes.LoadNow("Test");
	std::vector<std::string> found;
	for (const ContentProblem &problem : peer->content.Problems())
		found.push_back(problem.message);
	// One message for each of the seven mistakes, in any order, and no further ones. "Bottom" and
	// "Lock" are the rejected values themselves, while the others are suggestions, such as "List"
	// for the page "Lits", taken from the object of that name.
	EXPECT_THAT(found,
				testing::UnorderedElementsAre(HasSubstr("\"ribbon\""), HasSubstr("\"ScrollView\""),
											  HasSubstr("\"Bottom\""), HasSubstr("\"Close\""), HasSubstr("\"Primary\""),
											  HasSubstr("\"List\""), HasSubstr("\"Lock\"")));
}

TEST(Window, DialogIsConfirmedByReturnAndCancelledByEscape)
{
	TestPeer peer(Scene(
		R"json({"Card": {"isDialog": true}, "TestPanel": {}, "Text": "Drop it?", "children": {"Amount": {"InputField": {}}, "Answers": {"Row": {}, "children": {
		"Keep": {"Text": "Keep", "Button": "Record(keep)"},
		"Drop": {"Text": "Drop", "Button": {"onClick": "Record(drop)", "variant": "Primary"}}}}}})json"));
	peer->scenes.LoadNow("Test");
	InputDriver driver(peer);
	peer.Frame();
	driver.Press(Key::Return);
	driver.Press(Key::Escape);
	driver.Press(Key::W);
	// Return picks the button marked as primary and Escape the other one. The plain W answers
	// nothing.
	EXPECT_THAT(peer.Find<TestPanel>()->calls, ElementsAre("drop", "keep"));
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Return));

	driver.Click("Amount");
	peer->Get<Input>().FeedKey(Key::Digit1, true); // in a long frame, it arrives together with the Return
	driver.Press(Key::Return);
	// With a field in focus, a single Return both ends the typing and confirms the dialog.
	EXPECT_THAT(peer.Find<TestPanel>()->calls, ElementsAre("drop", "keep", "drop"));
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Digit1)) << "a hotkey would act on it";
}

TEST(Window, DialogReturnsTheFocusToTheFieldBehindIt)
{
	TestPeer peer(Scene(R"json({"children": {
		"Say": {"InputField": {}},
		"First": {"active": false, "Card": {"isDialog": true}}, "Second": {"active": false, "Card": {"isDialog": true}}}})json"));
	peer->scenes.LoadNow("Test");
	InputDriver driver(peer);
	// The parent of the field, from which Child reaches the two dialogs even while they are
	// inactive.
	SceneObject &behind = *driver.Find("Say").Parent();
	// Shows or hides a dialog, runs a frame so that the focus can follow, and tells whether a
	// field is being typed into.
	const auto show = [&](const char *dialog, bool isShown)
	{
		behind.Child(dialog)->SetActive(isShown);
		peer.Frame();
		return peer->Get<Ui>().IsTyping();
	};
	driver.Click("Say");
	EXPECT_FALSE(show("First", true));
	EXPECT_FALSE(show("Second", true));
	// The first dialog is still open, so the focus can't go back to the field yet. That happens
	// when the last one closes.
	EXPECT_FALSE(show("Second", false));
	EXPECT_TRUE(show("First", false));
	driver.Press(Key::Escape);
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Escape));
	show("First", true);
	EXPECT_FALSE(show("First", false)) << "the player had finished typing";

	// The parent is the object that holds the canvas. With keyboard navigation on, Return could
	// also activate a selected field, which must not happen behind the dialog.
	behind.Parent()->Get<Canvas>()->hasKeyboardNavigation = true;
	show("First", true);
	behind.Child("Say")->Get<InputField>()->Activate(); // as a window that opens behind the dialog
	driver.Press(Key::Return);
	EXPECT_FALSE(peer->Get<Ui>().IsTyping());
	// The field that asked for the focus while the dialog was open gets it once the dialog is
	// gone.
	EXPECT_TRUE(show("First", false));
}

TEST(Window, CloseButtonHidesThePanel)
{
	TestPeer peer(Scene(
		R"json({"Window": {"onClose": "Record(closed)"}, "TestPanel": {}, "Text": "Bag", "children": {"What": {"Text": "Nothing"}}})json"));
	peer->scenes.LoadNow("Test");
	InputDriver driver(peer);
	auto &panel = *peer.Find<TestPanel>();
	peer.Frame();
	// A copy from before the window closes, used below to test the place where it was.
	const UiRect area = panel.Get<LayoutRect>()->ScreenRect();
	// The scene has no object of this name. The window makes its close button itself.
	driver.Click("Window/Close");
	EXPECT_FALSE(panel.Self().IsActiveSelf());
	EXPECT_THAT(panel.calls, ElementsAre("closed"));
	EXPECT_TRUE(peer->Get<Ui>().HitTest({area.x + 50, 360}).empty());

	peer.Run(0.6); // until the next click can't have been meant for this window
	// The same holds for a clone instantiated outside the canvas.
	panel.Self().SetActive(true);
	// Needed besides activating the object, because Hide has switched off both.
	panel.Get<Canvas>()->SetEnabled(true);
	SceneObject &copy = Instantiate(panel.Self());
	peer.Frame();
	copy.SetParent(panel.Self().Parent());
	// The clone needs a name of its own, so that the driver's paths tell the two windows apart.
	copy.SetName("Copy");
	// Both windows lie at the same place, so two hits mean that the clone was registered once and
	// not again when it changed its parent.
	EXPECT_EQ(peer->Get<Ui>().HitTest(driver.CenterOf("Copy")).size(), 2u); // each window once
	driver.Click("Copy/Close");
	EXPECT_FALSE(copy.IsActiveSelf());
	panel.Hide();

	// Disabling only the canvas also hides it, while its object stays active.
	panel.Self().SetActive(true);
	// The middle of the screen of 1280 by 720, which the window would cover if it were shown.
	EXPECT_TRUE(peer->Get<Ui>().HitTest({640, 360}).empty());
	panel.Get<Canvas>()->SetEnabled(true);
	EXPECT_EQ(peer->Get<Ui>().HitTest({driver.CenterOf("Window").x, 360}).size(), 1u);
}

TEST(Window, ScrollViewShrinksToFitTheWindow)
{
	// Only a fragment: it lacks the closing brace of the object it belongs to, which each of the
	// two scenes below adds. The 2000 units of content can't fit on the screen, so the list has to
	// give way.
	const std::string content = R"json("children": {
		"List": {"ScrollView": {}, "children": {"Long": {"LayoutRect": [100, 2000]}}},
		"Foot": {"Text": "Foot", "Button": {}}})json";
	// The list sits directly in the window in the first scene, and in a column inside a row in the
	// second. The shrinking must pass through the nested layouts with the same result.
	for (const std::string &window :
		 {R"json({"Window": {}, "Text": "List", )json" + content + "}",
		  R"json({"Window": {}, "Text": "List", "children": {"Halves": {"Row": {}, "children": {
			"Left": {"LayoutRect": [50, 80]}, "Right": {"Column": {"gap": 12}, )json" +
			  content + "}}}}}"})
	{
		SCOPED_TRACE(window);
		TestPeer peer(Scene(window));
		peer->scenes.LoadNow("Test");
		InputDriver driver(peer);
		const auto area = [&](const char *name)
		{
			// The centre itself isn't used. The call stands first because this test runs no frame
			// between changing the layout and reading it.
			driver.CenterOf(name);
			return driver.Find(name).Get<LayoutRect>()->ScreenRect();
		};
		EXPECT_EQ(area("Window").h, 512.0f);
		// From the bottom up: a margin of 20, the button, a gap of 12, then the list. The button
		// stays fully visible and the list alone gives up height.
		EXPECT_EQ(area("Foot").Bottom(), area("Window").Bottom() - 20.0f);
		EXPECT_EQ(area("List").Bottom(), area("Foot").y - 12.0f);
		driver.Find("Long").SetActive(false);
		EXPECT_LT(area("Window").h, 200.0f); // shrinks to its content
	}
}

TEST(Window, ScrollViewsShrinkToTheirMinimumSizes)
{
	// 1000, 300 and 100 units of content are more than the screen is high. Long names no minimum,
	// Notes may not go below 250, and Map may shrink from 100 to 80.
	TestPeer peer(Scene(R"json({"Window": {}, "children": {
		"Long": {"ScrollView": {}, "children": {"Content": {"LayoutRect": [100, 1000]}}},
		"Notes": {"ScrollView": {}, "LayoutRect": {"minSize": [0, 250]}, "children": {"Content": {"LayoutRect": [100, 300]}}},
		"Map": {"LayoutRect": {"size": [100, 100], "minSize": [0, 80], "grow": 1, "anchor": "Center"}}}})json"));
	peer->scenes.LoadNow("Test");
	InputDriver driver(peer);
	peer.Frame();
	EXPECT_GE(driver.Find("Notes").Get<LayoutRect>()->Size().y, 250.0f);
	const Vector2 map = driver.Find("Map").Get<LayoutRect>()->Size();
	EXPECT_GE(map.y, 80.0f);
	// Below its wished 100, which proves that the map took part in the shrinking.
	EXPECT_LT(map.y, 99.0f);
	EXPECT_EQ(map.x, map.y) << "in proportion";
}

TEST(Window, ASwipePastTheEndOfAListScrollsTheOneAroundIt)
{
	TestPeer peer(Scene(R"json({"Window": {}, "children": {"Page": {"ScrollView": {}, "children": {
		"Inner": {"ScrollView": {"maxHeight": 200}, "children": {"Slots": {"LayoutRect": [100, 230]}}},
		"Gold": {"LayoutRect": [100, 2000]}}}}})json"));
	peer->scenes.LoadNow("Test");
	InputDriver driver(peer);
	// The inner list shows 200 of 230 units, so it can scroll by 30. The swipe of 50 uses these up
	// and hands the remaining 20 to the page.
	const Vector2 from = driver.CenterOf("Inner");
	auto &input = peer->Get<Input>();
	input.FeedTouch(1, TouchPhase::Began, from);
	input.FeedTouch(1, TouchPhase::Moved, from + Vector2(0.0f, 50.0f));
	// The finger is still down: the offsets are read during the swipe, before any movement after
	// its release.
	peer.Frame();
	EXPECT_EQ(driver.Find("Inner").Get<ScrollView>()->ScrollOffset(), 30.0f);
	EXPECT_EQ(driver.Find("Page").Get<ScrollView>()->ScrollOffset(), 20.0f);
}

TEST(WindowArea, ACardKeepsOffTheOtherWindowsAndTheCorner)
{
	const struct
	{
		const char *what;
		bool hasChest;
		float bagWidth;
		// The left edge is compared exactly, while the top is only a lower limit. In the second
		// row the card starts at 92, below the corner that is 312 wide and 160 high, so it may not
		// begin above 160.
		float width, left, top; // of the screen, and of the card
		bool isMobile = false;
	} cases[] = {
		{"room on the right", false, 382.0f, 1700.0f, 1364.0f, 0.0f},
		{"left, below the corner", false, 382.0f, 1024.0f, 92.0f, 160.0f},
		{"right, as the chest takes the left", true, 382.0f, 1024.0f, 716.0f, 0.0f},
		{"right, as a wide bag leaves it room", false, 649.0f, 1067.0f, 759.0f, 0.0f},
		{"over the left of the chest, whose buttons are at the right", true, 382.0f, 960.0f, 0.0f, 0.0f, true},
		{"by touch, without a gap", false, 382.0f, 1280.0f, 0.0f, 0.0f, true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		TestPeer peer(Scene(R"json({
			"WindowArea": {"right": 238, "bottom": 122, "hotbar": 96, "corner": [312, 160]}, "children": {
			"Chest": {"active": false, "Window": {"width": 324}, "LayoutRect": {"anchor": "Left"}},
			"Bag": {"Window": {"width": 382}, "LayoutRect": {"anchor": "Right"}, "children": {
				"Content": {"LayoutRect": [100, 300]},
				"Card": {"Card": {"width": 300}, "LayoutRect": {"anchor": "Beside", "ignoresLayout": true}, "children": {
					"Facts": {"ScrollView": {}, "children": {"Long": {"LayoutRect": [100, 1000]}}}}}}}}})json"));
		// The platform and the screen size are set before the scene is loaded.
		peer->settings.isMobile = c.isMobile;
		peer->Get<Screen>().width = static_cast<int>(c.width);
		peer->Get<Screen>().height = 600;
		peer->scenes.LoadNow("Test");
		InputDriver driver(peer);
		driver.Find("Window").Child("Chest")->SetActive(c.hasChest);
		// On mobile the area keeps no corner free, which is why those rows allow a top of 0.
		if (c.isMobile)
			driver.Find("Window").Get<WindowArea>()->corner = {0.0f, 0.0f};
		// Replaces the 382 from the scene, so that one row can try a wider bag.
		driver.Find("Bag").Get<Window>()->width = c.bagWidth;
		peer.Frame();
		const UiRect card = driver.Find("Card").Get<LayoutRect>()->ScreenRect();
		EXPECT_EQ(card.x, c.left);
		EXPECT_GE(card.y, c.top);
		// 504 is the screen height of 600 less the 96 of the hotbar. The long list inside the card
		// must shrink to keep this.
		EXPECT_LE(card.Bottom(), 504.0f) << "above the hotkeys";
		// The chest is 324 wide and the card asks for 300, which would leave 24 uncovered. The
		// card has to reach the edge of the chest instead.
		if (c.isMobile && c.hasChest)
			EXPECT_EQ(card.Right(), 324.0f) << "no strip of the chest that is narrower than a finger";
	}
}

TEST(WindowArea, ATallWindowOnTheLeftCoversTheCornerBeforeTheHotbar)
{
	RegisterAllClasses();
	TestPeer peer;
	auto &area = SceneObject::Make(*peer, "Hud").Add<WindowArea>();
	// The same reserved edges as in the scene of the test above, here set by code on an area
	// without windows.
	area.right = 238.0f, area.bottom = 122.0f, area.hotbar = 96.0f, area.corner = {312.0f, 160.0f};
	const struct
	{
		// The hotbar leaves 504 of the 600. Below the corner, 160 + 300 and 160 + 340 fit, but 160
		// + 400 = 560 doesn't, so that window moves up to 504 - 400 = 104, into the corner.
		float height, top;
	} cases[] = {{300.0f, 160.0f}, {340.0f, 160.0f}, {400.0f, 104.0f}};
	for (const auto &c : cases)
		EXPECT_EQ(area.Place(Anchor::Left, {344.0f, c.height}, c.height, {1024.0f, 600.0f}).y, c.top) << c.height;
}
