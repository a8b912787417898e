/*
 * Puts one quest task into a text and an icon. UpdateData picks the target, the amount and a pair
 * of formats by the task's type and hands them to one lambda that both types share.
 */
#include "ui/character/quests/UIQuestTask.h"

#include "core/actors/MonsterCharacter.h"
#include "core/items/BaseItem.h"

namespace Talvaro
{

void UIQuestTask::Describe(ClassInfo<UIQuestTask> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIQuestTask::formatKeyTaskKillMonster, &UIQuestTask::formatKeyTaskKillMonsterComplete,
			 &UIQuestTask::formatKeyTaskCollectItem, &UIQuestTask::formatKeyTaskCollectItemComplete,
			 &UIQuestTask::uiTextTaskDescription, &UIQuestTask::imageIcon>();
}

void UIQuestTask::UpdateData()
{
	const auto show = [&](const BaseGameData *target, int amount, TextKey ongoing, TextKey complete)
	{
		// Reaching the amount counts as complete: 4 of 5 uses the ongoing format, 5 of 5 the
		// complete one.
		uiTextTaskDescription.Format(Progress() < amount ? ongoing : complete,
									 target ? target->Title() : LanguageManager::GetUnknowTitle(), Progress(), amount);
		SetActive(imageIcon, target && target->icon);
		if (imageIcon)
			imageIcon->SetPicture(target ? target->icon : nullptr);
	};
	const QuestTask &task = GetQuestTask();
	// A task of neither type leaves the text and the icon as they were.
	if (task.taskType == QuestTaskType::CollectItem)
		show(task.itemAmount.item, task.itemAmount.amount, formatKeyTaskCollectItem, formatKeyTaskCollectItemComplete);
	else if (task.taskType == QuestTaskType::KillMonster)
		show(task.monsterCharacterAmount.monster, task.monsterCharacterAmount.amount, formatKeyTaskKillMonster,
			 formatKeyTaskKillMonsterComplete);
}

}
