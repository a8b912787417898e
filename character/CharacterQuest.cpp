/*
 * Tracks a character's progress in one quest. Kills are stored in the record by AddKillMonster,
 * while items to collect are counted in the character's inventory at the moment GetProgress is
 * asked. IsAllTasksDone goes through the tasks with GetProgress until one falls short. The quest
 * definition is looked up by data id at each use, so a record whose quest is unknown makes no
 * progress.
 */
#include "character/CharacterQuest.h"

#include <algorithm>

#include "character/ICharacterData.h"
#include "character/Inventory.h"
#include "core/BaseItem.h"
#include "core/GameInstance.h"
#include "core/MonsterCharacter.h"
#include "core/Quest.h"
#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

namespace
{

// The entry count travels as one byte, which can hold no more than this.
constexpr std::size_t maxKillEntriesOnWire = 255;

}

const Shared<CharacterQuest> &CharacterQuest::Empty()
{
	static const auto empty = std::make_shared<CharacterQuest>();
	return empty;
}

Shared<CharacterQuest> CharacterQuest::Create(const Quest &quest)
{
	auto made = std::make_shared<CharacterQuest>();
	made->dataId = quest.DataId();
	return made;
}

Quest *CharacterQuest::GetQuest() const
{
	return GameInstance::Quests().Find(dataId);
}

int CharacterQuest::GetProgress(ICharacterData &character, int taskIndex, bool &isTaskComplete) const
{
	// Set before the first return, so an unknown quest, an index out of range or another task type
	// reports 0 and not complete.
	isTaskComplete = false;
	const Quest *quest = GetQuest();
	if (!quest || taskIndex < 0 || taskIndex >= static_cast<int>(quest->tasks.size()))
		return 0;
	const QuestTask &task = quest->tasks[static_cast<std::size_t>(taskIndex)];
	int progress = 0, wanted = 0;
	switch (task.taskType)
	{
	case QuestTaskType::KillMonster:
		wanted = task.monsterCharacterAmount.amount;
		if (const MonsterCharacter *monster = task.monsterCharacterAmount.monster)
			progress = CountKillMonster(monster->DataId());
		break;
	case QuestTaskType::CollectItem:
		wanted = task.itemAmount.amount;
		if (const BaseItem *item = task.itemAmount.item)
			progress = CountNonEquipItems(character, item->DataId());
		break;
	default:
		return 0;
	}
	// Progress is not capped: 7 kills for a task that wants 5 return 7 and complete.
	isTaskComplete = progress >= wanted;
	return progress;
}

bool CharacterQuest::IsAllTasksDone(ICharacterData &character) const
{
	const Quest *quest = GetQuest();
	// An unknown quest is never done, while a known quest without tasks is, since the loop finds
	// nothing unfinished.
	if (!quest)
		return false;
	for (int i = 0; i < static_cast<int>(quest->tasks.size()); ++i)
	{
		bool isTaskComplete;
		GetProgress(character, i, isTaskComplete);
		if (!isTaskComplete)
			return false;
	}
	return true;
}

int CharacterQuest::CountKillMonster(std::int32_t monsterDataId) const
{
	const auto found = killedMonsters.find(monsterDataId);
	return found == killedMonsters.end() ? 0 : found->second;
}

bool CharacterQuest::AddKillMonster(std::int32_t monsterDataId, int killCount)
{
	const Quest *quest = GetQuest();
	// Kills that no task needs are refused here, which keeps them out of the map and off the wire.
	if (!quest || !quest->CacheKillMonsterIds().contains(monsterDataId))
		return false;
	// The first kill of a monster creates its entry at 0 before adding.
	killedMonsters[monsterDataId] += killCount;
	return true;
}

bool CharacterQuest::AddKillMonster(const ICharacterData &monster, int killCount)
{
	return AddKillMonster(monster.DataId(), killCount);
}

void CharacterQuest::Serialize(NetWriter &writer) const
{
	writer.Packed(dataId);
	writer.Value(isComplete);
	// Both the count byte and the loop use this limited number, so they agree: with 300 entries,
	// 255 is written and 255 pairs follow.
	std::size_t left = std::min(killedMonsters.size(), maxKillEntriesOnWire);
	writer.Value(static_cast<std::uint8_t>(left));
	for (auto entry = killedMonsters.begin(); left > 0; --left, ++entry)
	{
		writer.Packed(entry->first);
		writer.Packed(entry->second);
	}
}

void CharacterQuest::Deserialize(NetReader &reader)
{
	CharacterQuest read;
	reader.Packed(read.dataId);
	reader.Value(read.isComplete);
	for (int left = reader.Read<std::uint8_t>(); left > 0; --left)
	{
		const auto monsterDataId = reader.ReadPacked<std::int32_t>();
		reader.Packed(read.killedMonsters[monsterDataId]);
	}
	// Kill counts are replaced as a whole, not merged with those already here.
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
