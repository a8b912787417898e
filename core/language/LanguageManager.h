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
// The component only loads its languages when it is created. The static functions work on per-peer state that outlives
// it; on a peer that never had one, all texts come from DefaultLocale. Main thread only.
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
	std::string defaultLanguageKey = "ENG";   // until the player has chosen
	std::string playerPrefsKey = "USER_LANG"; // the preference that stores the choice

	// The loaded string tables, by language key.
	static std::map<std::string, TextMap> &Languages();
	// The string table of the current language.
	static const TextMap &Texts();
	// May name a language that isn't loaded; the translations of assets still follow it.
	static const std::string &CurrentLanguageKey();

	// Switches the language and saves the choice. Ignores a language that isn't loaded.
	static void ChangeLanguage(const std::string &languageKey);

	// Tries the current language, then DefaultLocale, then returns `defaultValue`.
	static std::string GetText(std::string_view key, std::string_view defaultValue = {});
	// Placeholders for missing game data.
	static std::string GetUnknowTitle();
	static std::string GetUnknowDescription();

protected:
	void OnCreate() override;
};

}
