/*
 * Passes a language key to LanguageManager when a button is clicked or a toggle is switched on.
 * The toggle also works in the other direction: after a language change from anywhere, Apply sets
 * it to match the current key.
 */
#include "ui/framework/language/ChangeLanguage.h"

#include "engine/core/scene/Application.h"
#include "engine/ui/widgets/Toggle.h"
#include "ui/framework/lists/UISelectionEntry.h"

namespace Talvaro
{

void OnClickChangeLanguage::Describe(ClassInfo<OnClickChangeLanguage> &c)
{
	c.Base<Component>();
	c.MainField<&OnClickChangeLanguage::languageKey>();
	c.Methods<&OnClickChangeLanguage::OnClick>();
}

void OnClickChangeLanguage::OnClick()
{
	LanguageManager::ChangeLanguage(languageKey);
}

void OnToggleChangeLanguage::Describe(ClassInfo<OnToggleChangeLanguage> &c)
{
	c.Base<Component>();
	c.MainField<&OnToggleChangeLanguage::languageKey>();
}

void OnToggleChangeLanguage::OnToggle(bool selected)
{
	// Switching off chooses no language, so the current one stays.
	if (!selected)
		return;
	LanguageManager::ChangeLanguage(languageKey);
	// Visible entries would otherwise keep the old language until their next periodic redraw.
	for (UISelectionEntryBase *entry : App().scenes.All<UISelectionEntryBase>())
		if (!entry->IsDestroyed() && entry->IsVisible())
			entry->ForceUpdate();
}

void OnToggleChangeLanguage::Apply()
{
	// Set silently, so that mirroring the current language doesn't come back through OnToggle as a
	// new choice.
	if (auto *toggle = Get<Toggle>())
		toggle->SetSilently(LanguageManager::CurrentLanguageKey() == languageKey);
}

void OnToggleChangeLanguage::OnStart()
{
	if (auto *toggle = Get<Toggle>())
		toggle->onValueChanged.Add(this, &OnToggleChangeLanguage::OnToggle);
}

}
