/*
 * Checks what the interface lays out and what it hands to its painter. LayerPainter draws nothing
 * and only notes layer states, so the tests can run some frames and judge the picture by numbers.
 * Each painter is a local object that goes before the peer does, so the tests detach it from Ui at
 * their end. The last test needs no painter and compares partial layouts with complete ones after
 * random changes.
 */
#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/ui/RegisterWidgets.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/text/Text.h"
#include "engine/visual/scene/Screen.h"
#include "tests/support/InputDriver.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// Keeps only the opacity of the nameplates, which lie below all else, and whether there is a tooltip.
class LayerPainter : public Painter
{
public:
	void DrawBox(const UiRect &, const BoxStyle &) override {}
	void DrawSymbol(const SymbolShape &, const UiRect &, Color, float) override {}
	void DrawPicture(const Picture &, const UiRect &, Color, const UiRect &, float) override {}
	void DrawTextLine(std::span<const PositionedGlyph>, float, float, Font, float, float) override {}
	bool CommitLayer(int) override { return true; }
	void ShowLayer(int layer, int order, float, float, float layerOpacity) override
	{
		// Stays set while other layers are shown, until the tooltip's own layer is dropped.
		hasTooltip |= layer == tooltipLayer;
		// Only nameplates have a negative order, so other layers don't overwrite the noted
		// opacity.
		if (order < 0)
			opacity = layerOpacity;
	}
	void DropLayer(int layer) override { hasTooltip &= layer != tooltipLayer; }

	static constexpr int tooltipLayer = 2;
	// No real opacity, so a nameplate that was never shown can't pass for a hidden one.
	float opacity = -1.0f;
	bool hasTooltip = false;
};

}

TEST(Ui, NameplatesDontShineThroughPanels)
{
	RegisterAllClasses();
	TestPeer peer({{"scenes/Test.json", R"({"children": {
		"View": {"tag": "MainCamera", "Camera": {}},
		"Name": {"position": [0, 0, 5], "Canvas": {"isInWorld": true}, "Image": {"color": "#FFFFFF"}, "LayoutRect": [80, 20]},
		"Hud": {"Canvas": {}, "children": {
			"Panel": {"Image": {"box": "Plate"}, "LayoutRect": {"anchor": "TopLeft", "size": [200, 200]}}}}}})"}});
	peer->scenes.LoadNow("Test");
	LayerPainter painter;
	peer->Get<Ui>().SetPainter(&painter);
	peer.Frames(2);
	EXPECT_EQ(painter.opacity, 1.0f);
	// The panel now spans 540 to 740 across and 260 to 460 down, around the screen's centre at
	// 640, 360, where the nameplate appears.
	peer->scenes.Find("Panel")->Get<LayoutRect>()->SetOffset({540.0f, 260.0f}); // over the middle of the screen
	peer.Frames(2);
	EXPECT_EQ(painter.opacity, 0.0f);
	peer->Get<Ui>().SetPainter(nullptr);
}

TEST(Ui, ATooltipEndsWithAClickUntilThePointerReturns)
{
	RegisterAllClasses();
	// The button has no tooltip of its own, so pointing at it has to bring up that of the row
	// around it.
	TestPeer peer({{"scenes/Test.json", R"({"children": {"Hud": {"Canvas": {}, "children": {
		"Row": {"Image": {}, "Tooltip": "Strength", "LayoutRect": {"anchor": "TopLeft", "size": [200, 200]}, "children": {
			"Raise": {"Button": {}, "LayoutRect": [50, 50]}}}}}}})"}});
	peer->scenes.LoadNow("Test");
	LayerPainter painter;
	peer->Get<Ui>().SetPainter(&painter);
	InputDriver driver(peer);
	const auto hasTooltip = [&]
	{
		// Sixty frames leave a tooltip time to appear or to go.
		peer.Frames(60);
		return painter.hasTooltip;
	};
	driver.PointAt("Raise");
	EXPECT_TRUE(hasTooltip());
	driver.Click("Raise");
	EXPECT_FALSE(hasTooltip());
	// Outside the row, which reaches only 200 from the left and top edges. Leaving it lifts the
	// suppression by the click.
	driver.MoveTo({500.0f, 500.0f});
	driver.PointAt("Raise");
	EXPECT_TRUE(hasTooltip());
	peer->Get<Ui>().SetPainter(nullptr);
}

TEST(Ui, ACardThatChangesSidesIsPaintedThere)
{
	RegisterAllClasses();
	TestPeer peer({{"scenes/Test.json", R"({"children": {"Hud": {"Canvas": {}, "WindowArea": {}, "children": {
		"Chest": {"Window": {"width": 324}, "LayoutRect": {"anchor": "Left"}},
		"Bag": {"Window": {"width": 382}, "LayoutRect": {"anchor": "Right"}, "children": {
			"Card": {"Card": {"width": 300}, "LayoutRect": {"anchor": "Beside", "ignoresLayout": true}}}}}}}})"}});
	// The windows are 324 and 382 wide, 706 together, which leaves a card of 300 hardly any room
	// on a screen of 1024 until the chest is closed.
	peer->Get<Screen>().width = 1024;
	peer->scenes.LoadNow("Test");
	LayerPainter painter;
	Ui &ui = peer->Get<Ui>();
	ui.SetPainter(&painter);
	peer.Frames(3);
	const float before = peer->scenes.Find("Card")->Get<LayoutRect>()->ScreenRect().x;
	// The counter keeps growing, so the test compares its increase.
	const std::uint64_t painted = ui.stats.painted;
	peer->scenes.Find("Chest")->SetActive(false);
	peer.Frames(3);
	// A smaller x shows that the card has moved to the left, into the room that the chest gave up.
	EXPECT_LT(peer->scenes.Find("Card")->Get<LayoutRect>()->ScreenRect().x, before);
	EXPECT_EQ(ui.stats.painted, painted + 2) << "the HUD and the bag";
	ui.SetPainter(nullptr);
}

// Only what has changed is laid out again, and it comes out as if everything had been.
TEST(LayoutRect, RandomChangesAreLaidOut)
{
	RegisterWidgets();
	TestPeer peer;
	Ui &ui = peer->Get<Ui>();
	SceneObject &canvas = SceneObject::Make(*peer, "Canvas");
	canvas.Add<Canvas>();
	std::vector<SceneObject *> nodes;
	for (int i = 0; i < 40; ++i)
	{
		// Builds a tree with three children per node: nodes 1 to 3 hang below node 0, nodes 4 to 6
		// below node 1, and node 39 below node 12. A parent always has a lower index than its
		// children.
		nodes.push_back(&SceneObject::Make(*peer, "Node", i == 0 ? &canvas : nodes[(i - 1) / 3]));
		nodes.back()->Add<Column>().gap = 1.0f;
	}
	// Brings the layout up to date and collects all areas. Inactive nodes count as empty, so an
	// outdated rectangle of theirs can't cause a difference.
	const auto layout = [&]
	{
		ui.LayoutNow();
		std::vector<UiRect> areas;
		for (const SceneObject *node : nodes)
			areas.push_back(node->IsActive() ? node->Get<LayoutRect>()->ScreenRect() : UiRect{});
		return areas;
	};
	layout();
	// Stops at the first failure, since later steps would build on the same wrong layout.
	for (int step = 0; step < 3000 && !HasFailure(); ++step)
	{
		// Upper bounds are exclusive, so the index is 1 to 39 and node 0 stays as the fixed root.
		const int index = peer->random.Range(1, 40), change = peer->random.Range(0, 9);
		SceneObject &node = *nodes[index];
		const auto length = static_cast<float>(peer->random.Range(1, 50));
		switch (change)
		{
		case 0:
			node.SetActive(!node.IsActiveSelf());
			break;
		case 1:
			node.SetSiblingIndex(peer->random.Range(0, 4));
			break;
		case 2: // the parent comes earlier, so there are no cycles
			node.SetParent(nodes[peer->random.Range(0, index)]);
			break;
		case 3:
			node.SetLocalPosition({length, length, 0.0f});
			break;
		case 4:
			// The scale runs from 0.02 to 0.98 and never reaches zero.
			node.SetLocalScale(One * (length / 50.0f));
			break;
		case 5:
			node.Get<Column>()->padding = {length, length};
			// A field written directly has to be announced by hand; the setters in the other cases
			// get no such call here.
			node.Get<Column>()->InvalidateLayout();
			break;
		case 6:
			node.GetOrAdd<LayoutRect>().SetFixedSize({0.0f, length});
			break;
		case 7:
			node.GetOrAdd<LayoutRect>().SetIgnoresLayout(length > 25.0f);
			break;
		default:
			// Adds a text or takes the existing one away. It is destroyed at once, so the next
			// layout already has to do without it.
			if (auto *text = node.Get<Text>())
				text->DestroyNow();
			else
				node.Add<Text>().SetText("Text");
		}
		// Steps 0, 3, 6 and so on skip the check, so the layout after them has two changes to
		// handle and the following one a single change.
		if (step % 3 == 0)
			continue; // several changes at once
		// The first result comes from the partial layout. Then every active column is invalidated
		// and laid out again, and both results must be exactly equal; a difference means that a
		// change failed to invalidate something.
		const auto areas = layout();
		for (const SceneObject *node : nodes)
			if (node->IsActive())
				node->Get<Column>()->InvalidateLayout();
		EXPECT_TRUE(areas == layout()) << "step " << step << ", change " << change;
	}
}
