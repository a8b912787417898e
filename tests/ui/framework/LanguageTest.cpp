/*
 * Checks that texts are translated: in content files, in the keys that the sources and enums name,
 * across a restart, and in the authoring helpers. Most tests hand small JSON files to a fresh peer
 * and then read its recorded problems or its localized texts. The language tables are reached
 * through static calls, so a peer has to make its "Languages" object before a test looks anything
 * up.
 */
#include <filesystem>
#include <fstream>

#include "core/language/CheckTexts.h"
#include "core/language/DefaultLocale.h"
#include "core/language/TipsData.h"
#include "tests/support/TestFolder.h"
#include "tests/ui/UiFixture.h"

namespace Talvaro
{

TEST(CheckTexts, ReportsWhatIsNotTranslated)
{
	const auto table = [](const std::string &texts) { return R"({"class": "TextTable", "texts": )" + texts + "}"; };
	const struct
	{
		// An empty problem means that the file must pass. Numbers and a lone letter count as no
		// text to translate, and placeholders may change their order between languages but not
		// their set.
		std::string file, problem;
	} cases[] = {
		{R"({"children": {"Text": {"Text": "12/30"}, "Key": {"Text": {"text": "E"}}}})", ""},
		{R"({"children": {"Sell": {"Text": "Sell"}}})", "literal text \"Sell\""},
		{R"({"from": "Panel", "Head/Text.text": "판매"})", "literal text"},
		{R"({"InputField": {"placeholder": "Name"}})", "literal text"},
		{R"({"UILanguageText": "UI_NOWHERE"})", "no text key"},
		{R"({"UILanguageText": "UI_LABEL_ERROR"})", "use TextSetterByLocaleKey"},
		{table(R"({"UI_X": {"ENG": "Sell"}})"), "no KOR text"},
		{table(R"({"UI_X": {"ENG": "{0} of {1}", "KOR": "{1} 중 {0}"}})"), ""},
		{table(R"({"UI_X": {"ENG": "{0} of {1}", "KOR": "{0} 중 {2}"}})"), "placeholders"},
		{table(R"({"UI_LABEL_YES": {"KOR": "네"}})"), "already defined"},
		{R"({"BuildingEntity": {"title": "Hut"}})", "no translations"},
		{R"({"BuildingEntity": {"title": "Hut", "titles": {"CAT": "Mew"}}})", "no KOR text"},
		{R"({"UINpcDialog.messageWarpCancelTitles": [{"key": "KOR", "value": "취소"}]})", ""},
		{R"({"class": "JunkItem", "title": "Pebble"})", "no KOR text"},
	};
	RegisterAllClasses();
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.file);
		TestPeer peer(TestPeer::GameContent({{"ui/Sample.json", c.file}}));
		CheckTexts(*peer);
		std::string problems;
		// Problems in the game's own files are left out, so that they cannot decide a case.
		for (const ContentProblem &problem : peer->content.Problems())
			if (problem.file == "ui/Sample.json")
				problems += problem.message;
		EXPECT_THAT(problems, testing::HasSubstr(c.problem));
		// Needed beside the line above, since every string contains the empty one.
		EXPECT_EQ(problems.empty(), c.problem.empty());
	}
}

// The content check sees only the keys in content.
TEST(LanguageManager, KnowsEveryKeyThatTheCodeNames)
{
	RegisterAllClasses();
	TestPeer peer(TestPeer::GameContent());
	peer.Make("Languages");
	const LanguageManager::TextMap &korean = LanguageManager::Languages()["KOR"];
	const auto top = std::filesystem::path(ContentFiles::DefaultFolder()) / "..";
	int count = 0;
	for (const char *folder : {"core", "entity", "session", "world", "control", "ui"})
		for (const auto &file : std::filesystem::recursive_directory_iterator(top / folder))
		{
			// An empty path fails to open, so files other than .cpp yield no lines.
			std::ifstream source(file.path().extension() == ".cpp" ? file.path() : "");
			for (std::string line; std::getline(source, line);)
				for (std::size_t at = line.find("\"UI_"); at != line.npos; at = line.find("\"UI_", at + 1), ++count)
				{
					// Takes what stands between the quotes. With the opening quote at 4 and the
					// closing one at 10, the key is the 5 characters from 5 on.
					const std::string key = line.substr(at + 1, line.find('"', at + 1) - at - 1);
					// A key that ends in an underscore is a prefix which the code completes at run
					// time, so it cannot be looked up here.
					EXPECT_TRUE(key.ends_with('_') || korean.contains(key)) << key << " in " << file.path();
				}
		}
	// Guards against a scan that finds next to nothing and so passes without checking.
	EXPECT_GT(count, 200);
	for (const auto *names : {&EnumNames<GameMessage>(), &EnumNames<UITextKeys>(), &EnumNames<UIFormatKeys>()})
		for (const std::string_view key : names->Names())
			EXPECT_TRUE(key == "None" || key == "UI_CUSTOM" || korean.contains(key)) << key;
}

TEST(LanguageManager, TheChoiceSurvivesARestart)
{
	RegisterAllClasses();
	const TestFolder folder;
	Application::Settings settings = TestPeer::GameContent(
		{{"Broken.json", R"({"class": "TextTable", "texts": {"UI_X": {"ENG": "", "KOR": "{ {0} {7} {x} }{"}}})"}});
	settings.dataFolder = folder.Path();
	// Both rounds share one data folder. The first gets the empty ENG text and then chooses KOR;
	// the second must start in KOR, as the unknown "XYZ" may not replace the choice. Only {0} has
	// an argument, so the other braces stay as written.
	for (const char *expected : {"", "{ 1,000 {7} {x} }{"})
	{
		TestPeer peer(settings);
		peer.Make("Languages");
		EXPECT_EQ(Localize("UI_X", 1000), expected);
		LanguageManager::ChangeLanguage("KOR");
		LanguageManager::ChangeLanguage("XYZ");
	}
}

TEST(LanguageManager, AuthoringSeedsLanguagesAndTips)
{
	TestPeer peer;
	auto &manager = peer.Make<LanguageManager>();
	manager.languageList = {{"CAT", {{"UI_LABEL_NONE", "Cap"}}}};
	// The language already has one text. Seeding fills in the missing defaults and must keep
	// "Cap".
	manager.AddNewLanguage("CAT");
	EXPECT_EQ(manager.languageList.front().dataList.size(), DefaultLocale::Texts().size());
	EXPECT_EQ(manager.languageList.front().dataList.front().value, "Cap");

	auto &tips = peer->content.Create<TipsData>("Tips");
	// The last row has a comma too many: the third column ends at it, so the tip is "two".
	EXPECT_TRUE(tips.AddTipsData("id,kor,eng\n1,하나,one\n2,둘,two, or so\n"));
	EXPECT_THAT(tips.tipEng, testing::ElementsAre("one", "two"));
	// A row without its third column fails the whole import, and even the tips of the import
	// before are gone.
	EXPECT_FALSE(tips.AddTipsData("id,kor,eng\n1,하나,one\n2,둘\n"));
	EXPECT_TRUE(tips.tipKor.empty());
}

}
