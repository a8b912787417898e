/*
 * Refills a pooled list from keys that identify its records, while the selection, the focus and
 * the scroll position stay with the records instead of the row numbers. Refill first lets
 * Reconcile match old and new keys and reorder the pool, then binds and shows the entries, hands
 * the selectable ones to the manager, updates the detail view and finally restores the scroll
 * position. Attach connects the manager with the hiding of the owner and of the detail view.
 */
#include "ui/framework/lists/UISelectionList.h"

#include <map>

#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/ScrollView.h"
#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

bool UISelectionListBase::Select(const ListKey &key)
{
	const auto found = std::ranges::find(keys, key);
	UISelectionEntryBase *entry =
		found != keys.end() ? EntryAt(static_cast<std::size_t>(found - keys.begin())) : nullptr;
	// A key may be in the list and still be refused, because its entry was bound as not
	// selectable.
	if (!BaseManager().Contains(entry))
		return false;
	BaseManager().Select(entry);
	return true;
}

void UISelectionListBase::Clear()
{
	// Takes the normal path, so that the selection and focus are released as for any removed
	// record. The empty bind is never called, as there are no keys.
	Refill({}, {});
}

void UISelectionListBase::ScrollToTop() const
{
	if (auto *scroll = container ? container->GetInParents<ScrollView>() : nullptr)
		scroll->ScrollToTop();
}

UIList &UISelectionListBase::List()
{
	if (list)
		return *list;
	auto &added = owner.Self().Add<UIList>();
	added.uiPrefab = Prefab();
	added.uiContainer = container;
	list = &added;
	return added;
}

void UISelectionListBase::Refill(std::vector<ListKey> newKeys,
								 const std::function<bool(std::size_t, UISelectionEntryBase &)> &bind)
{
	if (owner.IsDestroyed())
		return;
	UISelectionManager &selection = BaseManager();
	// Reconcile needs the former keys, so they are replaced only afterwards. With equal keys every
	// object already fits its record, and neither reordering nor an anchor is needed.
	const ScrollAnchor anchor = newKeys == keys ? ScrollAnchor{} : Reconcile(newKeys);
	keys = std::move(newKeys);

	std::vector<Ref<UISelectionEntryBase>> selectable;
	selectable.reserve(keys.size());
	List().Generate(keys,
					[&](int index, const ListKey &, SceneObject *object)
					{
						auto *entry = object ? object->Get<UISelectionEntryBase>() : nullptr;
						if (!entry)
							return;
						// The entry is bound before it is shown, so it doesn't appear with the
						// data of its former record. The result of bind decides whether it can be
						// selected.
						if (bind(static_cast<std::size_t>(index), *entry))
							selectable.emplace_back(entry);
						entry->selectionManager = &selection;
						if (!entry->IsVisible())
							entry->Show();
					});
	selection.Assign(selectable);
	// A record may stay in the list but no longer be selectable; its selection ends here.
	if (!selection.Contains(selection.GetSelectedUI()))
		selection.DeselectSelectedUI();

	// The selected entry may have been bound to new data, so the detail view copies it again.
	// Toggle mode instead fills a missing selection with the first entry.
	if (UISelectionEntryBase *selected = selection.GetSelectedUI(); selected && Detail())
		MirrorInDetail(*selected);
	else if (!selected && mode == UISelectionMode::Toggle)
		selection.Select(0);
	RestoreScroll(anchor);
}

void UISelectionListBase::Attach(UISelectionManager &value)
{
	manager = &value;
	value.selectionMode = mode;
	if (mode != UISelectionMode::SelectSingle)
		return;
	owner.onHide.Add(&value, &UISelectionManager::DeselectSelectedUI);
	if (UISelectionEntryBase *detail = Detail())
	{
		HideDetail();
		detail->onHide.Add(&owner,
						   [this]
						   {
							   // HideDetail raises onHide as well. The flag tells that case from a
							   // detail view that was closed by itself, and only the latter ends
							   // the selection.
							   if (!isHidingDetail && manager)
								   manager->DeselectSelectedUI();
						   });
	}
}

void UISelectionListBase::ShowDetail(UISelectionEntryBase &selected)
{
	UISelectionEntryBase *detail = Detail();
	if (!detail)
		return;
	detail->selectionManager = manager;
	// Filled before it is shown, so that the previous selection doesn't appear for a moment.
	MirrorInDetail(selected);
	detail->Show();
}

void UISelectionListBase::HideDetail()
{
	UISelectionEntryBase *detail = Detail();
	if (!detail || !detail->IsVisible())
		return;
	isHidingDetail = true;
	detail->Hide();
	isHidingDetail = false;
}

// Reorders the pool so that every record that stays keeps its object.
UISelectionListBase::ScrollAnchor UISelectionListBase::Reconcile(const std::vector<ListKey> &newKeys)
{
	List().Reserve(newKeys.size());
	const std::size_t poolSize = List().Pool().size();
	// Without a template or container the pool stays too short for a full permutation, so nothing
	// is reordered.
	if (poolSize < std::max(keys.size(), newKeys.size()))
		return {};

	std::multimap<ListKey, std::size_t> formerIndices; // equal keys are matched in their order
	for (std::size_t i = 0; i < keys.size(); ++i)
		formerIndices.emplace(keys[i], i);
	// The value poolSize marks a place that has no object yet. For the keys A, B, C becoming C, A
	// in a pool of 3, the matching gives 2, 0, 3 and leaves B as the only former key without a
	// match.
	std::vector<std::size_t> order(poolSize, poolSize);
	std::vector<bool> isKept(poolSize);
	for (std::size_t i = 0; i < newKeys.size(); ++i)
		if (const auto found = formerIndices.lower_bound(newKeys[i]);
			found != formerIndices.end() && found->first == newKeys[i])
		{
			order[i] = found->second;
			isKept[found->second] = true;
			// Erased so that a second equal key gets the next object instead of the same one.
			formerIndices.erase(found);
		}
	// Take the focus, the drag and the selection from the entries whose records are gone, before they are reused.
	Ui &ui = owner.App().Get<Ui>();
	for (const auto &[key, index] : formerIndices)
		if (UISelectionEntryBase *entry = EntryAt(index))
		{
			if (ui.Selected() && ui.Selected()->IsDescendantOf(entry->Self()))
				ui.Select(nullptr);
			UIDragHandler::CancelDrags(entry->Self());
			if (entry == BaseManager().GetSelectedUI())
				BaseManager().Deselect(entry);
		}

	std::size_t unused = 0;
	for (std::size_t &index : order)
		if (index == poolSize)
		{
			// Free objects fill the open places in ascending order. In the example 0 is kept and 1
			// is free, so the order becomes 2, 0, 1. There are as many free objects as open
			// places, so the search stays within the pool.
			while (isKept[unused])
				++unused;
			index = unused++;
		}
	// Must come before Reorder: isKept and the old keys use the former indices, and the positions
	// must be those on screen now.
	const ScrollAnchor anchor = FindScrollAnchor(isKept);
	List().Reorder(order);
	return anchor;
}

// The first visible entry that stays. A view that is scrolled to its top has none: it stays at the top. Nor has a
// grid, where the player moves items between fixed places.
UISelectionListBase::ScrollAnchor UISelectionListBase::FindScrollAnchor(const std::vector<bool> &isKept)
{
	const auto *scroll = container ? container->GetInParents<ScrollView>() : nullptr;
	if (!scroll || !scroll->IsRunning() || scroll->ScrollOffset() <= 0.0f || container->Get<Grid>())
		return {};
	// Brings the rectangles up to date before they are compared.
	owner.App().Get<Ui>().LayoutNow();
	const float top = scroll->GetRect().ScreenRect().y;
	for (std::size_t i = 0; i < keys.size(); ++i)
		if (SceneObject *object = List().Pool()[i]; object && isKept[i])
			if (const auto *rect = UIDragHandler::InLayout(*object).Get<LayoutRect>();
				rect && rect->ScreenRect().Bottom() > top)
				return {&rect->Self(), rect->ScreenRect().y};
	return {};
}

void UISelectionListBase::RestoreScroll(const ScrollAnchor &anchor)
{
	auto *scroll = anchor.entry ? anchor.entry->GetInParents<ScrollView>() : nullptr;
	if (!scroll)
		return;
	// The entries have moved in the hierarchy, but their rectangles only follow with a new layout.
	owner.App().Get<Ui>().LayoutNow();
	// If the anchor was at 100 and a new row above it pushed it to 140, the view scrolls by 40 and
	// the anchor is back at 100.
	scroll->ScrollBy(anchor.entry->Get<LayoutRect>()->ScreenRect().y - anchor.y);
}

UISelectionEntryBase *UISelectionListBase::EntryAt(std::size_t index)
{
	const auto &pool = List().Pool();
	// Null for an index outside the pool, for a destroyed object and for an object without an
	// entry component.
	return index < pool.size() && pool[index] ? pool[index]->Get<UISelectionEntryBase>() : nullptr;
}

}
