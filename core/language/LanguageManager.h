#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Localization: looks up texts by key in the language that the player chose, which is stored in the preferences.
// When it is created, the component loads its languages and adds the texts of all TextTable assets to them. The static
// functions work on per-peer state that outlives it; on a peer that never had one, all texts come from DefaultLocale.
// Main thread only.
class LanguageManager : public Component
{
public:
	// Transparent, so that a lookup by string_view doesn't allocate.
	struct KeyHash : std::hash<std::string_view>
	{
		using is_transparent = void;
	};
	using TextMap = std::unordered_map<std::string, std::string, KeyHash, std::equal_to<>>;

	static void Describe(ClassInfo<LanguageManager> &c);

	std::vector<Language> languageList;       // of two with the same language key, the later one wins
	std::string defaultLanguageKey = "ENG";   // until the player has chosen one that is loaded
	std::string playerPrefsKey = "USER_LANG"; // the preference that stores the choice

	// The loaded string tables, by language key. Texts that a language lacks are those of the default one.
	static std::map<std::string, TextMap> &Languages();
	// The string table of the current language, or of the default one if that isn't loaded.
	static const TextMap &Texts();
	// May name a language that isn't loaded; the translations of assets still follow it.
	static const std::string &CurrentLanguageKey();
	// Changes whenever the language or its texts do, and is never 0. Labels poll it.
	static unsigned Revision();

	// Switches the language and saves the choice. Ignores a language that isn't loaded.
	static void ChangeLanguage(const std::string &languageKey);

	// Tries the current language, then DefaultLocale, then returns `defaultValue`.
	static std::string GetText(std::string_view key, std::string_view defaultValue = {});
	// Like GetText, without the copy. The view is valid until the language changes.
	static std::string_view FindText(std::string_view key, std::string_view defaultValue = {});
	// Placeholders for missing game data.
	static std::string GetUnknowTitle();
	static std::string GetUnknowDescription();

	Language *GetLanguageFromList(std::string_view languageKey); // the first with that key, or null
	// Authoring: adds the language if it is new, and copies every default text that it lacks.
	void AddNewLanguage(const std::string &newLanguageKey);

protected:
	void OnCreate() override;
};

}
