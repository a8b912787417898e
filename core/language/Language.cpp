#include "core/language/Language.h"

#include "core/game/BaseGameData.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

std::string Language::GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue)
{
	if (entries.empty())
		return defaultValue;
	const auto &language = Application::Current().Get<Language>();
	const std::string current = language.currentKey ? language.currentKey() : std::string();
	for (const LanguageData &entry : entries)
		if (!entry.key.empty() && entry.key == current)
			return entry.value;
	return defaultValue;
}

std::string Language::GetText(std::string_view key, std::string_view defaultValue)
{
	const auto &language = Application::Current().Get<Language>();
	return language.findText ? language.findText(key, defaultValue) : std::string(defaultValue);
}

std::string Language::GetUnknowTitle()
{
	return GetText("UnknowGameDataTitle", "Unknow");
}

}
