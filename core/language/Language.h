#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Talvaro
{

struct LanguageData;

// The player's language, as far as game data needs it. The language manager of the windows fills this in at start-up;
// until then, and on servers, every text is its default.
struct Language
{
	std::function<std::string()> currentKey;
	std::function<std::string(std::string_view key, std::string_view defaultValue)> findText;

	// The entry of the current language, or the default.
	static std::string GetText(const std::vector<LanguageData> &entries, const std::string &defaultValue);
	// The text of a key, or the default.
	static std::string GetText(std::string_view key, std::string_view defaultValue = {});
	// Shown for a thing of no known kind.
	static std::string GetUnknowTitle();
};

}
