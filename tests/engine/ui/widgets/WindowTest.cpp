#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/Window.h"
#include "tests/support/InputDriver.h"

using namespace Talvaro;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// A panel as the game has them: its canvas and its object are switched together.
class TestPanel : public Component, public IHideable
{
public:
	static void Describe(ClassInfo<TestPanel> &c)
	{
		c.Base<Component>();
		c.Operation("Say", &TestPanel::Say);
	}
	void OnCreate() override { Self().GetOrAdd<Canvas>(); }
	void Hide() override
	{
		Get<Canvas>()->SetEnabled(false);
		Self().SetActive(false);
	}
	void Say(std::string what) { said.push_back(what); }
	std::vector<std::string> said;
};

TestPeer::Files Scene(const std::string &window)
{
	RegisterAllClasses();
	RegisterClasses<TestPanel>();
	return {
		{"scenes/Test.json", R"({"children": {"Canvas": {"Canvas": {}, "children": {"Window": )" + window + "}}}}"}};
}

}

TEST(Window, AWrongNameIsFoundWithTheRightOne)
{
	TestPeer peer(Scene(R"json({"Window": {"ribon": "People"}, "children": {
		"List": {"ScrolView": {}},
		"Buttons": {"Row": {"spread": "Bottom"}, "children": {
			"Invite": {"Text": "Invite", "Button": {"onClick": "Clsoe", "look": "Primray"}}}},
		"Tab": {"Toggle": {"shows": ["Lits"], "symbol": "Lock"}}
	}})json"));
	peer->scenes.LoadNow("Test");
	std::vector<std::string> found;
	for (const ContentProblem &problem : peer->content.Problems())
		found.push_back(problem.message);
	EXPECT_THAT(found,
				testing::UnorderedElementsAre(HasSubstr("\"ribbon\""), HasSubstr("\"ScrollView\""),
											  HasSubstr("\"Bottom\""), HasSubstr("\"Close\""), HasSubstr("\"Primary\""),
											  HasSubstr("\"List\""), HasSubstr("\"Lock\"")));
}

TEST(Window, AQuestionIsAnsweredByKeys)
{
	TestPeer peer(Scene(
		R"json({"Card": {"isQuestion": true}, "TestPanel": {}, "Text": "Drop it?", "children": {"Answers": {"Row": {}, "children": {
		"Keep": {"Text": "Keep", "Button": "Say(keep)"},
		"Drop": {"Text": "Drop", "Button": {"onClick": "Say(drop)", "look": "Primary"}}}}}})json"));
	peer->scenes.LoadNow("Test");
	TestHands hands(peer);
	peer.Frame();
	hands.Press(Key::Return);
	hands.Press(Key::Escape);
	hands.Press(Key::W);
	EXPECT_THAT(peer.Find<TestPanel>()->said, ElementsAre("drop", "keep"));
	EXPECT_FALSE(peer->Get<Input>().IsHeld(Key::Return));
}

TEST(Window, ClosesThePanelOfItsObject)
{
	TestPeer peer(Scene(
		R"json({"Window": {"onClose": "Say(closed)"}, "TestPanel": {}, "Text": "Bag", "children": {"What": {"Text": "Nothing"}}})json"));
	peer->scenes.LoadNow("Test");
	TestHands hands(peer);
	auto &panel = *peer.Find<TestPanel>();
	peer.Frame();
	const Area area = panel.Get<Place>()->OnScreen();
	hands.Click("Window/Close");
	EXPECT_FALSE(panel.Self().IsActiveSelf());
	EXPECT_THAT(panel.said, ElementsAre("closed"));
	EXPECT_TRUE(peer->Get<Ui>().Hits({area.x + 50, 360}).empty());

	// So does a copy of it, which was made outside of the canvas.
	panel.Self().SetActive(true);
	panel.Get<Canvas>()->SetEnabled(true);
	SceneObject &copy = Instantiate(panel.Self());
	peer.Frame();
	copy.SetParent(panel.Self().Parent());
	copy.SetName("Copy");
	EXPECT_EQ(peer->Get<Ui>().Hits(hands.MiddleOf("Copy")).size(), 2u); // each window once
	hands.Click("Copy/Close");
	EXPECT_FALSE(copy.IsActiveSelf());
	panel.Hide();

	// A disabled canvas alone hides it as well, while its object goes on.
	panel.Self().SetActive(true);
	EXPECT_TRUE(peer->Get<Ui>().Hits({640, 360}).empty());
	panel.Get<Canvas>()->SetEnabled(true);
	EXPECT_EQ(peer->Get<Ui>().Hits({hands.MiddleOf("Window").x, 360}).size(), 1u);
}

TEST(Window, AListGivesWayWhereTheWindowLacksRoom)
{
	TestPeer peer(Scene(R"json({"Window": {}, "Text": "List", "children": {
		"List": {"ScrollView": {}, "children": {"Long": {"Place": [100, 2000]}}},
		"Foot": {"Text": "Foot", "Button": {}}}})json"));
	peer->scenes.LoadNow("Test");
	TestHands hands(peer);
	const auto area = [&](const char *name)
	{
		hands.MiddleOf(name);
		return hands.Find(name).Get<Place>()->OnScreen();
	};
	EXPECT_EQ(area("Window").h, 512.0f);
	EXPECT_EQ(area("Foot").Bottom(), area("Window").Bottom() - 20.0f);
	EXPECT_EQ(area("List").Bottom(), area("Foot").y - 12.0f);
	hands.Find("Long").SetActive(false);
	EXPECT_LT(area("Window").h, 200.0f); // as small as its content
}
