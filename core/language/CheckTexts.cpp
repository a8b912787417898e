#include "core/language/CheckTexts.h"

#include <cctype>
#include <set>

#include "core/game/BaseGameData.h"
#include "core/language/DefaultLocale.h"
#include "core/language/LanguageManager.h"
#include "core/language/TextTable.h"
#include "core/language/TipsData.h"
#include "core/maps/NpcDatabase.h"
#include "engine/core/content/ILoadListener.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

constexpr std::string_view sourceLanguage = "ENG"; // of DefaultLocale and of the assets' own titles

std::set<std::string_view> PlaceholdersOf(std::string_view text)
{
	std::set<std::string_view> placeholders;
	for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open + 1))
		if (const std::size_t close = text.find_first_not_of("0123456789", open + 1);
			close != text.npos && close > open + 1 && text[close] == '}')
			placeholders.insert(text.substr(open, close - open + 1));
	return placeholders;
}

// Numbers, signs and the single letter of a key cap need no translation.
bool ContainsWord(std::string_view text)
{
	const std::u32string codes = ToCodePoints(text);
	const auto isLetter = [](char32_t code)
	{ return code < 128 ? std::isalpha(static_cast<int>(code)) != 0 : code >= 0x3040; };
	return std::ranges::adjacent_find(codes, [&](char32_t a, char32_t b) { return isLetter(a) && isLetter(b); }) !=
		   codes.end();
}

class TextChecker
{
public:
	TextChecker(Content &content, const LanguageManager &manager) : content(content)
	{
		const std::string managerFile = manager.Self().Name();
		for (const Language &language : manager.languageList)
		{
			languages.insert(language.languageKey);
			for (const LanguageData &entry : language.dataList)
				Define(managerFile, entry.key, language.languageKey, entry.value);
		}
		for (const TextTable *table : content.All<TextTable>())
			for (const auto &[key, translations] : table->texts)
				for (const LanguageData &translation : translations)
					Define(table->Key(), key, translation.key, translation.value);
		for (const auto &[key, text] : DefaultLocale::Texts())
		{
			Definition &definition = definitions[std::string(key)];
			definition.isOnlyDefault = definition.texts.emplace(sourceLanguage, text).second;
			if (definition.file.empty())
				definition.file = managerFile;
		}
	}

	void CheckTables() const
	{
		for (const auto &[key, definition] : definitions)
		{
			const auto source = definition.texts.find(std::string(sourceLanguage));
			for (const std::string &language : languages)
				if (const auto text = definition.texts.find(language); text == definition.texts.end())
					Report(definition.file, key, "no " + language + " text");
				else if (source != definition.texts.end() &&
						 PlaceholdersOf(text->second) != PlaceholdersOf(source->second))
					Report(definition.file, key,
						   "the placeholders of the " + language + " text differ from the English ones");
		}
	}

	void CheckAssets() const
	{
		for (const BaseGameData *data : content.All<BaseGameData>())
			for (const std::string &language : languages)
			{
				const auto check =
					[&](const char *field, const std::string &text, const std::vector<LanguageData> &list)
				{
					if (language != sourceLanguage && content.Files().Files().contains(data->Key()) && !text.empty() &&
						std::ranges::find(list, language, &LanguageData::key) == list.end())
						Report(data->Key(), field,
							   fmt::format(R"(no {0} text: add "{1}": {{"{0}": "..."}})", language, field));
				};
				check("titles", data->title, data->titles);
				check("descriptions", data->description, data->descriptions);
			}
		for (const NpcDatabase *database : content.All<NpcDatabase>())
			for (const Npcs &map : database->maps)
				for (const Npc &npc : map.npcs)
					if (!npc.title.empty() && !definitions.contains(npc.title))
						Report(database->Key(), "title",
							   "no text key \"" + npc.title + "\": an NPC's title is its key");
		for (const TipsData *tips : content.All<TipsData>())
			if (tips->tipEng.size() != tips->tipKor.size())
				Report(tips->Key(), "tipKor", "not as many tips as in tipEng");
	}

	// The widget gallery shows sample texts on purpose.
	void CheckWindows() const
	{
		for (const auto &[key, file] : content.Files().Files())
			if (!file.json.Find("class") && !file.json.Find("format") && ToLower(key).find("gallery") == key.npos)
				Visit(file, {}, file.json);
	}

private:
	struct Definition
	{
		std::string file;
		std::map<std::string, std::string> texts; // by language
		bool isOnlyDefault = false;               // its English text is DefaultLocale's
	};

	void Define(const std::string &file, const std::string &key, const std::string &language, const std::string &text)
	{
		Definition &definition = definitions[key];
		if (!definition.texts.emplace(language, text).second)
			Report(file, key, "already defined in " + definition.file);
		definition.file = file;
	}

	// `field` is the component that the value belongs to, followed by ".member" for each level below it.
	void Visit(const ContentFiles::File &file, const std::string &field, const Json &json) const
	{
		for (const std::string name : {"title", "characterTitle"})
			if (const Json *title = json.Find(name); title && title->IsString() && !json.Find(name + 's'))
				content.AddProblem({file.key + ".json", title->Line(), file.json.PathOf(*title),
									"no translations: add " + name + 's'});
		// The translations are an object by language, or an array of LanguageData.
		for (const auto &[name, value] : json.Members())
			if (name.ends_with("titles") || name.ends_with("Titles"))
				for (const std::string &language : languages)
					if (language != sourceLanguage && !value.Find(language) && !FindString(value, language))
						content.AddProblem(
							{file.key + ".json", value.Line(), file.json.PathOf(value), "no " + language + " text"});
		for (const Json &item : json.Items())
			Visit(file, field, item);
		for (const auto &[name, value] : json.Members())
			if (field == "children")
				Visit(file, {}, value);
			else
				Visit(file, field.empty() ? name.substr(name.rfind('/') + 1) : field + '.' + name, value);
		if (const std::string problem = json.IsString() ? ProblemOf(field, json.AsString()) : ""; !problem.empty())
			content.AddProblem({file.key + ".json", json.Line(), file.json.PathOf(json), problem});
	}

	std::string ProblemOf(const std::string &field, const std::string &value) const
	{
		static const std::set<std::string> visibleFields = {
			"Text",    "Text.text",    "InputField",       "InputField.placeholder",
			"Tooltip", "Tooltip.text", "Dropdown.options", "Dropdown.options.text"};
		if (visibleFields.contains(field) && ContainsWord(value))
			return "literal text \"" + value + "\": use UILanguageText with a key of content/languages/";

		const std::string member = field.substr(field.rfind('.') + 1);
		const bool isLabel = field == "UILanguageText" || field == "UILanguageText.dataKey";
		if (!isLabel && field != "TextSetterByLocaleKey" && member != "localeKeySetting" && member != "tooltipKey" &&
			member != "formatCurrentByMax" && member != "formatPercentage" && !member.starts_with("formatKey"))
			return {};
		const auto found = definitions.find(value);
		if (found == definitions.end())
			return "no text key \"" + value + '"';
		if (isLabel && found->second.isOnlyDefault)
			return "UILanguageText doesn't read the built-in texts: use TextSetterByLocaleKey";
		return {};
	}

	void Report(const std::string &file, const std::string &path, std::string message) const
	{
		content.AddProblem({file + ".json", 0, path, std::move(message)});
	}

	Content &content;
	std::set<std::string> languages;
	std::map<std::string, Definition> definitions; // by text key
};

}

void CheckTexts(Application &app)
{
	const std::vector<LanguageManager *> managers = app.content.TemplatesWith<LanguageManager>();
	if (managers.empty())
		return;
	const TextChecker checker(app.content, *managers.front());
	checker.CheckTables();
	checker.CheckAssets();
	checker.CheckWindows();
}

}
