/*
 * Declares a quest as a list of kill or collect tasks plus its rewards.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <set>

#include "core/game/BaseGameData.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

class MonsterCharacter;

enum class QuestTaskType : std::uint8_t
{
	KillMonster = 0,
	CollectItem = 1,
};

struct MonsterCharacterAmount
{
	MonsterCharacter *monster = nullptr;
	std::int16_t amount = 0;
	static void Describe(ClassInfo<MonsterCharacterAmount> &c);
};

// Holds the targets of both task types; for kill ids, `monsterCharacterAmount` counts only when
// `taskType` is KillMonster.
struct QuestTask
{
	QuestTaskType taskType = QuestTaskType::KillMonster;
	MonsterCharacterAmount monsterCharacterAmount;
	ItemAmount itemAmount;
	static void Describe(ClassInfo<QuestTask> &c);
};

class Quest : public BaseGameData
{
public:
	static void Describe(ClassInfo<Quest> &c);

	std::vector<QuestTask> tasks;
	int rewardExp = 0;
	int rewardGold = 0;
	std::vector<ItemAmount> rewardItems;
	bool canRepeat = false; // after it was completed

	void PrepareRelatesData() override;
	// Data ids of the monsters in its kill tasks.
	const std::set<int> &CacheKillMonsterIds() const;

private:
	// Empty until first requested. Later edits to `tasks` don't reach it, so finish them before
	// calling CacheKillMonsterIds.
	mutable std::optional<std::set<int>> cacheKillMonsterIds;
};

}
