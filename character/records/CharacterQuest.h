#pragma once

#include <cstdint>
#include <map>

#include "character/records/Shared.h"

namespace Talvaro
{

class ICharacterData;
class NetReader;
class NetWriter;
class Quest;

// A quest that the player has accepted.
class CharacterQuest
{
public:
	std::int32_t dataId = 0;
	bool isComplete = false;                             // turned in
	std::map<std::int32_t, std::int32_t> killedMonsters; // by monster data id; at most 255 are serialized

	static const Shared<CharacterQuest> &Empty(); // sentinel; must not be modified
	static Shared<CharacterQuest> Create(const Quest &quest);

	Quest *GetQuest() const;

	// A task's progress in kills or items. `isTaskComplete` is set if it meets the requirement.
	int GetProgress(ICharacterData &character, int taskIndex, bool &isTaskComplete) const;
	bool IsAllTasksDone(ICharacterData &character) const;

	int CountKillMonster(std::int32_t monsterDataId) const;
	// Returns false if the quest has no kill task for this monster.
	bool AddKillMonster(std::int32_t monsterDataId, int killCount);
	bool AddKillMonster(const ICharacterData &monster, int killCount);

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterQuest &) const = default;
};

}
