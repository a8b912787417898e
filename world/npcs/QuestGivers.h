#pragma once

#include <optional>

namespace Talvaro
{

class BaseMapInfo;
class IPlayerCharacterData;
class Quest;
struct Npc;

// Look-ups in the NPC database, which every peer has, also for the maps that it is not on.

// The first NPC whose dialogs lead to the quest, or null.
const Npc *FindQuestGiver(const Quest &quest);
// Whether the conditions of its giver's menus hide the quest from the player.
bool IsQuestLocked(const Quest &quest, IPlayerCharacterData &player);

struct QuestOffer
{
	const Quest *quest = nullptr;
	const Npc *npc = nullptr;
	const BaseMapInfo *map = nullptr;
};
// The first quest that the player could accept now. A repeatable one comes only when there is nothing else to do.
std::optional<QuestOffer> FindQuestOffer(IPlayerCharacterData &player);

}
