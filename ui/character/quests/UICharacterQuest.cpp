#include "ui/character/quests/UICharacterQuest.h"

#include "core/items/BaseItem.h"
#include "core/maps/NpcDatabase.h"
#include "world/npcs/QuestGivers.h"

namespace Talvaro
{

void UICharacterQuest::Describe(ClassInfo<UICharacterQuest> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<
		&UICharacterQuest::formatKeyTitleOnGoing, &UICharacterQuest::formatKeyTitleTasksComplete,
		&UICharacterQuest::formatKeyTitleComplete, &UICharacterQuest::formatKeyDescription,
		&UICharacterQuest::formatKeyRewardExp, &UICharacterQuest::formatKeyRewardGold,
		&UICharacterQuest::formatKeyQuestGiver, &UICharacterQuest::uiTextTitle, &UICharacterQuest::uiTextDescription,
		&UICharacterQuest::uiTextRewardExp, &UICharacterQuest::uiTextRewardGold, &UICharacterQuest::uiTextQuestGiver,
		&UICharacterQuest::uiRewardItemName, &UICharacterQuest::showRewardItemList, &UICharacterQuest::uiRewardItemRoot,
		&UICharacterQuest::uiRewardItemPrefab, &UICharacterQuest::uiRewardItemContainer,
		&UICharacterQuest::showQuestTaskList, &UICharacterQuest::uiQuestTaskRoot, &UICharacterQuest::uiQuestTaskPrefab,
		&UICharacterQuest::uiQuestTaskContainer, &UICharacterQuest::questOnGoingStatusObject,
		&UICharacterQuest::questTasksCompleteStatusObject, &UICharacterQuest::questCompleteStatusObject>();
}

void UICharacterQuest::UpdateData()
{
	const Quest *quest = GetQuest();
	const bool isComplete = Data() && Data()->isComplete;
	const bool areTasksDone = !isComplete && quest && Character() && Data()->IsAllTasksDone(*Character());

	uiTextTitle.Format(isComplete     ? formatKeyTitleComplete
					   : areTasksDone ? formatKeyTitleTasksComplete
									  : formatKeyTitleOnGoing,
					   quest ? quest->Title() : LanguageManager::GetUnknowTitle());
	uiTextDescription.Format(formatKeyDescription,
							 quest ? quest->Description() : LanguageManager::GetUnknowDescription());
	uiTextRewardExp.Format(formatKeyRewardExp, quest ? quest->rewardExp : 0);
	uiTextRewardGold.Format(formatKeyRewardGold, quest ? quest->rewardGold : 0);
	const Npc *giver = uiTextQuestGiver && quest ? FindQuestGiver(*quest) : nullptr;
	uiTextQuestGiver.SetActive(giver != nullptr);
	if (giver)
		uiTextQuestGiver.Format(formatKeyQuestGiver, LanguageManager::GetText(giver->title, giver->title));

	if (quest && showRewardItemList)
		ShowRewardItems(*quest);
	SetActive(uiRewardItemRoot, showRewardItemList && quest && !quest->rewardItems.empty());
	SetActive(uiQuestTaskRoot, showQuestTaskList && quest && !quest->tasks.empty());
	SetActive(questCompleteStatusObject, isComplete);
	SetActive(questTasksCompleteStatusObject, areTasksDone);
	SetActive(questOnGoingStatusObject, !isComplete && !areTasksDone);
}

void UICharacterQuest::UpdateUI()
{
	const Quest *quest = GetQuest();
	if (!quest || !showQuestTaskList)
		return;
	tasks.Fill(quest->tasks, {.bind = [&](UIQuestTask &line, const QuestTask &task, int index)
							  {
								  bool isDone = false;
								  int progress = Character() ? Data()->GetProgress(*Character(), index, isDone) : 0;
								  // What was gathered for a completed quest may have been used up since.
								  if (Data()->isComplete && task.taskType == QuestTaskType::CollectItem)
									  progress = task.itemAmount.amount;
								  line.SetData({task, progress});
							  }});
}

void UICharacterQuest::ShowRewardItems(const Quest &quest)
{
	rewardItems.Fill(quest.rewardItems, {.filter = [](const ItemAmount &reward) { return reward.item != nullptr; },
										 .bind = [](UICharacterItem &entry, const ItemAmount &reward, int)
										 { entry.ShowGoods(reward.item, reward.amount); }});
	for (const ItemAmount &reward : quest.rewardItems)
		if (reward.item)
			uiRewardItemName.SetText(reward.item->Name());
}

}
