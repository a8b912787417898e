#include <gtest/gtest.h>

#include "engine/ui/RegisterWidgets.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/text/Text.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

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
		nodes.push_back(&SceneObject::Make(*peer, "Node", i == 0 ? &canvas : nodes[(i - 1) / 3]));
		nodes.back()->Add<Column>().gap = 1.0f;
	}
	const auto layout = [&]
	{
		ui.LayoutNow();
		std::vector<UiRect> areas;
		for (const SceneObject *node : nodes)
			areas.push_back(node->IsActive() ? node->Get<LayoutRect>()->ScreenRect() : UiRect{});
		return areas;
	};
	layout();
	for (int step = 0; step < 3000 && !HasFailure(); ++step)
	{
		const int index = peer->random.Range(1, 40), change = peer->random.Range(0, 8);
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
			node.SetLocalScale(One * (length / 50.0f));
			break;
		case 5:
			node.Get<Column>()->padding = {length, length};
			node.Get<Column>()->InvalidateLayout();
			break;
		case 6:
			node.GetOrAdd<LayoutRect>().SetFixedSize({0.0f, length});
			break;
		default:
			if (auto *text = node.Get<Text>())
				text->DestroyNow();
			else
				node.Add<Text>().SetText("Text");
		}
		if (step % 3 == 0)
			continue; // several changes at once
		const auto areas = layout();
		for (const SceneObject *node : nodes)
			if (node->IsActive())
				node->Get<LayoutRect>()->SetIgnoresLayout(false);
		EXPECT_TRUE(areas == layout()) << "step " << step << ", change " << change;
	}
}
