#include "core/language/LanguageManager.h"

#include <utility>

#include "core/language/DefaultLocale.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/platform/Preferences.h"

namespace Talvaro
{

namespace
{

struct LanguageState
{
	std::map<std::string, LanguageManager::TextMap> languages;
	LanguageManager::TextMap texts; // a copy: it stays valid when another manager reloads `languages`
	std::string currentLanguageKey;
	std::string currentPlayerPrefsKey;

	static LanguageState &Current() { return Application::Current().Get<LanguageState>(); }
};

}

void LanguageManager::Describe(ClassInfo<LanguageManager> &c)
{
	c.Base<Component>();
	c.Field("languageList", &LanguageManager::languageList);
	c.Field("defaultLanguageKey", &LanguageManager::defaultLanguageKey);
	c.Field("playerPrefsKey", &LanguageManager::playerPrefsKey);
}

std::map<std::string, LanguageManager::TextMap> &LanguageManager::Languages()
{
	return LanguageState::Current().languages;
}

const LanguageManager::TextMap &LanguageManager::Texts()
{
	return LanguageState::Current().texts;
}

const std::string &LanguageManager::CurrentLanguageKey()
{
	return LanguageState::Current().currentLanguageKey;
}

void LanguageManager::ChangeLanguage(const std::string &languageKey)
{
	LanguageState &state = LanguageState::Current();
	const auto language = state.languages.find(languageKey);
	if (language == state.languages.end())
		return;

	state.currentLanguageKey = language->first;
	state.texts = language->second;
	auto &preferences = Application::Current().Get<Preferences>();
	preferences.SetString(state.currentPlayerPrefsKey, state.currentLanguageKey);
	preferences.Save();
}

std::string LanguageManager::GetText(std::string_view key, std::string_view defaultValue)
{
	const TextMap &texts = Texts();
	if (const auto found = texts.find(key); found != texts.end())
		return found->second;
	return std::string(DefaultLocale::TryGetText(key).value_or(defaultValue));
}

std::string LanguageManager::GetUnknowTitle()
{
	return GetText("UnknowGameDataTitle", "Unknow");
}

std::string LanguageManager::GetUnknowDescription()
{
	return GetText("UnknowGameDataDescription", "N/A");
}

void LanguageManager::OnCreate()
{
	LanguageState &state = LanguageState::Current();
	state.currentPlayerPrefsKey = playerPrefsKey;
	state.currentLanguageKey = App().Get<Preferences>().GetString(playerPrefsKey, defaultLanguageKey);

	state.languages.clear();
	for (const Language &language : languageList)
	{
		TextMap texts;
		for (const LanguageData &entry : language.dataList)
			if (!texts.emplace(entry.key, entry.value).second)
				LogWarning("[LanguageManager] Language {} already contains {}", language.languageKey, entry.key);
		state.languages[language.languageKey] = std::move(texts);
	}
	ChangeLanguage(state.currentLanguageKey);
}

}
