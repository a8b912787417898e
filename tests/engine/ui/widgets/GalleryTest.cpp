#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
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
	static Application::Settings Content()
	{
		RegisterAllClasses();
		return TestPeer::GameContent();
	}

	GalleryTest()
	{
		peer->scenes.LoadNow("Gallery");
		peer.Frame();
	}

	template <class T> T &Get(const std::string &path) { return *hands.Find(path).Get<T>(); }

	TestPeer peer{Content()};
	TestHands hands{peer};
	std::vector<std::string> events;
};

}

TEST_F(GalleryTest, ButtonsTabsAndSwitches)
{
	Get<Button>("Refine").onClick.Add(nullptr, [&] { events.push_back("refine"); });
	Get<Button>("Raised/Off").onClick.Add(nullptr, [&] { events.push_back("off"); });
	hands.Click("Refine");
	hands.Click("Refine", Key::MouseRight);
	hands.Click("Raised/Off");
	EXPECT_THAT(events, ElementsAre("refine"));

	events.clear();
	for (const char *tab : {"Buttons/Ready", "Buttons/Other"})
		Get<Toggle>(tab).onValueChanged.Add(nullptr, [&, tab](bool isOn)
											{ events.push_back(tab + std::string(isOn ? "+" : "-")); });
	hands.Click("Buttons/Other");
	hands.Click("Buttons/Other"); // one stays on
	EXPECT_THAT(events, ElementsAre("Buttons/Ready-", "Buttons/Other+"));
	Get<Toggle>("Buttons/Ready").SetSilently(true);
	EXPECT_EQ(events.size(), 2u);

	hands.Click("Tabs/Texts");
	EXPECT_FALSE(peer->scenes.Find("ControlPage"));
	EXPECT_TRUE(peer->scenes.Find("TextPage"));
}

TEST_F(GalleryTest, ASliderFollowsPointerKeysAndCode)
{
	auto &slider = Get<Slider>("Volume");
	std::vector<float> values;
	slider.onValueChanged.Add(nullptr, [&](float value) { values.push_back(value); });
	hands.Drag("Volume", hands.MiddleOf("Volume") + Vector2(2000, 0));
	EXPECT_EQ(slider.Value(), 1.0f);
	values.clear();
	slider.SetValue(0.5f);
	slider.SetValue(0.5f);
	slider.SetValue(7.0f);
	slider.SetSilently(0.25f);
	slider.SetValue(NAN);
	EXPECT_THAT(values, ElementsAre(0.5f, 1.0f));
	EXPECT_EQ(slider.Value(), 0.25f);
}

TEST_F(GalleryTest, FieldsTakeWhatTheirKindAllows)
{
	const struct
	{
		const char *field;
		std::vector<std::string> typed;
		const char *text;
	} cases[] = {
		{"Names/Name", {"Maren ", "마렌 and more"}, "Maren 마렌 and"}, // 12 letters
		{"Numbers/Amount", {"-", "1", "-", "2.", "a3"}, "-123"},
		{"Numbers/Price", {"1", ".", "5.", "5"}, "1.55"},
		{"Numbers/Pin", {"12", "ab", "34567"}, "123456"},
		{"Notes", {"a\tb", "\n", "c\x01"}, "a b\nc"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.field);
		auto &field = Get<InputField>(c.field);
		hands.Click(c.field);
		EXPECT_TRUE(field.IsFocused());
		EXPECT_TRUE(peer->Get<Ui>().IsTyping());
		for (const std::string &typed : c.typed)
			hands.Type(typed);
		EXPECT_EQ(field.GetText(), c.text);
	}
	hands.MoveTo({1, 1});
	hands.Down();
	hands.Up();
	EXPECT_FALSE(peer->Get<Ui>().IsTyping());
}

TEST_F(GalleryTest, EditingMovesSelectsCopiesAndComposes)
{
	auto &field = Get<InputField>("Names/Name");
	field.onValueChanged.Add(nullptr, [&](const std::string &text) { events.push_back(text); });
	field.onSubmit.Add(nullptr, [&](const std::string &text) { events.push_back("submit " + text); });
	hands.Click("Names/Name");
	hands.Type("bee hive");
	hands.Press(Key::Left, Key::LeftControl);
	hands.Press(Key::Backspace);
	hands.Press(Key::End, Key::LeftShift);
	hands.Press(Key::X, Key::LeftControl);
	EXPECT_EQ(peer->Get<Input>().Clipboard(), "hive");
	hands.Press(Key::Home);
	hands.Press(Key::V, Key::LeftControl);

	// A syllable grows at the caret; the text has it when it is finished.
	auto &input = peer->Get<Input>();
	input.FeedComposition("ㅎ", 1);
	input.FeedComposition("하", 1);
	peer.Frame();
	EXPECT_EQ(field.Composition(), "하");
	EXPECT_EQ(field.GetText(), "hivebee");
	input.FeedComposition("", 0);
	input.FeedText("한");
	peer.Frame();
	EXPECT_TRUE(input.wantsText);
	hands.Press(Key::Return);
	EXPECT_THAT(events, ElementsAre("bee hive", "beehive", "bee", "hivebee", "hive한bee", "submit hive한bee"));
	EXPECT_FALSE(field.IsFocused());

	events.clear();
	field.SetText("hive한bee");
	field.SetSilently("other");
	EXPECT_TRUE(events.empty());
	field.SetText("much too long a name");
	EXPECT_THAT(events, ElementsAre("much too lon"));

	// A password never leaves its field.
	hands.Click("Password");
	hands.Press(Key::A, Key::LeftControl);
	hands.Press(Key::C, Key::LeftControl);
	EXPECT_EQ(input.Clipboard(), "hive");
}

TEST_F(GalleryTest, ADropdownOpensAboveEverything)
{
	auto &dropdown = Get<Dropdown>("Share");
	std::vector<int> values;
	dropdown.onValueChanged.Add(nullptr, [&](int value) { values.push_back(value); });
	hands.Click("Share");
	ASSERT_TRUE(dropdown.IsOpen());
	const Area list = dropdown.PopupArea();
	hands.MoveTo({list.x + 20.0f, 720.0f - list.y - 4.0f - 34.0f * 2.5f});
	hands.Down();
	hands.Up();
	EXPECT_FALSE(dropdown.IsOpen());
	EXPECT_THAT(values, ElementsAre(2));
	hands.Click("Share");
	hands.Press(Key::Down);
	hands.Press(Key::Return);
	EXPECT_THAT(values, ElementsAre(2, 3));
	hands.Click("Share");
	dropdown.Self().SetActive(false);
	EXPECT_FALSE(peer->Get<Ui>().OpenPopup());
}

TEST_F(GalleryTest, AListScrollsByWheelThumbAndCode)
{
	auto &list = Get<ScrollView>("Entries/List");
	hands.PointAt("Entries/List");
	EXPECT_EQ(list.VerticalPosition(), 1.0f);
	hands.Wheel(-1.0f);
	EXPECT_LT(list.VerticalPosition(), 1.0f);
	EXPECT_EQ(peer->Get<Input>().Wheel().y, 0.0f); // not for the camera
	hands.Wheel(-50.0f);
	EXPECT_EQ(list.VerticalPosition(), 0.0f);
	// The last entry can be pressed now, the first one no more.
	Get<Button>("Entries/Hangul").onClick.Add(nullptr, [&] { events.push_back("hangul"); });
	hands.Click("Entries/Hangul");
	EXPECT_THAT(events, ElementsAre("hangul"));
	list.ScrollToTop();
	EXPECT_EQ(list.VerticalPosition(), 1.0f);

	const Area &area = list.Rect().OnScreen();
	hands.MoveTo({area.Right() + 11, 720 - area.y - 10});
	hands.Down();
	hands.MoveTo({area.Right() + 11, 720 - area.Bottom() - 50});
	hands.Up();
	EXPECT_EQ(list.VerticalPosition(), 0.0f);

	// A hand that is not quite still clicks all the same; a finger that pulls the list does not.
	const Vector2 entry = hands.MiddleOf("Entries/Hangul");
	hands.MoveTo(entry);
	hands.Down();
	hands.MoveTo(entry + Vector2(12, 0));
	hands.Up();
	EXPECT_EQ(events.size(), 2u);
	auto &input = peer->Get<Input>();
	input.FeedTouch(1, TouchPhase::Began, entry);
	input.FeedTouch(1, TouchPhase::Moved, entry - Vector2(0, 12));
	input.FeedTouch(1, TouchPhase::Ended, entry - Vector2(0, 12));
	peer.Frame();
	EXPECT_EQ(events.size(), 2u);
	EXPECT_GT(list.VerticalPosition(), 0.0f);
}

TEST_F(GalleryTest, TheKeyboardReachesEverything)
{
	auto &ui = peer->Get<Ui>();
	hands.Click("Tabs/Windows");
	hands.Find("Satchel").SetActive(false);
	std::vector<std::string> seen;
	for (int i = 0; i < 5; ++i)
	{
		hands.Press(Key::Tab);
		seen.push_back(ui.Selected()->Name());
	}
	EXPECT_THAT(seen, ElementsAre("All", "Find", "FriendEntry", "Greet", "FriendEntry"));
	EXPECT_TRUE(ui.ShowsFocus());
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Tab));
	hands.Press(Key::Tab, Key::LeftShift);
	hands.Press(Key::Tab, Key::LeftShift);
	hands.Press(Key::Tab, Key::LeftShift);
	hands.Press(Key::Space);
	EXPECT_TRUE(Get<Toggle>("Find").IsOn());
	EXPECT_TRUE(hands.Find("Search").IsActive());
	// Without the ring the keys are the game's.
	hands.Press(Key::Escape);
	peer->Get<Input>().FeedKey(Key::Space, true);
	peer.Frame();
	EXPECT_TRUE(peer->Get<Input>().WentDown(Key::Space));
}

TEST_F(GalleryTest, WindowsAreDraggedAndAlwaysFit)
{
	hands.Click("Tabs/Windows");
	const auto area = [&] { return Get<Place>("Friends").OnScreen(); };
	const Area before = area();
	hands.MoveTo({before.x + 100, 720 - before.y - 20});
	hands.Down();
	hands.MoveTo({before.x, 720 - before.y - 20});
	hands.Up();
	EXPECT_EQ(area().x, before.x - 100);
	hands.MoveTo({area().x + 100, 720 - area().y - 20});
	hands.Down();
	hands.MoveTo({-5000, 9000});
	hands.Up();
	EXPECT_GE(area().x, 0.0f);
	EXPECT_GE(area().y, 0.0f);

	for (const auto &[width, height] : {std::pair(640, 360), {1024, 600}, {1920, 1080}})
	{
		peer->Get<Screen>().width = width;
		peer->Get<Screen>().height = height;
		peer.Frame();
		for (const char *name : {"Friends", "Satchel"})
		{
			const Area &window = Get<Place>(name).OnScreen();
			EXPECT_TRUE(window.x >= 0 && window.y >= 0 && window.Right() <= static_cast<float>(width) &&
						window.Bottom() <= static_cast<float>(height))
				<< name << " on " << width;
		}
	}
	hands.Click("Friends/Close");
	EXPECT_FALSE(peer->scenes.Find("Friends"));
}

TEST_F(GalleryTest, NothingIsLaidOutTwice)
{
	auto &ui = peer->Get<Ui>();
	peer.Frames(2);
	const auto before = ui.counts.arranged;
	peer.Frames(10);
	EXPECT_EQ(ui.counts.arranged, before);
	Get<Text>("Buttons/Head").SetText("Other");
	peer.Frame();
	EXPECT_GT(ui.counts.arranged, before);
}
