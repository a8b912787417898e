#include "core/language/Language.h"

#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void LanguageData::Describe(ClassInfo<LanguageData> &c)
{
	c.Fields<&LanguageData::key, &LanguageData::value>();
}

void ValueTraits<std::vector<LanguageData>>::Load(std::vector<LanguageData> &value, const Json &json, Loader &loader)
{
	if (!json.IsObject() && !json.IsArray())
		return loader.ReportTypeMismatch(json, Name());
	value.clear();
	for (const Json &item : json.Items())
		ValueTraits<LanguageData>::Load(value.emplace_back(), item, loader);
	for (const auto &[key, text] : json.Members())
		ValueTraits<std::string>::Load(value.emplace_back(LanguageData{.key = key}).value, text, loader);
}

std::string ValueTraits<std::vector<LanguageData>>::Print(const std::vector<LanguageData> &value)
{
	std::string text;
	for (const LanguageData &entry : value)
		text += (text.empty() ? "" : ", ") + entry.key + ": \"" + entry.value + '"';
	return '{' + text + '}';
}

void Language::Describe(ClassInfo<Language> &c)
{
	c.Fields<&Language::languageKey, &Language::dataList>();
}

bool Language::ContainKey(std::string_view key) const
{
	return !key.empty() && std::ranges::any_of(dataList, [=](const LanguageData &entry) { return entry.key == key; });
}

std::string Language::GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue)
{
	for (const LanguageData &entry : entries)
		if (!entry.key.empty() && entry.key == LanguageManager::CurrentLanguageKey())
			return entry.value;
	return defaultValue;
}

}
