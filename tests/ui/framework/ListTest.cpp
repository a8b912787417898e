/*
 * Builds a small catalogue window from JSON and checks how its list keeps selection, scroll
 * position, focus and drags while records are refilled, moved or removed. The fixture registers
 * the window's classes, loads the file and places an instance under a canvas. From there records
 * flow from the items vector through Refresh into pooled entries, and the selected record also
 * fills the detail view. Showing the window fills the list with the game's items instead, so a
 * test with its own records must refresh after any Show.
 */
#include "core/items/BaseItem.h"
#include "core/items/JunkItem.h"
#include "tests/ui/UiFixture.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

namespace
{

// A window made by the recipe in ARCHITECTURE.md: items with icon and title, and a detail view.
class UICatalogueItem : public UIGameDataEntry<BaseItem>
{
};

class UICatalogue : public UIBase
{
public:
	// The fields named here are those that the JSON sets by name, such as "uiItemContainer":
	// "List".
	static void Describe(ClassInfo<UICatalogue> &c)
	{
		c.Base<UIBase>();
		c.Fields<&UICatalogue::uiItemPrefab, &UICatalogue::uiItemContainer, &UICatalogue::uiItemDialog>();
	}

	// These and the container must stay declared ahead of list, because members are initialized in
	// order of declaration and its initializer takes them.
	Ref<UICatalogueItem> uiItemPrefab, uiItemDialog;
	Ref<SceneObject> uiItemContainer;
	UISelectionList<UICatalogueItem> list{*this, uiItemPrefab, uiItemContainer, uiItemDialog};

	void Refresh(const std::vector<BaseItem *> &items) { list.Fill(items); }

protected:
	void OnShowing() override { list.Fill(std::views::values(GameInstance::Items())); }
};

// The prefab is a child of the list itself. In the detail view "this" binds the title to the text
// on the view's own object, which is why TextOf("Detail") reads the title.
constexpr const char *catalogueFile = R"({
	"Window": {"ribbon": "You", "symbol": "Bag"}, "UILanguageText": "UI_GAME_NAME", "LayoutRect": {"anchor": "Center"},
	"UICatalogue": {"uiItemPrefab": "Item", "uiItemContainer": "List", "uiItemDialog": "Detail"},
	"children": {
		"List": {"ScrollView": {}, "children": {
			"Item": {"from": "IconEntry", "UICatalogueItem": {"imageIcon": "Icon", "uiTextTitle": "Title"}, "UIDragHandler": {}}
		}},
		"Detail": {
			"from": "DetailCard", "UICatalogueItem": {"imageIcon": "Icon", "uiTextTitle": "this", "uiTextDescription": "Description"}
		}
	}
})";

struct ListTest : UiFixture
{
	ListTest() : UiFixture("Blank", Files())
	{
		screen.Add<Canvas>();
		window = &Instantiate(*peer->content.Template<UICatalogue>("Catalogue"), {.parent = &screen});
		peer.Frames(2);
	}
	// Runs while the arguments of the base constructor are evaluated, so the classes are
	// registered before the base receives a file that names them.
	static TestPeer::Files Files()
	{
		RegisterClasses<UICatalogue, UICatalogueItem>();
		return {{"Catalogue.json", catalogueFile}};
	}

	void FillWith200()
	{
		for (int i = 0; i < 200; ++i)
		{
			items.push_back(&peer->content.Create<JunkItem>("Thing" + std::to_string(i)));
			items.back()->title = items.back()->Name();
		}
		window->Refresh(items);
		peer.Frames(2);
	}
	// Layout rectangles count y from the top and the pointer counts it from the bottom of a screen
	// 720 high. An area with y 100 and height 40 has its center at 720 - 100 - 20 = 600. The
	// layout is brought up to date first, or a refill just made would give old positions.
	Vector2 CenterOf(const Component &entry)
	{
		peer->Get<Ui>().LayoutNow();
		const UiRect &area = entry.Get<LayoutRect>()->ScreenRect();
		return {area.x + area.w / 2.0f, 720.0f - area.y - area.h / 2.0f};
	}
	// The point must lie over an entry: neither an empty hit list nor a missing parent is handled.
	UICatalogueItem &EntryUnder(Vector2 point)
	{
		return *peer->Get<Ui>().HitTest(point).front()->GetInParents<UICatalogueItem>();
	}
	// Leaves the button down, so the caller has to release it. A failed ASSERT here ends this
	// helper but not the calling test.
	void BeginDrag(const Component &entry)
	{
		const Vector2 from = CenterOf(entry);
		driver.MoveTo(from);
		driver.Down();
		driver.MoveTo(from + Vector2(-300.0f, 20.0f));
		ASSERT_EQ(UIDragHandler::DraggingObjects().size(), 1u);
	}

	SceneObject &screen = SceneObject::Make(*peer, "Screen");
	// Turns null when the window is destroyed, which the drag test uses to see that it needs
	// another.
	Ref<UICatalogue> window;
	std::vector<BaseItem *> items;
};

}

TEST_F(ListTest, TheDetailViewFollowsTheSelection)
{
	auto &manager = window->list.GetManager();
	ASSERT_EQ(window->list.Count(), static_cast<int>(GameInstance::Items().Count()));
	// Records the order of events, one letter each: a, b and c for selecting, x and z for
	// deselecting.
	std::string events;
	manager.eventOnSelect.Add(nullptr, [&](UICatalogueItem &) { events += 'a'; });
	manager.eventOnDataSelect.Add(nullptr, [&](BaseItem *) { events += 'b'; });
	manager.eventOnSelected.Add(nullptr, [&](UICatalogueItem &) { events += 'c'; });
	manager.eventOnDeselect.Add(nullptr, [&](UICatalogueItem &) { events += 'x'; });
	manager.eventOnDataDeselected.Add(nullptr, [&](BaseItem *) { events += 'z'; });
	const auto click = [&](int index)
	{
		driver.MoveTo(CenterOf(*manager.Get(index)));
		driver.Down();
		driver.Up();
		// Returns the letters and clears them, so that each click is judged alone.
		return std::exchange(events, {});
	};

	EXPECT_FALSE(window->uiItemDialog->IsVisible());
	EXPECT_EQ(click(0), "abc");
	// Moving the selection raises no deselect events, although entry 0 loses its mark.
	EXPECT_EQ(click(1), "abc");
	EXPECT_FALSE(manager.Get(0)->objectSelected->IsActive());
	EXPECT_TRUE(manager.Get(1)->objectSelected->IsActive());
	// Showing refills the list, and the selected record is among the new ones.
	window->Show();
	EXPECT_EQ(events, "") << "a surviving selection raises nothing";
	EXPECT_EQ(TextOf("Detail"), manager.Get(1)->Data()->Title());
	// A click on the selected entry deselects it.
	EXPECT_EQ(click(1), "xz");
	EXPECT_FALSE(window->uiItemDialog->IsVisible());

	click(2);
	// Closing the detail view counts as deselecting, with the same events.
	window->uiItemDialog->Hide();
	EXPECT_EQ(std::exchange(events, {}), "xz");
	click(2);
	window->Hide();
	EXPECT_EQ(window->list.Selected(), nullptr);
	EXPECT_FALSE(window->uiItemDialog->IsVisible());
}

TEST_F(ListTest, AHiddenWindowKeepsItsSelectionAndOpensInTheNewLanguage)
{
	FillWith200();
	// Switching off the parent is not the same as Hide(), which drops the selection. Refill,
	// selection and language change all happen while the window is inactive and must show once it
	// returns.
	screen.SetActive(false);
	items.push_back(peer->content.Find<BaseItem>("RedPotion"));
	window->Refresh(items);
	ASSERT_TRUE(window->list.Select(items.back()->DataId()));
	LanguageManager::ChangeLanguage("KOR");
	screen.SetActive(true);
	EXPECT_TRUE(window->list.Selected()->objectSelected->IsActive());
	EXPECT_EQ(window->list.Selected()->uiTextTitle.GetText(), "빨간 물약");
	EXPECT_EQ(TextOf("Detail"), "빨간 물약");
	EXPECT_EQ(TextOf("Catalogue"), "탈바로");
}

TEST_F(ListTest, RefillsKeepSelectionScrollFocusAndDragOnTheirRecords)
{
	FillWith200();
	const Vector2 middle = driver.CenterOf("Catalogue/List");
	driver.MoveTo(middle);
	// Moves away from the top of the list, since keeping a record in place while it changes its
	// index needs room to scroll.
	driver.Wheel(-80.0f);
	const Vector2 pointer = CenterOf(EntryUnder(middle + Vector2(0.0f, 10.0f)));
	driver.MoveTo(pointer);
	driver.Down();
	driver.Up();
	const BaseItem *selected = window->list.Selected()->Data();
	// Pointer coordinates grow upwards, so this entry is above the selected one.
	UICatalogueItem &dragged = EntryUnder(pointer + Vector2(0.0f, 96.0f));
	const BaseItem *draggedItem = dragged.Data();
	const std::size_t poolSize = window->list.List().Pool().size();

	// Rounds 0 to 3 only refill, 4 to 7 refill during a drag and 8 to 11 after its release. Four
	// rounds move three records to the front and eight move five to the back, so in the end
	// records have shifted 4 * 3 - 8 * 5 = -28 places, wrapping around the 200.
	for (int round = 0; round < 12; ++round)
	{
		SCOPED_TRACE(round);
		if (round == 4)
			BeginDrag(dragged);
		if (round == 8)
			driver.Up();
		// Records move from one end to the other, so that all positions change.
		std::ranges::rotate(items, round % 3 ? items.begin() + 5 : items.end() - 3);
		window->Refresh(items);
		peer.Frames(2);
		EXPECT_EQ(window->list.Selected()->Data(), selected);
		EXPECT_EQ(window->uiItemDialog->Data(), selected);
		// The index changed but the place on screen may not, so the scroll offset has to follow
		// the record.
		EXPECT_NEAR(CenterOf(*window->list.Selected()).y, pointer.y, 0.1f);
		// Pressing the dragged entry gives it the focus, which it keeps after the release, while
		// the selection stays where it was.
		EXPECT_EQ(peer->Get<Ui>().Selected()->Get<UICatalogueItem>()->Data(), round < 4 ? selected : draggedItem);
		// The same entry object must stay bound to its record, or the drag would go on with
		// another item.
		EXPECT_EQ(dragged.Data(), draggedItem);
		EXPECT_EQ(dragged.Get<UIDragHandler>()->IsDragging(), round >= 4 && round < 8);
	}
	EXPECT_NEAR(CenterOf(dragged).y, pointer.y + 96.0f, 0.1f);
	// Refills have to reuse entries, so the pool does not grow.
	EXPECT_EQ(window->list.List().Pool().size(), poolSize);

	// Unchanged data needs no layout.
	const auto arranged = peer->Get<Ui>().stats.arranged;
	window->Refresh(items);
	peer.Frame();
	EXPECT_EQ(peer->Get<Ui>().stats.arranged, arranged);

	std::erase(items, selected);
	window->Refresh(items);
	EXPECT_EQ(window->list.Selected(), nullptr);
	EXPECT_FALSE(window->uiItemDialog->IsVisible());
}

TEST_F(ListTest, ADragEndsCleanlyWhateverGoes)
{
	const struct
	{
		const char *what;
		std::function<void(UICatalogueItem &)> remove;
		// Whether the entry object outlives the removal. A record that leaves the list only frees
		// its pooled entry, while the last three cases destroy it. The scene comes last because
		// screen goes with it, and a lost window is rebuilt under screen.
		bool survives;
	} cases[] = {
		{"its record", [&](UICatalogueItem &entry) { window->Refresh({window->list.GetManager().Get(1)->Data()}); },
		 true},
		{"a hidden window", [&](UICatalogueItem &) { window->Hide(); }, true},
		{"its entry", [&](UICatalogueItem &entry) { entry.Self().Destroy(); }, false},
		{"its window", [&](UICatalogueItem &) { window->Self().Destroy(); }, false},
		{"the scene", [&](UICatalogueItem &) { peer->scenes.LoadNow("Blank"); }, false},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		if (!window)
			window = &Instantiate(*peer->content.Template<UICatalogue>("Catalogue"), {.parent = &screen});
		// Also restores the full list after the case that left one record.
		window->Show();
		peer.Frames(2);
		// A Ref rather than a reference, as it has to tell afterwards whether the entry still
		// exists.
		const Ref<UICatalogueItem> entry = window->list.GetManager().Get(0);
		BeginDrag(*entry);
		c.remove(*entry);
		peer.Frames(2);
		EXPECT_TRUE(UIDragHandler::DraggingObjects().empty());
		EXPECT_EQ(peer->scenes.Find("Placeholder", true), nullptr);
		// The button is still held from BeginDrag. This release comes after the drag was cancelled
		// and must do no harm.
		driver.Up();
		ASSERT_EQ(entry != nullptr, c.survives);
		if (!entry)
			continue;
		// The entry must be back in its list, not left where the drag had put it.
		EXPECT_EQ(entry->Self().Parent(), window->uiItemContainer.Get());
		EXPECT_TRUE(entry->Get<UIDragHandler>()->isDropped) << "a cancelled drag is no release outside a target";
		EXPECT_TRUE(entry->Get<Button>()->IsInteractable());
	}
}

TEST_F(ListTest, ItemsComputedByAViewLastUntilTheyAreBound)
{
	FillWith200();
	// The view yields pointers by value, so the list cannot rely on the address of an element. The
	// entries are checked without a frame in between.
	window->list.Fill(std::views::transform(items, [](BaseItem *item) { return item; }));
	for (std::size_t i = 0; i < items.size(); ++i)
		ASSERT_EQ(window->list.List().Pool()[i]->Get<UICatalogueItem>()->Data(), items[i]);
}
}
