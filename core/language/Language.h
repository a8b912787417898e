#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

// A localized text. In a Language, `key` is a text key; in an asset's list of translations it is a language key.
struct LanguageData
{
	std::string key;
	std::string value;

	static void Describe(ClassInfo<LanguageData> &c);
};

// Content writes a list as {"KOR": "..."} or as [{"key": "KOR", "value": "..."}].
template <> struct ValueTraits<std::vector<LanguageData>> : Detail::PlainTraits<std::vector<LanguageData>>
{
	static std::string Name() { return "an object of keys and texts"; }
	static void Load(std::vector<LanguageData> &value, const Json &json, Loader &loader);
	static std::string Print(const std::vector<LanguageData> &value);
};

// The string table of one language, as content defines it.
struct Language
{
	std::string languageKey; // "ENG", for example
	std::vector<LanguageData> dataList;

	static void Describe(ClassInfo<Language> &c);

	bool ContainKey(std::string_view key) const;

	// Returns the first of an asset's translations that is in the current language, or `defaultValue`.
	static std::string GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue);
};

}
