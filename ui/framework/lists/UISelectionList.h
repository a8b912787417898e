#pragma once

#include <concepts>
#include <functional>
#include <ranges>
#include <string>
#include <vector>

#include "engine/core/text/Log.h"
#include "engine/net/wire/WireTypes.h"
#include "ui/framework/lists/UIList.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

class BaseGameData;

// Identifies a record from one refill of a list to the next: a number, an enumerator, an object id or a string.
struct ListKey
{
	std::int64_t number = 0;
	std::string text;

	ListKey(std::integral auto value) : number(static_cast<std::int64_t>(value)) {}
	template <class Enum, class = std::enable_if_t<std::is_enum_v<Enum>>>
	ListKey(Enum value) : number(static_cast<std::int64_t>(value))
	{
	}
	ListKey(ObjectId id) : number(id.value) {}
	ListKey(std::string value) : text(std::move(value)) {}
	ListKey(const char *value) : text(value) {}
	auto operator<=>(const ListKey &) const = default;
};

// The part of UISelectionList that doesn't depend on the entry class.
class UISelectionListBase
{
public:
	UISelectionListBase(const UISelectionListBase &) = delete;
	UISelectionListBase &operator=(const UISelectionListBase &) = delete;

	int Count() const { return static_cast<int>(keys.size()); } // of the listed records
	bool IsEmpty() const { return keys.empty(); }
	// Selects the record with this key, with all events. Returns false if it isn't listed or can't be selected.
	bool Select(const ListKey &key);
	// Hides all entries and empties the selection.
	void Clear();
	// For a list that now stands for something else: the player may have left it at its end.
	void ScrollToTop() const;
	UIList &List();

protected:
	UISelectionListBase(UIBase &owner, const Ref<SceneObject> &container, UISelectionMode mode)
		: owner(owner), container(container), mode(mode)
	{
	}
	~UISelectionListBase() = default;

	// `bind` fills the entry of the nth key and returns whether it can be selected.
	void Refill(std::vector<ListKey> newKeys, const std::function<bool(std::size_t, UISelectionEntryBase &)> &bind);
	void Attach(UISelectionManager &value);
	void ShowDetail(UISelectionEntryBase &selected);
	void HideDetail();

	virtual SceneObject *Prefab() const = 0;
	virtual UISelectionManager &BaseManager() = 0;
	virtual UISelectionEntryBase *Detail() const = 0;
	virtual void MirrorInDetail(UISelectionEntryBase &selected) = 0;

	UIBase &owner;
	Ref<UISelectionManager> manager;

private:
	// The entry that keeps its place on the screen while the list changes around it.
	struct ScrollAnchor
	{
		Ref<SceneObject> entry;
		float y = 0.0f;
	};

	ScrollAnchor Reconcile(const std::vector<ListKey> &newKeys);
	ScrollAnchor FindScrollAnchor(const std::vector<bool> &isKept);
	void RestoreScroll(const ScrollAnchor &anchor);
	UISelectionEntryBase *EntryAt(std::size_t index);

	const Ref<SceneObject> &container;
	UISelectionMode mode;
	Ref<UIList> list;
	std::vector<ListKey> keys; // of the pool's first objects
	bool isHidingDetail = false;
};

// A pooled list of entries with one selection and an optional detail view, as a member of a window:
//
//   UISelectionList<UIQuest> quests{*this, uiQuestPrefab, uiQuestContainer, uiQuestDialog};
//   quests.Fill(records, {.key = &QuestRecord::id, .filter = [](const QuestRecord &quest) { return !quest.isDone; }});
//
// A record keeps its entry object from one Fill to the next (keyed reconciliation), and with it the selection, the
// keyboard focus, a drag and its place in a scroll view. No event is raised for a selection that survives; one whose
// record is gone is deselected.
// The detail view shows the selected record and is hidden without one. Closing it or hiding the window deselects.
template <class TUI> class UISelectionList final : public UISelectionListBase
{
public:
	using Manager = UISelectionManagerOf<TUI>;

	template <class Item> struct Rules
	{
		std::function<ListKey(const Item &)> key; // default: the data id of an asset, else the index
		std::function<bool(const Item &)> filter; // default: all are listed
		// Fills an entry; `index` is the item's position before filtering. Default: SetData(item).
		std::function<void(TUI &, const Item &, int index)> bind;
		std::function<bool(const Item &)> canSelect; // asked after `bind`; default: all can
	};

	// The references must be members of `window`; they are read on first use.
	UISelectionList(UIBase &window, const Ref<TUI> &prefab, const Ref<SceneObject> &parent,
					UISelectionMode selectionMode = UISelectionMode::SelectSingle)
		: UISelectionListBase(window, parent, selectionMode), prefab(prefab)
	{
	}
	UISelectionList(UIBase &window, const Ref<TUI> &prefab, const Ref<SceneObject> &parent, const Ref<TUI> &detailView,
					UISelectionMode selectionMode = UISelectionMode::SelectSingle)
		: UISelectionListBase(window, parent, selectionMode), prefab(prefab), detail(&detailView)
	{
	}

	// Takes any container or view.
	template <std::ranges::input_range Items, class Item = std::ranges::range_value_t<Items>>
	void Fill(Items &&items, const std::type_identity_t<Rules<Item>> &rules = {})
	{
		// Binding comes after all keys are known, so what a view computes on the fly has to be copied.
		using Held = std::conditional_t<std::is_lvalue_reference_v<std::ranges::range_reference_t<Items>>,
										std::reference_wrapper<const Item>, Item>;
		std::vector<std::pair<Held, int>> listed;
		std::vector<ListKey> newKeys;
		listed.reserve(static_cast<std::size_t>(Count()));
		newKeys.reserve(static_cast<std::size_t>(Count()));
		int index = 0;
		for (const Item &item : items)
		{
			if (!rules.filter || rules.filter(item))
			{
				listed.emplace_back(item, index);
				newKeys.push_back(rules.key ? rules.key(item) : DefaultKey(item, index));
			}
			++index;
		}
		Refill(std::move(newKeys),
			   [&](std::size_t row, UISelectionEntryBase &entry)
			   {
				   const Item &item = listed[row].first;
				   if (rules.bind)
					   rules.bind(static_cast<TUI &>(entry), item, listed[row].second);
				   else if constexpr (std::is_convertible_v<const Item &, typename TUI::DataType>)
					   static_cast<TUI &>(entry).SetData(item);
				   else
					   LogError("[UISelectionList] {} gives no `bind`: its entries stay empty", owner.DisplayName());
				   return !rules.canSelect || rules.canSelect(item);
			   });
	}

	TUI *Selected() { return GetManager().SelectedUI(); }

	// For UIBase::Listen.
	EventSource<TUI &> OnSelect() { return {GetManager(), GetManager().eventOnSelect}; }
	EventSource<TUI &> OnSelected() { return {GetManager(), GetManager().eventOnSelected}; }
	EventSource<TUI &> OnDeselect() { return {GetManager(), GetManager().eventOnDeselect}; }
	EventSource<TUI &> OnDeselected() { return {GetManager(), GetManager().eventOnDeselected}; }

	// One that content placed on the window's object, or else a new one.
	Manager &GetManager()
	{
		if (!typedManager)
		{
			// Two lists of one window may have the same entry class.
			for (Manager *placed : owner.Self().template GetAll<Manager>())
				if (!typedManager && &placed->Type() != &TypeOf<Manager>())
					typedManager = placed;
			if (!typedManager)
				typedManager = &owner.Self().template Add<Manager>();
			typedManager->eventOnSelect.Add(&owner, [this](TUI &entry) { ShowDetail(entry); });
			typedManager->eventOnDeselect.Add(&owner, [this](TUI &) { HideDetail(); });
			Attach(*typedManager);
		}
		return *typedManager;
	}

private:
	template <class Item> static ListKey DefaultKey(const Item &item, int index)
	{
		if constexpr (std::is_convertible_v<Item, const BaseGameData *>)
			return item ? item->DataId() : 0;
		else
			return index;
	}

	SceneObject *Prefab() const override { return prefab ? &prefab->Self() : nullptr; }
	UISelectionManager &BaseManager() override { return GetManager(); }
	UISelectionEntryBase *Detail() const override { return detail ? detail->Get() : nullptr; }
	void MirrorInDetail(UISelectionEntryBase &selected) override { (*detail)->Mirror(static_cast<TUI &>(selected)); }

	const Ref<TUI> &prefab;
	const Ref<TUI> *detail = nullptr;
	Manager *typedManager = nullptr; // a component of the window's own object
};

}
