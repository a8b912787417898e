/*
 * Checks how a text is looked up: in the loaded language tables, then in the built-in default
 * locale, and at last in the default that the caller passes. Tables and the current language are
 * static, so each manager made from a prefab replaces the tables that the one before it loaded,
 * while the chosen language outlives them.
 */
#include "core/language/LanguageManager.h"

#include <gtest/gtest.h>

#include "core/language/DefaultLocale.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

namespace
{

// Duplicates follow opposite rules: a later list for the same language replaces the earlier one
// entirely, while within one list the first entry for a key wins.
const TestPeer::Files languageFiles = {
	{"Languages.json", R"({"LanguageManager": {"languageList": [
		{"languageKey": "ENG", "dataList": [{"key": "Replaced", "value": "by the later ENG"}]},
		{"languageKey": "KOR", "dataList": [{"key": "Stone", "value": "돌"}]},
		{"languageKey": "ENG", "dataList": [{"key": "Stone", "value": "Stone"}, {"key": "Stone", "value": "Rock"},
			{"key": "NoAmmo", "value": ""}, {"key": "Wood", "value": "Wood"}]}]}})"},
	{"EnglishOnly.json", R"({"LanguageManager": {"languageList": [
		{"languageKey": "ENG", "dataList": [{"key": "Stone", "value": "Stone"}]}]}})"},
	{"NoLanguages.json", R"({"LanguageManager": {}})"},
};

}

TEST(LanguageManager, FallsBackToTheDefaultTableThenToTheCallersDefault)
{
	TestGame game(languageFiles);
	game.TestPeer::Make("Languages");
	const struct
	{
		const char *key, *text;
	} cases[] = {
		{"Stone", "Stone"}, // the first duplicate wins
		{"NoAmmo", ""},     // an empty text is still a text
		{"DealingRequestDeclined", "Dealing request declined"},
		{"UI_FORMAT_LEVEL", "Lv: {0}"},
		{"UI_FORMAT_WEIGHT_RATE", "default"},
		{"Replaced", "default"},
	};
	for (const auto &c : cases)
		EXPECT_EQ(LanguageManager::GetText(c.key, "default"), c.text) << c.key;
}

TEST(LanguageManager, RemembersTheChosenLanguage)
{
	TestGame game(languageFiles);
	game.TestPeer::Make("Languages");
	LanguageManager::ChangeLanguage("KOR");
	// An unknown language is ignored, so KOR stays selected.
	LanguageManager::ChangeLanguage("FRA"); // not loaded
	EXPECT_EQ(LanguageManager::GetText("Stone"), "돌");
	EXPECT_EQ(LanguageManager::GetText("Wood"), "Wood"); // not translated

	// A later manager reads the preference, even if it doesn't have that language.
	game.TestPeer::Make("EnglishOnly");
	EXPECT_EQ(LanguageManager::CurrentLanguageKey(), "KOR");
	EXPECT_EQ(LanguageManager::GetText("Stone"), "Stone");
	game.TestPeer::Make("NoLanguages");
	// A manager without languages empties the shared tables instead of keeping the old ones.
	EXPECT_TRUE(LanguageManager::Languages().empty());
	EXPECT_EQ(LanguageManager::CurrentLanguageKey(), "KOR");
	EXPECT_EQ(Language::GetText({{"ENG", "a"}, {"KOR", "b"}, {"KOR", "c"}}, "default"), "b");
}

TEST(DefaultLocale, HasNoShadowedEntries)
{
	// Lookup by key must return each listed text, which fails when a key is listed twice with
	// different texts.
	for (const auto &[key, text] : DefaultLocale::Texts())
		EXPECT_EQ(DefaultLocale::TryGetText(key), text) << key;
}
