#include "core/language/Language.h"

#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void LanguageData::Describe(ClassInfo<LanguageData> &c)
{
	c.Field("key", &LanguageData::key);
	c.Field("value", &LanguageData::value);
}

void Language::Describe(ClassInfo<Language> &c)
{
	c.Field("languageKey", &Language::languageKey);
	c.Field("dataList", &Language::dataList);
}

std::string Language::GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue)
{
	for (const LanguageData &entry : entries)
		if (!entry.key.empty() && entry.key == LanguageManager::CurrentLanguageKey())
			return entry.value;
	return defaultValue;
}

}
