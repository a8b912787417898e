#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "core/game/GameMessage.h"
#include "core/language/LanguageManager.h"
#include "core/language/UIKeys.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

// A format key that content can replace: "formatKeyLevel": "UI_FORMAT_SIMPLE", or any other text key.
struct UILocaleKeySetting
{
	UIFormatKeys localeKey = UIFormatKeys::UI_CUSTOM;
	std::string customKey; // used with UI_CUSTOM

	UILocaleKeySetting() = default;
	UILocaleKeySetting(UIFormatKeys key) : localeKey(key) {}
	explicit UILocaleKeySetting(std::string key) : customKey(std::move(key)) {}

	std::string_view ToString() const;
};

template <> struct ValueTraits<UILocaleKeySetting> : Detail::PlainTraits<UILocaleKeySetting>
{
	static std::string Name() { return "a text key"; }
	static void Load(UILocaleKeySetting &value, const Json &json, Loader &loader);
	static std::string Print(const UILocaleKeySetting &value) { return std::string(value.ToString()); }
};

// A text key of any kind, as a function argument. It doesn't own its characters.
struct TextKey
{
	std::string_view name;
	std::string_view defaultText; // for a key that neither the language nor DefaultLocale has

	constexpr TextKey(const char *key, std::string_view defaultText = {}) : name(key), defaultText(defaultText) {}
	TextKey(const std::string &key) : name(key) {}
	TextKey(const UILocaleKeySetting &setting) : name(setting.ToString()) {}
	TextKey(GameMessage key);
	TextKey(UITextKeys key);
	TextKey(UIFormatKeys key);
	TextKey(UIItemTypeKeys key);
	TextKey(UISkillTypeKeys key);
};

// Returns the key's text in the current language, with the arguments in place of {0}, {1} and so on. Integers get group
// separators; pass floats through FormatNumber, and what players have written through EscapeTags.
//   Localize(UIFormatKeys::UI_FORMAT_LEVEL, level)
template <class... Args> std::string Localize(TextKey key, const Args &...arguments)
{
	[[maybe_unused]] const auto toText = []<class T>(const T &argument) -> decltype(auto)
	{
		if constexpr (std::is_integral_v<T>)
			return FormatNumber(static_cast<std::int64_t>(argument));
		else
			return (argument);
	};
	return FormatText(LanguageManager::FindText(key.name, key.defaultText), toText(arguments)...);
}

}
