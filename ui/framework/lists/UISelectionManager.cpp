/*
 * Tracks a list's entries and which of them is selected. Select and Deselect raise one event
 * before selectedUI changes and one after it, through Raise, which a typed subclass implements;
 * Clear, Assign and DeselectAll change state without calling it. An entry gets its pointer back to
 * the manager when it joins through Add or Assign.
 */
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

void UISelectionManager::Describe(ClassInfo<UISelectionManager> &c)
{
	c.Base<Component>();
	c.Fields<&UISelectionManager::selectionMode>();
	c.Methods<&UISelectionManager::DeselectSelectedUI, &UISelectionManager::DeselectAll>();
}

void UISelectionManager::Add(UISelectionEntryBase *ui)
{
	if (!ui || ui->IsDestroyed())
		return;
	ui->selectionManager = this;
	// The first Toggle entry is selected before it is listed, so listeners run while IndexOf still
	// gives -1 for it.
	if (uis.empty() && selectionMode == UISelectionMode::Toggle)
		Select(ui);
	else
		ui->Deselect();
	uis.emplace_back(ui);
}

bool UISelectionManager::Remove(const UISelectionEntryBase *ui)
{
	const int index = IndexOf(ui);
	if (index >= 0)
		uis.erase(uis.begin() + index);
	return index >= 0;
}

void UISelectionManager::Clear()
{
	uis.clear();
	selectedUI = nullptr;
}

void UISelectionManager::Assign(const std::vector<Ref<UISelectionEntryBase>> &entries)
{
	uis = entries;
	for (const Ref<UISelectionEntryBase> &ui : uis)
		if (ui)
		{
			ui->selectionManager = this;
			// The selected entry is passed over, so a refill leaves its highlight alone.
			if (ui != selectedUI && ui->IsSelected())
				ui->Deselect();
		}
}

int UISelectionManager::IndexOf(const Object *ui) const
{
	for (std::size_t i = 0; ui && i < uis.size(); ++i)
		if (uis[i].Identity() == ui->Identity())
			return static_cast<int>(i);
	return -1;
}

void UISelectionManager::Select(UISelectionEntryBase *ui)
{
	if (!ui)
		return;
	ui->Select();
	Raise(Phase::Select, *ui);
	// Set between the two events: a Select listener still reads the previous entry from
	// GetSelectedUI, a Selected listener the new one.
	selectedUI = ui;
	for (const Ref<UISelectionEntryBase> &other : uis)
		if (other && other != ui)
			other->Deselect();
	Raise(Phase::Selected, *ui);
}

void UISelectionManager::Deselect(UISelectionEntryBase *ui)
{
	if (!ui)
		return;
	Raise(Phase::Deselect, *ui);
	selectedUI = nullptr;
	ui->Deselect();
	Raise(Phase::Deselected, *ui);
}

void UISelectionManager::DeselectAll()
{
	selectedUI = nullptr;
	for (const Ref<UISelectionEntryBase> &ui : uis)
		if (ui)
			ui->Deselect();
}

UISelectionEntryBase *UISelectionManager::EntryAt(int index) const
{
	return index >= 0 && index < Count() ? uis[static_cast<std::size_t>(index)].Get() : nullptr;
}

}
