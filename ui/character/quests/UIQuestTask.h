#pragma once

#include "core/actors/Quest.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

struct UIQuestTaskData
{
	QuestTask questTask;
	int progress = 0;
};

// One task of a quest with its progress. The formats get the target's name, the progress and the required amount.
class UIQuestTask : public UISelectionEntry<UIQuestTaskData>
{
public:
	static void Describe(ClassInfo<UIQuestTask> &c);

	UILocaleKeySetting formatKeyTaskKillMonster = UIFormatKeys::UI_FORMAT_QUEST_TASK_KILL_MONSTER;
	UILocaleKeySetting formatKeyTaskKillMonsterComplete = UIFormatKeys::UI_FORMAT_QUEST_TASK_KILL_MONSTER_COMPLETE;
	UILocaleKeySetting formatKeyTaskCollectItem = UIFormatKeys::UI_FORMAT_QUEST_TASK_COLLECT_ITEM;
	UILocaleKeySetting formatKeyTaskCollectItemComplete = UIFormatKeys::UI_FORMAT_QUEST_TASK_COLLECT_ITEM_COMPLETE;
	TextRef uiTextTaskDescription;
	Ref<Image> imageIcon; // inactive without an icon

	const QuestTask &GetQuestTask() const { return Data().questTask; }
	int Progress() const { return Data().progress; }

protected:
	void UpdateData() override;
};

}
