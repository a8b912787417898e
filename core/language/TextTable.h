#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

// The texts of one subject in all languages, a file in content/languages/. LanguageManager merges all tables.
//   {"class": "TextTable", "texts": {"UI_HUD_GET_ON": {"ENG": "Get on", "KOR": "타기"}}}
// A key of DefaultLocale needs no English text.
class TextTable : public Asset
{
public:
	static void Describe(ClassInfo<TextTable> &c)
	{
		c.Base<Asset>();
		c.Fields<&TextTable::texts>();
	}

	std::map<std::string, std::vector<LanguageData>> texts; // translations by text key
};

}
