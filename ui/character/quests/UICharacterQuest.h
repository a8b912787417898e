#pragma once

#include "character/records/CharacterQuest.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/quests/UIQuestTask.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

// One quest of a character with its tasks and rewards: a row of the quest list, its detail view, or an NPC's offer.
class UICharacterQuest : public UIDataForCharacter<Shared<CharacterQuest>>
{
public:
	static void Describe(ClassInfo<UICharacterQuest> &c);

	UILocaleKeySetting formatKeyTitleOnGoing = UIFormatKeys::UI_FORMAT_QUEST_TITLE_ON_GOING;
	UILocaleKeySetting formatKeyTitleTasksComplete = UIFormatKeys::UI_FORMAT_QUEST_TITLE_TASKS_COMPLETE;
	UILocaleKeySetting formatKeyTitleComplete = UIFormatKeys::UI_FORMAT_QUEST_TITLE_COMPLETE;
	UILocaleKeySetting formatKeyDescription = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyRewardExp = UIFormatKeys::UI_FORMAT_REWARD_EXP;
	UILocaleKeySetting formatKeyRewardGold = UIFormatKeys::UI_FORMAT_REWARD_GOLD;
	UILocaleKeySetting formatKeyQuestGiver = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextTitle, uiTextDescription, uiTextRewardExp, uiTextRewardGold;
	TextRef uiTextQuestGiver; // the NPC who takes the quest back; inactive if the NPC database has none
	TextRef uiRewardItemName; // the asset name of the last reward item

	bool showRewardItemList = false;
	Ref<SceneObject> uiRewardItemRoot, uiRewardItemContainer;
	Ref<UICharacterItem> uiRewardItemPrefab;

	bool showQuestTaskList = false;
	Ref<SceneObject> uiQuestTaskRoot, uiQuestTaskContainer;
	Ref<UIQuestTask> uiQuestTaskPrefab;

	// Exactly one is active.
	Ref<SceneObject> questOnGoingStatusObject, questTasksCompleteStatusObject, questCompleteStatusObject;

	Quest *GetQuest() const { return Data() ? Data()->GetQuest() : nullptr; }

protected:
	void UpdateData() override;
	void UpdateUI() override; // keeps the progress of the tasks live

private:
	void ShowRewardItems(const Quest &quest);

	UISelectionList<UICharacterItem> rewardItems{*this, uiRewardItemPrefab, uiRewardItemContainer};
	UISelectionList<UIQuestTask> tasks{*this, uiQuestTaskPrefab, uiQuestTaskContainer};
};

class UICharacterQuestSelectionManager : public UISelectionManagerOf<UICharacterQuest>
{
};
}
