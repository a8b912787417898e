/*
 * Drives the widgets of the Gallery scene through simulated mouse, touch, keyboard and input
 * method, and compares the resulting state and events. Each test gets its own peer with the scene
 * loaded and one frame run, then finds widgets by path and acts through the driver or by feeding
 * the input directly. Fed input takes effect when a frame runs. Pointer positions count y upwards
 * from the bottom of a screen 720 high, while screen rectangles count it downwards from the top,
 * hence the many "720 - y".
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Dropdown.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Slider.h"
#include "engine/ui/widgets/Toggle.h"
#include "engine/ui/widgets/Window.h"
#include "engine/visual/scene/Screen.h"
#include "tests/support/InputDriver.h"

using namespace Talvaro;
using testing::ElementsAre;

namespace
{

class GalleryTest : public testing::Test
{
protected:
	// Registers the classes before the peer exists. It runs in the initializer of the peer, which
	// is earlier than the body of the constructor.
	static Application::Settings Content()
	{
		RegisterAllClasses();
		return TestPeer::GameContent();
	}

	GalleryTest()
	{
		peer->scenes.LoadNow("Gallery");
		// The first frame lets the loaded scene settle before a test aims at its widgets.
		peer.Frame();
	}

	// Dereferences without a check, so the path must lead to an object that has a T.
	template <class T> T &Get(const std::string &path) { return *driver.Find(path).Get<T>(); }

	TestPeer peer{Content()};
	// Must stay below the peer: members are built in the order of their declaration, and the
	// driver is built from the peer.
	InputDriver driver{peer};
	std::vector<std::string> events;
};

}

TEST_F(GalleryTest, ButtonsTabsAndSwitches)
{
	Get<Button>("Refine").onClick.Add(nullptr, [&] { events.push_back("refine"); });
	Get<Button>("Raised/Off").onClick.Add(nullptr, [&] { events.push_back("off"); });
	driver.Click("Refine");
	driver.Click("Refine", Key::MouseRight);
	driver.Click("Raised/Off");
	// Only the left click on Refine counts. The right click and the click on Raised/Off add
	// nothing.
	EXPECT_THAT(events, ElementsAre("refine"));

	events.clear();
	for (const char *tab : {"Buttons/Ready", "Buttons/Other"})
		Get<Toggle>(tab).onValueChanged.Add(nullptr, [&, tab](bool isOn)
											{ events.push_back(tab + std::string(isOn ? "+" : "-")); });
	driver.Click("Buttons/Other");
	driver.Click("Buttons/Other"); // one stays on
	// The tab that goes off reports before the one that comes on. The second click on Other finds
	// it on already and changes nothing, so there are two events and not four.
	EXPECT_THAT(events, ElementsAre("Buttons/Ready-", "Buttons/Other+"));
	Get<Toggle>("Buttons/Ready").SetSilently(true);
	// Still the two events from above, as a silent change calls no listener.
	EXPECT_EQ(events.size(), 2u);

	driver.Click("Tabs/Texts");
	EXPECT_FALSE(peer->scenes.Find("ControlPage"));
	EXPECT_TRUE(peer->scenes.Find("TextPage"));
}

TEST_F(GalleryTest, SliderClampsAndNotifiesOnChange)
{
	auto &slider = Get<Slider>("Volume");
	std::vector<float> values;
	slider.onValueChanged.Add(nullptr, [&](float value) { values.push_back(value); });
	// The drag ends 2000 to the right of the centre, far beyond the end of the track, so the value
	// must stop at 1.
	driver.Drag("Volume", driver.CenterOf("Volume") + Vector2(2000, 0));
	EXPECT_EQ(slider.Value(), 1.0f);
	// How many values a drag reports on its way is left open. The list starts empty for the exact
	// comparison below.
	values.clear();
	slider.SetValue(0.5f);
	slider.SetValue(0.5f);
	slider.SetValue(7.0f);
	slider.SetSilently(0.25f);
	slider.SetValue(NAN);
	// The first 0.5 is reported and its repetition is not. 7 is clamped to 1 and reported, 0.25 is
	// set silently, and NAN is ignored, which leaves the value at 0.25.
	EXPECT_THAT(values, ElementsAre(0.5f, 1.0f));
	EXPECT_EQ(slider.Value(), 0.25f);
}

TEST_F(GalleryTest, InputFieldsFilterByContentType)
{
	// Amount takes a minus only at the start and drops the dot and the letter: "-", "1", "2", "3".
	// Price takes one dot, so "5." adds just the 5. Pin stops at six digits: 12, then 3456. Notes
	// turns the tab into a space, keeps the line break and drops the control character and the
	// zero-width space.
	const struct
	{
		const char *field;
		// Typed one after the other, since whether a character is accepted depends on what the
		// field already holds.
		std::vector<std::string> typed;
		const char *text;
	} cases[] = {
		{"Names/Name", {"Maren ", "마렌 and more"}, "Maren 마렌 and"}, // limit of 12 characters
		{"Numbers/Amount", {"-", "1", "-", "2.", "a3"}, "-123"},
		{"Numbers/Price", {"1", ".", "5.", "5"}, "1.55"},
		{"Numbers/Pin", {"12", "ab", "34567"}, "123456"},
		{"Notes", {"a\tb", "\n", "c\x01\u200B"}, "a b\nc"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.field);
		auto &field = Get<InputField>(c.field);
		driver.Click(c.field);
		EXPECT_TRUE(field.IsFocused());
		EXPECT_TRUE(peer->Get<Ui>().IsTyping());
		for (const std::string &typed : c.typed)
			driver.Type(typed);
		EXPECT_EQ(field.GetText(), c.text);
	}
	// A click into the corner, away from the fields, ends the typing.
	driver.MoveTo({1, 1});
	driver.Down();
	driver.Up();
	EXPECT_FALSE(peer->Get<Ui>().IsTyping());
}

TEST_F(GalleryTest, InputFieldCaretSelectionClipboardAndIme)
{
	auto &field = Get<InputField>("Names/Name");
	field.onValueChanged.Add(nullptr, [&](const std::string &text) { events.push_back(text); });
	field.onSubmit.Add(nullptr, [&](const std::string &text) { events.push_back("submit " + text); });
	driver.Click("Names/Name");
	driver.Type("bee hive");
	// Jumps back over "hive", so that Backspace removes the space before it: "beehive". Shift+End
	// then selects "hive" for the cut, which leaves "bee".
	driver.Press(Key::Left, Key::LeftControl);
	driver.Press(Key::Backspace);
	driver.Press(Key::End, Key::LeftShift);
	driver.Press(Key::X, Key::LeftControl);
	EXPECT_EQ(peer->Get<Input>().Clipboard(), "hive");
	driver.Press(Key::Home);
	// Pasting at the start gives "hivebee" and leaves the caret behind "hive", where the composed
	// syllable will go in.
	driver.Press(Key::V, Key::LeftControl);

	// An IME composition enters the text only when it is committed.
	auto &input = peer->Get<Input>();
	input.FeedComposition("ㅎ", 1);
	input.FeedComposition("하", 1);
	peer.Frame();
	// Both compositions arrived in the same frame. The later one replaces the earlier instead of
	// being added to it.
	EXPECT_EQ(field.Composition(), "하");
	EXPECT_EQ(field.GetText(), "hivebee");
	// A commit comes as an empty composition followed by the finished text.
	input.FeedComposition("", 0);
	input.FeedText("한");
	peer.Frame();
	EXPECT_TRUE(input.wantsTextInput);
	// In a long frame the last character arrives together with the Return.
	input.FeedKey(Key::Digit1, true);
	driver.Press(Key::Return);
	// The field takes the key even though its typing ends in this frame, so code that polls the
	// keys doesn't act on it.
	EXPECT_FALSE(input.IsHeld(Key::Digit1));
	EXPECT_THAT(events, ElementsAre("bee hive", "beehive", "bee", "hivebee", "hive한bee", "submit hive한bee"));
	EXPECT_FALSE(field.IsFocused());

	events.clear();
	field.SetText("hive한bee");
	field.SetSilently("other");
	// Setting the text that is already there is no change, and the silent setter reports nothing
	// even though it does change the text.
	EXPECT_TRUE(events.empty());
	field.SetText("much too long a name");
	// The limit of 12 characters holds for text set by code too, and the listener receives the
	// text as cut.
	EXPECT_THAT(events, ElementsAre("much too lon"));

	// A field that loses the focus keeps the syllable, which the input method must not carry on with.
	field.SetText("");
	int endedCompositions = 0;
	// Counts how often the field asks the input method to drop its composition.
	input.endComposition = [&] { ++endedCompositions; };
	driver.Click("Names/Name");
	input.FeedComposition("주", 1);
	peer.Frame();
	driver.Click("Password");
	EXPECT_EQ(field.GetText(), "주");
	driver.Click("Names/Name");
	EXPECT_EQ(endedCompositions, 1);
	// The click may have put the caret on either side of the syllable. End makes sure that the
	// next one follows it.
	driver.Press(Key::End);
	input.FeedComposition("말", 1);
	driver.Press(Key::Escape);
	// Escape keeps the unfinished syllable as well, and then gives up the focus.
	EXPECT_EQ(field.GetText(), "주말");
	EXPECT_FALSE(field.IsFocused());

	// A click into a composition leaves the caret where it was.
	field.SetText("ab");
	driver.Click("Names/Name");
	driver.Press(Key::Home);
	// Three syllables at the caret are wide enough that the click 32 units into the field lands
	// among them.
	input.FeedComposition("하하하", 3);
	peer.Run(0.5); // no double click
	const UiRect &area = field.GetRect().ScreenRect();
	driver.MoveTo({area.x + 32.0f, driver.CenterOf("Names/Name").y});
	driver.Down();
	driver.Up();
	// Clears the composition without committing text, so only the "x" typed next enters, at the
	// old caret before "ab".
	input.FeedComposition("", 0);
	driver.Type("x");
	EXPECT_EQ(field.GetText(), "xab");

	// A password is typed without the input method, and can't be copied.
	EXPECT_TRUE(input.wantsComposition);
	driver.Click("Password");
	EXPECT_TRUE(input.wantsTextInput);
	EXPECT_FALSE(input.wantsComposition);
	driver.Press(Key::A, Key::LeftControl);
	driver.Press(Key::C, Key::LeftControl);
	// The clipboard still holds the word cut from the name field at the start of the test.
	EXPECT_EQ(input.Clipboard(), "hive");
}

TEST_F(GalleryTest, AFieldMayBeDestroyedWhenItsTypingEnds)
{
	auto &field = Get<InputField>("Names/Name");
	// Runs in the middle of the focus change that the click on Refine causes. The UI must finish
	// that change without the field and select the button. The reference to the field is dead from
	// then on.
	field.onEndEdit.Add(nullptr, [&](const std::string &) { field.Self().Destroy(); });
	driver.Click("Names/Name");
	driver.Click("Refine");
	EXPECT_EQ(peer->Get<Ui>().Selected(), &driver.Find("Refine"));
}

TEST_F(GalleryTest, NothingIsHoveredInAHiddenCanvas)
{
	auto &button = Get<Button>("Refine");
	driver.PointAt("Refine");
	EXPECT_TRUE(button.IsHovered());
	// Disables each canvas from the button up to the root, so none is left to show it. The pointer
	// stays where it is, so the next frame alone must end the hover.
	for (SceneObject *above = &button.Self(); above; above = above->Parent())
		if (auto *canvas = above->Get<Canvas>())
			canvas->SetEnabled(false);
	peer.Frame();
	EXPECT_FALSE(button.IsHovered());
}

TEST_F(GalleryTest, DropdownPopupTakesPointerAndKeys)
{
	auto &dropdown = Get<Dropdown>("Share");
	std::vector<int> values;
	dropdown.onValueChanged.Add(nullptr, [&](int value) { values.push_back(value); });
	driver.Click("Share");
	ASSERT_TRUE(dropdown.IsOpen());
	// A copy, taken while the popup is open, because the click below closes it.
	const UiRect list = dropdown.PopupRect();
	// Aims at the middle of the third row: 4 for the edge of the list, then two and a half rows of
	// 34. That is index 2, as the event confirms.
	driver.MoveTo({list.x + 20.0f, 720.0f - list.y - 4.0f - 34.0f * 2.5f});
	driver.Down();
	driver.Up();
	EXPECT_FALSE(dropdown.IsOpen());
	EXPECT_THAT(values, ElementsAre(2));
	driver.Click("Share");
	// The popup opens with the current value marked, so one step down leads from 2 to 3.
	driver.Press(Key::Down);
	driver.Press(Key::Return);
	EXPECT_THAT(values, ElementsAre(2, 3));
	driver.Click("Share");
	dropdown.Self().SetActive(false);
	// An open popup must not outlive its dropdown, or it would go on taking the input.
	EXPECT_FALSE(peer->Get<Ui>().ActivePopup());
}

TEST_F(GalleryTest, ScrollViewScrollsByWheelThumbTouchAndCode)
{
	auto &list = Get<ScrollView>("Entries/List");
	driver.PointAt("Entries/List");
	// The position is 1 at the top and 0 at the bottom, so scrolling down lowers it.
	EXPECT_EQ(list.VerticalPosition(), 1.0f);
	driver.Wheel(-1.0f);
	EXPECT_LT(list.VerticalPosition(), 1.0f);
	EXPECT_EQ(peer->Get<Input>().Wheel().y, 0.0f); // consumed by the UI
	// Far more than the list holds, to reach the end whatever the length of the content.
	driver.Wheel(-50.0f);
	EXPECT_EQ(list.VerticalPosition(), 0.0f);
	// The last entry has scrolled into view and is clickable.
	Get<Button>("Entries/Hangul").onClick.Add(nullptr, [&] { events.push_back("hangul"); });
	driver.Click("Entries/Hangul");
	EXPECT_THAT(events, ElementsAre("hangul"));
	list.ScrollToTop();
	EXPECT_EQ(list.VerticalPosition(), 1.0f);

	const UiRect &area = list.GetRect().ScreenRect();
	// Grips the thumb of the scroll bar, beside the list, 10 below its upper end. Letting go 50
	// above the lower end is enough to reach the bottom, because the thumb was held near its top.
	driver.MoveTo({area.Right() + 11, 720 - area.y - 10});
	driver.Down();
	driver.MoveTo({area.Right() + 11, 720 - area.Bottom() - 50});
	driver.Up();
	EXPECT_EQ(list.VerticalPosition(), 0.0f);

	// A small mouse movement still clicks; a touch drag scrolls instead.
	const Vector2 entry = driver.CenterOf("Entries/Hangul");
	driver.MoveTo(entry);
	driver.Down();
	driver.MoveTo(entry + Vector2(12, 0));
	driver.Up();
	EXPECT_EQ(events.size(), 2u);
	auto &input = peer->Get<Input>();
	input.FeedTouch(1, TouchPhase::Began, entry);
	// The same 12 units that still make a click with the mouse are a drag by touch. The finger
	// moves down and pulls the content with it, so the list leaves its bottom position.
	input.FeedTouch(1, TouchPhase::Moved, entry - Vector2(0, 12));
	input.FeedTouch(1, TouchPhase::Ended, entry - Vector2(0, 12));
	peer.Frame();
	EXPECT_EQ(events.size(), 2u);
	EXPECT_GT(list.VerticalPosition(), 0.0f);
}

TEST_F(GalleryTest, KeyboardNavigationFollowsTabOrder)
{
	auto &ui = peer->Get<Ui>();
	driver.Click("Tabs/Windows");
	// Takes the second window out of the tab order, which leaves a sequence short enough to spell
	// out.
	driver.Find("Satchel").SetActive(false);
	std::vector<std::string> seen;
	for (int i = 0; i < 5; ++i)
	{
		driver.Press(Key::Tab);
		seen.push_back(ui.Selected()->Name());
	}
	EXPECT_THAT(seen, ElementsAre("All", "Find", "FriendEntry", "Greet", "FriendEntry"));
	EXPECT_TRUE(ui.ShowsFocus());
	// A key used for navigation is consumed, so the game doesn't see it as held.
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Tab));
	// Three steps back from the second FriendEntry: Greet, the first FriendEntry, Find. Space then
	// switches the toggle Find on, which brings up Search.
	driver.Press(Key::Tab, Key::LeftShift);
	driver.Press(Key::Tab, Key::LeftShift);
	driver.Press(Key::Tab, Key::LeftShift);
	driver.Press(Key::Space);
	EXPECT_TRUE(Get<Toggle>("Find").IsOn());
	EXPECT_TRUE(driver.Find("Search").IsActive());
	// Outside a menu, Escape hides the focus ring and keys reach the game again.
	Get<Canvas>("Gallery").hasKeyboardNavigation = false;
	driver.Press(Key::Escape);
	peer->Get<Input>().FeedKey(Key::Space, true);
	peer.Frame();
	EXPECT_TRUE(peer->Get<Input>().WasPressed(Key::Space));
}

TEST_F(GalleryTest, WindowsAreDraggableAndStayOnScreen)
{
	driver.Click("Tabs/Windows");
	// Returns a fresh copy on each call, as the rectangle changes with every drag.
	const auto area = [&] { return Get<LayoutRect>("Friends").ScreenRect(); };
	const UiRect before = area();
	driver.MoveTo({before.x + 100, 720 - before.y - 20});
	driver.Down();
	driver.MoveTo({before.x, 720 - before.y - 20});
	driver.Up();
	// The window moves exactly as far as the pointer, without jumping to it.
	EXPECT_EQ(area().x, before.x - 100);
	driver.MoveTo({area().x + 100, 720 - area().y - 20});
	driver.Down();
	// Beyond the upper left corner of the screen, as y counts upwards here.
	driver.MoveTo({-5000, 9000});
	driver.Up();
	EXPECT_GE(area().x, 0.0f);
	EXPECT_GE(area().y, 0.0f);

	// The first entry spells out std::pair so that the type of the list can be deduced. The
	// windows must fit each new size after a single frame.
	for (const auto &[width, height] : {std::pair(640, 360), {1024, 600}, {1920, 1080}})
	{
		peer->Get<Screen>().width = width;
		peer->Get<Screen>().height = height;
		peer.Frame();
		for (const char *name : {"Friends", "Satchel"})
		{
			const UiRect &window = Get<LayoutRect>(name).ScreenRect();
			EXPECT_TRUE(window.x >= 0 && window.y >= 0 && window.Right() <= static_cast<float>(width) &&
						window.Bottom() <= static_cast<float>(height))
				<< name << " on " << width;
		}
	}
	driver.Click("Friends/Close");
	EXPECT_FALSE(peer->scenes.Find("Friends"));
}

TEST_F(GalleryTest, LayoutRunsOnlyWhenInvalidated)
{
	auto &ui = peer->Get<Ui>();
	// Lets the layout come to rest, so that the ten idle frames below have nothing left to
	// arrange.
	peer.Frames(2);
	const auto before = ui.stats.arranged;
	peer.Frames(10);
	EXPECT_EQ(ui.stats.arranged, before);
	Get<Text>("Buttons/Head").SetText("Other");
	peer.Frame();
	EXPECT_GT(ui.stats.arranged, before);
}
