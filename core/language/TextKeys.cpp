#include "core/language/TextKeys.h"

#include <array>

namespace Talvaro
{

namespace
{

// NameOf by direct indexing: lists look up several keys for each entry.
template <class E> std::string_view KeyName(E key)
{
	static const auto names = []
	{
		std::array<std::string_view, maxEnumerator<E> + 1> table;
		for (std::size_t i = 0; i < table.size(); ++i)
			table[i] = NameOf(static_cast<E>(i));
		return table;
	}();
	const auto index = static_cast<std::size_t>(key);
	return index < names.size() ? names[index] : std::string_view();
}

}

std::string_view UILocaleKeySetting::ToString() const
{
	return localeKey == UIFormatKeys::UI_CUSTOM ? std::string_view(customKey) : KeyName(localeKey);
}

void ValueTraits<UILocaleKeySetting>::Load(UILocaleKeySetting &value, const Json &json, Loader &loader)
{
	if (!json.IsString())
		return loader.ReportTypeMismatch(json, Name());
	value = {};
	if (!ParseEnum(json.AsString(), value.localeKey))
		value.customKey = json.AsString();
}

TextKey::TextKey(GameMessage key) : name(KeyName(key)) {}
TextKey::TextKey(UITextKeys key) : name(KeyName(key)) {}
TextKey::TextKey(UIFormatKeys key) : name(KeyName(key)) {}
TextKey::TextKey(UIItemTypeKeys key) : name(KeyName(key)) {}
TextKey::TextKey(UISkillTypeKeys key) : name(KeyName(key)) {}

}
