/*
 * Decides when an entry fills its widgets and when it only redraws them. New data goes through
 * ForceUpdate; showing, enabling and the periodic update go through Redraw, which turns into a
 * ForceUpdate if the language has changed since the last fill. Clicks are passed to the selection
 * manager, which calls back to switch the highlight.
 */
#include "ui/framework/lists/UISelectionEntry.h"

#include "core/language/LanguageManager.h"
#include "engine/core/scene/Application.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

void UISelectionEntryBase::Describe(ClassInfo<UISelectionEntryBase> &c)
{
	c.Base<UIBase>();
	c.Fields<&UISelectionEntryBase::objectSelected, &UISelectionEntryBase::selectionManager,
			 &UISelectionEntryBase::updateUIRepeatRate>();
	c.Methods<&UISelectionEntryBase::OnClickSelect>();
}

void UISelectionEntryBase::OnClickSelect()
{
	if (!selectionManager)
		return;
	// An entry that is already selected, or that the manager doesn't contain, falls through to the
	// deselection. Toggle mode skips that, so a click there can't clear the choice.
	if (selectionManager->GetSelectedUI() != this && selectionManager->Contains(this))
		selectionManager->Select(this);
	else if (selectionManager->selectionMode != UISelectionMode::Toggle)
		selectionManager->DeselectSelectedUI();
}

void UISelectionEntryBase::ForceUpdate()
{
	dataLanguage = LanguageManager::Revision();
	UpdateData();
	UpdateUI();
	updateDataHook(*this);
}

void UISelectionEntryBase::Show()
{
	// Redrawn first, so that the entry doesn't appear with outdated content.
	Redraw();
	UIBase::Show();
}

void UISelectionEntryBase::OnCreate()
{
	if (!objectSelected)
		objectSelected = Self().Child("Chosen");
	// A binding that the button already has takes precedence over selection.
	if (auto *button = Get<Button>(); button && button->onClick.IsEmpty())
		button->onClick.Add(this, &UISelectionEntryBase::OnClickSelect);
	UIBase::OnCreate();
	// An entry of a hidden window may have been selected before it was created.
	SetSelected(isSelected);
	lastUpdateTime = App().clock.UnscaledTime();
}

void UISelectionEntryBase::OnEnable()
{
	Redraw();
	lastUpdateTime = App().clock.UnscaledTime();
}

void UISelectionEntryBase::OnUpdate()
{
	const double now = App().clock.UnscaledTime();
	// Unscaled time keeps the redraws going while the game time is slowed or paused.
	if (now - lastUpdateTime < updateUIRepeatRate)
		return;
	Redraw();
	updateUIHook(*this);
	lastUpdateTime = now;
}

void UISelectionEntryBase::SetSelected(bool value)
{
	isSelected = value;
	SetActive(objectSelected, value);
}

void UISelectionEntryBase::Redraw()
{
	// Zero means that UpdateData has never run, so an entry without data isn't filled just because
	// a language is set. An entry filled at revision 2 is filled again once the revision is 3.
	if (dataLanguage != 0 && dataLanguage != LanguageManager::Revision())
		ForceUpdate();
	else
		UpdateUI();
}

}
