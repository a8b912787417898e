#pragma once

#include <vector>

#include "ui/framework/lists/UISelectionEntry.h"

namespace Talvaro
{

enum class UISelectionMode
{
	SelectSingle = 0, // nothing is selected at first; a click on the selected entry deselects it
	Toggle = 1,       // the first entry is selected when it is added; a click never deselects
};

// Keeps at most one of a list's entries selected. Windows use it through UISelectionList.
class UISelectionManager : public Component
{
public:
	static void Describe(ClassInfo<UISelectionManager> &c);

	UISelectionMode selectionMode = UISelectionMode::SelectSingle;

	// Null entries and indices out of range are ignored throughout.
	void Add(UISelectionEntryBase *ui);
	bool Remove(const UISelectionEntryBase *ui); // leaves the selection as it is
	void Clear();                                // forgets entries and selection; no highlight changes
	// Replaces the entries without any event. The selection stays and must be among them.
	void Assign(const std::vector<Ref<UISelectionEntryBase>> &entries);
	int IndexOf(const Object *ui) const; // -1 if it isn't listed
	bool Contains(const Object *ui) const { return IndexOf(ui) >= 0; }
	int Count() const { return static_cast<int>(uis.size()); }

	UISelectionEntryBase *GetSelectedUI() const { return selectedUI; }
	// The previously selected entry loses its highlight without an event.
	void Select(UISelectionEntryBase *ui);
	void Select(int index) { Select(EntryAt(index)); }
	// Empties the selection, whichever entry is passed.
	void Deselect(UISelectionEntryBase *ui);
	void Deselect(int index) { Deselect(EntryAt(index)); }
	void DeselectSelectedUI() { Deselect(GetSelectedUI()); }
	void DeselectAll(); // raises no event

protected:
	enum class Phase
	{
		Select,
		Selected,
		Deselect,
		Deselected,
	};
	virtual void Raise(Phase phase, UISelectionEntryBase &ui) = 0;
	UISelectionEntryBase *EntryAt(int index) const;

private:
	std::vector<Ref<UISelectionEntryBase>> uis;
	Ref<UISelectionEntryBase> selectedUI;
};

// The manager for entries of the class TUI. To bind its events in content, derive an empty class and register it.
template <class TUI> class UISelectionManagerOf : public UISelectionManager
{
public:
	using TData = typename TUI::DataType;

	template <class Derived> static void Describe(ClassInfo<Derived> &c)
	{
		c.template Base<UISelectionManager>();
		c.template Fields<&Derived::eventOnSelect, &Derived::eventOnSelected, &Derived::eventOnDeselect,
						  &Derived::eventOnDeselected, &Derived::eventOnDataSelect, &Derived::eventOnDataSelected,
						  &Derived::eventOnDataDeselect, &Derived::eventOnDataDeselected>();
	}

	// Raised before and after the selection changes, each entry event followed by its data event.
	Event<TUI &> eventOnSelect, eventOnSelected, eventOnDeselect, eventOnDeselected;
	Event<const TData &> eventOnDataSelect, eventOnDataSelected, eventOnDataDeselect, eventOnDataDeselected;

	TUI *SelectedUI() const { return static_cast<TUI *>(GetSelectedUI()); }
	TUI *Get(int index) const { return static_cast<TUI *>(EntryAt(index)); }

protected:
	void Raise(Phase phase, UISelectionEntryBase &ui) override
	{
		const std::array entryEvents{&eventOnSelect, &eventOnSelected, &eventOnDeselect, &eventOnDeselected};
		const std::array dataEvents{&eventOnDataSelect, &eventOnDataSelected, &eventOnDataDeselect,
									&eventOnDataDeselected};
		TUI &entry = static_cast<TUI &>(ui);
		(*entryEvents[static_cast<std::size_t>(phase)])(entry);
		(*dataEvents[static_cast<std::size_t>(phase)])(entry.Data());
	}
};

}
