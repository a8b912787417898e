/*
 * Tracks how far a character has come with an accepted quest. Kill counts are stored in the
 * record, while collected items are counted in the inventory on each query, so that progress drops
 * again when items leave it. Tasks come from the quest definition, looked up by data id each time,
 * and an unknown quest makes no progress. GetProgress evaluates one task and IsAllTasksDone
 * combines the results.
 */
#include "character/records/CharacterQuest.h"

#include "character/inventory/Inventory.h"
#include "character/records/ICharacterData.h"
#include "character/records/RecordSerialization.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/Quest.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"

namespace Talvaro
{

namespace
{

using Kills = std::map<std::int32_t, std::int32_t>;

// The two overloads let Fields handle the map with one call, and the stream type selects writing
// or reading.
void KillsField(NetWriter &writer, const Kills &kills)
{
	WriteList<std::uint8_t>(writer, kills,
							[&](const auto &entry)
							{
								writer.Packed(entry.first);
								writer.Packed(entry.second);
							});
}
void KillsField(NetReader &reader, Kills &kills)
{
	// Reading only adds or overwrites entries, so old kills would otherwise survive next to the
	// received ones.
	kills.clear();
	ReadList<std::uint8_t>(reader,
						   [&]
						   {
							   // The id precedes the count in the stream and selects the entry
							   // that the count is read into, so it must be read first.
							   const auto monsterDataId = reader.ReadPacked<std::int32_t>();
							   reader.Packed(kills[monsterDataId]);
						   });
}

template <class Stream, MaybeConst<CharacterQuest> Record> void Fields(Stream &stream, Record &record)
{
	stream.Packed(record.dataId);
	stream.Value(record.isComplete);
	KillsField(stream, record.killedMonsters);
}

}

const Shared<CharacterQuest> &CharacterQuest::Empty()
{
	static const auto empty = std::make_shared<CharacterQuest>();
	return empty;
}

Shared<CharacterQuest> CharacterQuest::Create(const Quest &quest)
{
	auto created = std::make_shared<CharacterQuest>();
	created->dataId = quest.DataId();
	return created;
}

Quest *CharacterQuest::GetQuest() const
{
	return GameInstance::Quests().Find(dataId);
}

int CharacterQuest::GetProgress(ICharacterData &character, int taskIndex, bool &isTaskComplete) const
{
	// Cleared up front so that the early returns for an unknown quest, a bad index or an unhandled
	// task type report an incomplete task.
	isTaskComplete = false;
	const Quest *quest = GetQuest();
	if (!quest || taskIndex < 0 || taskIndex >= static_cast<int>(quest->tasks.size()))
		return 0;
	const QuestTask &task = quest->tasks[static_cast<std::size_t>(taskIndex)];
	int progress = 0, required = 0;
	switch (task.taskType)
	{
	case QuestTaskType::KillMonster:
		required = task.monsterCharacterAmount.amount;
		if (const MonsterCharacter *monster = task.monsterCharacterAmount.monster)
			progress = CountKillMonster(monster->DataId());
		break;
	case QuestTaskType::CollectItem:
		required = task.itemAmount.amount;
		if (const BaseItem *item = task.itemAmount.item)
			progress = CountNonEquipItems(character, item->DataId());
		break;
	default:
		return 0;
	}
	// Progress isn't capped: 12 kills for a task that needs 10 return 12 and complete it.
	isTaskComplete = progress >= required;
	return progress;
}

bool CharacterQuest::IsAllTasksDone(ICharacterData &character) const
{
	const Quest *quest = GetQuest();
	if (!quest)
		return false;
	// A known quest without tasks skips the loop and counts as done.
	for (int i = 0; i < static_cast<int>(quest->tasks.size()); ++i)
	{
		// Needs no initial value, because GetProgress sets it before any return.
		bool isTaskComplete;
		GetProgress(character, i, isTaskComplete);
		if (!isTaskComplete)
			return false;
	}
	return true;
}

int CharacterQuest::CountKillMonster(std::int32_t monsterDataId) const
{
	// Uses find because operator[] would insert an entry and isn't available in a const method.
	const auto found = killedMonsters.find(monsterDataId);
	return found == killedMonsters.end() ? 0 : found->second;
}

bool CharacterQuest::AddKillMonster(std::int32_t monsterDataId, int killCount)
{
	const Quest *quest = GetQuest();
	if (!quest || !quest->CacheKillMonsterIds().contains(monsterDataId))
		return false;
	// A monster's first kill creates its entry at 0, so adding 3 and then 2 gives 5.
	killedMonsters[monsterDataId] += killCount;
	return true;
}

bool CharacterQuest::AddKillMonster(const ICharacterData &monster, int killCount)
{
	return AddKillMonster(monster.DataId(), killCount);
}

void CharacterQuest::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterQuest::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
