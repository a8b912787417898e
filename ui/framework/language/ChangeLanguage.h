#pragma once

#include <string>

#include "ui/framework/language/UILanguageText.h"

namespace Talvaro
{

// Changes the language when a button calls OnClick. Entries follow at their next redraw.
class OnClickChangeLanguage : public Component
{
public:
	static void Describe(ClassInfo<OnClickChangeLanguage> &c);

	std::string languageKey;

	void OnClick();
};

// Makes the Toggle on its object choose a language, and keeps it on while that language is the current one.
class OnToggleChangeLanguage : public LanguageFollower
{
public:
	static void Describe(ClassInfo<OnToggleChangeLanguage> &c);

	std::string languageKey;

	// Also refreshes all visible entries at once.
	void OnToggle(bool selected);

protected:
	void Apply() override;
	void OnStart() override;
};

}
