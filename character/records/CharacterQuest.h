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

// A quest that a player has taken.
class CharacterQuest
{
public:
	std::int32_t dataId = 0;
	bool isComplete = false;                             // handed in
	std::map<std::int32_t, std::int32_t> killedMonsters; // by data id; at most 255 kinds travel

	static const Shared<CharacterQuest> &Empty(); // never written to
	static Shared<CharacterQuest> Create(const Quest &quest);

	Quest *GetQuest() const;

	// How far a task is, in kills or items. `isTaskComplete` tells whether that is enough.
	int GetProgress(ICharacterData &character, int taskIndex, bool &isTaskComplete) const;
	bool IsAllTasksDone(ICharacterData &character) const;

	int CountKillMonster(std::int32_t monsterDataId) const;
	// False for a monster that the quest doesn't ask for.
	bool AddKillMonster(std::int32_t monsterDataId, int killCount);
	bool AddKillMonster(const ICharacterData &monster, int killCount);

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterQuest &) const = default;
};

}
