/*
 * Searches the NPC database by following each NPC's dialogs from its start dialog. With a player,
 * the search yields the quests that the menus offer them; with null, it is not tied to any player.
 * IsQuestLocked compares the two results, and FindQuestOffer relies on the first.
 */
#include "world/npcs/QuestGivers.h"

#include <algorithm>

#include "character/records/CharacterQuest.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Quest.h"
#include "core/game/GameInstance.h"
#include "core/maps/NpcDatabase.h"
#include "world/npcs/NpcDialog.h"

namespace Talvaro
{

namespace
{

std::vector<Quest *> QuestsOf(const Npc &npc, IPlayerCharacterData *player)
{
	return NpcDialog::FindQuestFromDialog(npc.graph ? npc.graph->StartDialog(npc.startDialog) : npc.startDialog,
										  player);
}

}

const Npc *FindQuestGiver(const Quest &quest)
{
	for (const auto &[mapId, npcs] : GameInstance::MapNpcs())
		for (const Npc &npc : npcs)
			if (std::ranges::count(QuestsOf(npc, nullptr), &quest) > 0)
				return &npc;
	return nullptr;
}

bool IsQuestLocked(const Quest &quest, IPlayerCharacterData &player)
{
	const Npc *giver = FindQuestGiver(quest);
	// A quest that no NPC gives does not count as locked.
	return giver && std::ranges::count(QuestsOf(*giver, &player), &quest) == 0;
}

std::optional<QuestOffer> FindQuestOffer(IPlayerCharacterData &player)
{
	std::optional<QuestOffer> repeatable;
	for (const auto &[mapId, npcs] : GameInstance::MapNpcs())
		for (const Npc &npc : npcs)
			for (const Quest *quest : QuestsOf(npc, &player))
			{
				// Skips quests under way and completed ones whose record is kept.
				if (IndexOfQuest(player, quest->DataId()) >= 0)
					continue;
				const QuestOffer offer{quest, &npc, GameInstance::MapInfos().Find(mapId)};
				if (!quest->canRepeat)
					return offer;
				// Keeps the first repeatable one and searches on, as a quest that cannot be
				// repeated wins.
				repeatable = repeatable.value_or(offer);
			}
	// A record whose quest cannot be found does not keep the player busy.
	const bool isBusy = std::ranges::any_of(player.Quests(), [](const Shared<CharacterQuest> &quest)
											{ return quest->GetQuest() && !quest->isComplete; });
	return isBusy ? std::nullopt : repeatable;
}

}
