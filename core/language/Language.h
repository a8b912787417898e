#pragma once

#include <string>
#include <vector>

namespace Talvaro
{

template <class T> class ClassInfo;

// A localized text. In a Language, `key` is a text key; in an asset's list of translations it is a language key.
struct LanguageData
{
	std::string key;
	std::string value;

	static void Describe(ClassInfo<LanguageData> &c);
};

// The string table of one language, as content defines it.
struct Language
{
	std::string languageKey; // "ENG", for example
	std::vector<LanguageData> dataList;

	static void Describe(ClassInfo<Language> &c);

	// Returns the first of an asset's translations that is in the current language, or `defaultValue`.
	static std::string GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue);
};

}
