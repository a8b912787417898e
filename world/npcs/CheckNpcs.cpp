#include "world/npcs/CheckNpcs.h"

#include <algorithm>

#include <fmt/core.h>

#include "core/actors/Quest.h"
#include "core/items/BaseItem.h"
#include "core/language/LanguageManager.h"
#include "engine/core/scene/Application.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/NpcDialogGraph.h"

namespace Talvaro
{

namespace
{

// The most gold that one item can be turned into, by selling it or its parts.
std::int64_t ResaleValue(const BaseItem &item)
{
	std::int64_t dismantled = item.dismantleReturnGold;
	for (const ItemAmount &part : item.dismantleReturnItems)
		dismantled += part.item ? std::int64_t{part.item->sellPrice} * part.amount : 0;
	return std::max<std::int64_t>(item.sellPrice, dismantled);
}

// Why a task can be handed in at once, or empty.
std::string_view MissingData(const QuestTask &task)
{
	if (task.taskType == QuestTaskType::CollectItem)
		return task.itemAmount.item && task.itemAmount.amount > 0
				   ? ""
				   : "a CollectItem task needs an itemAmount with item and amount";
	return task.monsterCharacterAmount.monster && task.monsterCharacterAmount.amount > 0
			   ? ""
			   : "a KillMonster task, the default taskType, needs a monsterCharacterAmount with monster and amount";
}

// Checks the assets of one file.
class DialogChecker
{
public:
	DialogChecker(Content &content, const Asset &asset)
		: content(content), file(content.Files().Files().at(asset.Key()))
	{
	}

	const Json &Root() const { return file.json; }

	void Report(const Json &at, std::string message) const
	{
		content.AddProblem({file.key + ".json", at.Line(), file.json.PathOf(at), std::move(message)});
	}

	void Check(const NpcDialog &dialog, const Json &json) const
	{
		if (const std::string_view problem = dialog.MissingData(); !problem.empty())
			Report(json, std::string(problem));
		if (dialog.type == NpcDialogType::Normal && dialog.menus.empty())
			Report(json, "no menus: the player has no answer");
		CheckTranslations(json, "titles", dialog.title, dialog.titles);
		CheckTranslations(json, "descriptions", dialog.description, dialog.descriptions);
		for (std::size_t i = 0; i < dialog.menus.size(); ++i)
		{
			const NpcDialogMenu &menu = dialog.menus[i];
			const Json &at = json.Find("menus")->Items()[i];
			if (!menu.dialog && !menu.isCloseMenu)
				Report(at, "leads nowhere: link it, or set isCloseMenu");
			const bool isQuest = menu.dialog && menu.dialog->quest;
			if (menu.title.empty() && !isQuest)
				Report(at, "no title: the answer is blank");
			else if (!menu.title.empty() && isQuest)
				Report(*at.Find("title"), "never shown: the answer has the title of its quest");
			CheckTranslations(at, "titles", menu.title, menu.titles);
		}
		for (std::size_t i = 0; i < dialog.sellItems.size(); ++i)
			if (const auto &[item, price] = dialog.sellItems[i]; !item)
				Report(json.Find("sellItems")->Items()[i], "no item");
			else if (price < ResaleValue(*item))
				Report(json.Find("sellItems")->Items()[i],
					   fmt::format("{} costs {} and brings {}: players get gold without end", item->Name(), price,
								   ResaleValue(*item)));
	}

private:
	// The plain field holds the English text.
	void CheckTranslations(const Json &at, const char *field, const std::string &text,
						   const std::vector<LanguageData> &translations) const
	{
		for (const Language &language : languages)
			if (!text.empty() && language.languageKey != "ENG" &&
				std::ranges::find(translations, language.languageKey, &LanguageData::key) == translations.end())
				Report(at, fmt::format(R"(no {0} text: add "{1}": {{"{0}": "..."}})", language.languageKey, field));
	}

	static std::vector<Language> LanguagesOf(Content &content)
	{
		const std::vector<LanguageManager *> managers = content.TemplatesWith<LanguageManager>();
		return managers.empty() ? std::vector<Language>() : managers.front()->languageList;
	}

	Content &content;
	const ContentFiles::File &file;
	std::vector<Language> languages = LanguagesOf(content);
};

}

void CheckNpcs(Application &app)
{
	for (const NpcDialog *dialog : app.content.All<NpcDialog>())
	{
		const DialogChecker checker(app.content, *dialog);
		checker.Check(*dialog, checker.Root());
	}
	for (const NpcDialogGraph *graph : app.content.All<NpcDialogGraph>())
	{
		const DialogChecker checker(app.content, *graph);
		for (const NpcDialogGraph::Node &node : graph->nodes)
		{
			const Json &json = *checker.Root().Find("nodes")->Find(node.label);
			const bool isStart = &node == &graph->nodes.front();
			if (const auto *dialog = dynamic_cast<NpcDialog *>(node.dialog.get()))
			{
				checker.Check(*dialog, json);
				if (!isStart && !dialog->input)
					checker.Report(json, "no link leads here");
			}
			else if (isStart)
				checker.Report(json, "the first node is no dialog: the NPC says nothing");
		}
	}
	for (const Quest *quest : app.content.All<Quest>())
	{
		const DialogChecker checker(app.content, *quest);
		for (std::size_t i = 0; i < quest->tasks.size(); ++i)
			if (const std::string_view problem = MissingData(quest->tasks[i]); !problem.empty())
				checker.Report(checker.Root().Find("tasks")->Items()[i], std::string(problem));
		for (std::size_t i = 0; i < quest->rewardItems.size(); ++i)
			if (const ItemAmount &reward = quest->rewardItems[i]; !reward.item || reward.amount <= 0)
				checker.Report(checker.Root().Find("rewardItems")->Items()[i],
							   "no item or no amount: nothing is given");
		// Handing in a quest takes no items.
		if (quest->canRepeat && std::ranges::count(quest->tasks, QuestTaskType::KillMonster, &QuestTask::taskType) == 0)
			checker.Report(*checker.Root().Find("canRepeat"), "has no kill task: it pays without end");
	}
}

}
