/*
 * Describes quests and their tasks, and gathers what they refer to. PrepareRelatesData hands task
 * monsters, task items and reward items to GameInstance, while CacheKillMonsterIds derives a
 * lookup set from the same tasks.
 */
#include "core/actors/Quest.h"

#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void MonsterCharacterAmount::Describe(ClassInfo<MonsterCharacterAmount> &c)
{
	c.Fields<&MonsterCharacterAmount::monster, &MonsterCharacterAmount::amount>();
}

void QuestTask::Describe(ClassInfo<QuestTask> &c)
{
	c.Fields<&QuestTask::taskType, &QuestTask::monsterCharacterAmount, &QuestTask::itemAmount>();
}

void Quest::Describe(ClassInfo<Quest> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&Quest::tasks, &Quest::rewardExp, &Quest::rewardGold, &Quest::rewardItems, &Quest::canRepeat>();
}

void Quest::PrepareRelatesData()
{
	std::vector<BaseCharacter *> monsters;
	std::vector<BaseItem *> items;
	for (const QuestTask &task : tasks)
	{
		// Both targets are collected whatever the task type, so the lists can contain nulls.
		monsters.push_back(task.monsterCharacterAmount.monster);
		items.push_back(task.itemAmount.item);
	}
	for (const ItemAmount &reward : rewardItems)
		items.push_back(reward.item);
	GameInstance::AddCharacters(monsters);
	GameInstance::AddItems(items);
}

const std::set<int> &Quest::CacheKillMonsterIds() const
{
	if (!cacheKillMonsterIds)
	{
		// Engaged before the loop, so a quest without kill tasks caches an empty set instead of
		// scanning again. Two tasks for the same monster yield one id.
		cacheKillMonsterIds.emplace();
		for (const QuestTask &task : tasks)
			if (task.taskType == QuestTaskType::KillMonster && task.monsterCharacterAmount.monster &&
				task.monsterCharacterAmount.amount > 0)
				cacheKillMonsterIds->insert(task.monsterCharacterAmount.monster->DataId());
	}
	return *cacheKillMonsterIds;
}

}
