/*
 * Puts an NPC into the world: it can be talked to, offers quests and carries its own interface
 * objects. The server collects the ids of the quests that can be reached from the start dialog
 * into a networked list, and the Have methods compare this list with one player's records.
 * EntityStart registers the dialogs, while SetupNetwork creates the minimap objects and the
 * interface on clients and schedules the quest indicator.
 */
#include "world/npcs/NpcEntity.h"

#include <algorithm>

#include "character/records/CharacterQuest.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Quest.h"
#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/NpcQuestIndicator.h"
#include "world/npcs/PlayerNpc.h"
#include "world/npcs/QuestGivers.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

constexpr float questIndicatorDelay = 5.0f; // seconds after the spawn
constexpr std::string_view questIndicatorContainerName = "QuestIndicatorContainer";

// Also null if the record's quest cannot be resolved, so callers treat such a record as if the
// player had none.
const CharacterQuest *FindQuestRecord(IPlayerCharacterData &player, std::int32_t questId)
{
	const int index = IndexOfQuest(player, questId);
	return index >= 0 && player.Quests()[index]->GetQuest() ? player.Quests()[index].get() : nullptr;
}

}

void NpcEntity::Describe(ClassInfo<NpcEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Fields<&NpcEntity::startDialog, &NpcEntity::graph, &NpcEntity::uiElementTransform,
			 &NpcEntity::miniMapElementContainer, &NpcEntity::questIndicatorContainer, &NpcEntity::isBuilding>();
}

std::string NpcEntity::Title() const
{
	const std::string key = BaseGameEntity::Title();
	return LanguageManager::GetText(key, key);
}

std::optional<Usage> NpcEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	return Usage{.action = isBuilding ? "UI_HUD_USE" : "UI_HUD_TALK", // a bed, for example
				 .reach = player.CurrentGameInstance()->conversationDistance,
				 .isPartner = true};
}

void NpcEntity::Use(BasePlayerCharacterEntity &player)
{
	player.Npc().RequestNpcActivate(GetObjectId());
}

BaseNpcDialog *NpcEntity::StartDialog() const
{
	// The graph takes precedence, and startDialog is what it falls back on when it has no nodes.
	// The result is null if the graph's first node is a note.
	return graph ? graph->StartDialog(startDialog) : startDialog;
}

void NpcEntity::SetupQuestIds()
{
	// Only the server fills the list, because it is registered as a network element.
	if (!IsServer())
		return;
	std::vector<std::int32_t> found;
	for (const Quest *quest : NpcDialog::FindQuestFromDialog(StartDialog()))
		found.push_back(quest->DataId());
	// This runs from both EntityStart and SetupNetwork. Leaving an equal list alone avoids
	// clearing and refilling networked data for nothing.
	if (std::ranges::equal(found, questIds))
		return;
	questIds.Clear();
	for (const std::int32_t id : found)
		questIds.Add(id);
}

bool NpcEntity::HaveNewQuests(IPlayerCharacterData *player) const
{
	return player && std::ranges::any_of(questIds,
										 [&](std::int32_t id)
										 {
											 // A record settles the answer by itself. Only without
											 // one does it matter whether the quest is locked for
											 // the player.
											 if (const CharacterQuest *record = FindQuestRecord(*player, id))
												 return !record->isComplete;
											 const Quest *quest = GameInstance::Quests().Find(id);
											 return !quest || !IsQuestLocked(*quest, *player);
										 });
}

bool NpcEntity::HaveInProgressQuests(IPlayerCharacterData *player) const
{
	return player && std::ranges::any_of(questIds,
										 [&](std::int32_t id)
										 {
											 const CharacterQuest *record = FindQuestRecord(*player, id);
											 // This includes quests whose tasks are all done but
											 // which are not completed yet, so HaveDoneQuests can
											 // be true at the same time.
											 return record && !record->isComplete;
										 });
}

bool NpcEntity::HaveDoneQuests(IPlayerCharacterData *player) const
{
	return player && std::ranges::any_of(questIds,
										 [&](std::int32_t id)
										 {
											 const CharacterQuest *record = FindQuestRecord(*player, id);
											 // Done means ready to be completed: once the quest is
											 // complete, it no longer counts.
											 return record && !record->isComplete && record->IsAllTasksDone(*player);
										 });
}

void NpcEntity::InstantiateUI(const SceneObject *prefab)
{
	if (!prefab)
		return;
	// Replaces the object from an earlier call, so that calling again does not stack two of them.
	if (uiNpcEntity)
		uiNpcEntity->Destroy();
	uiNpcEntity = &Instantiate(*prefab, {.parent = &UIElementTransform()});
	uiNpcEntity->SetLocalPosition(Zero);
}

void NpcEntity::InstantiateQuestIndicator()
{
	const GameInstance *game = CurrentGameInstance();
	if (!game || !game->npcQuestIndicator)
		return;
	if (questIndicator)
		questIndicator->Self().Destroy();
	// Never searched in the whole scene, where it would find another NPC's container.
	if (!questIndicatorContainer)
		questIndicatorContainer = Self().FindDescendant(questIndicatorContainerName);
	// Without a container of its own, the indicator hangs on the same transform as the NPC's
	// interface.
	SceneObject &object =
		Instantiate(*game->npcQuestIndicator,
					{.parent = questIndicatorContainer ? questIndicatorContainer.Get() : &UIElementTransform()});
	object.SetLocalPosition(Zero);
	// The prefab need not bring the component, as it is added if absent. The indicator is told its
	// NPC only here, after it was created.
	questIndicator = &object.GetOrAdd<NpcQuestIndicator>();
	questIndicator->npcEntity = this;
}

void NpcEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	if (const GameInstance *game = CurrentGameInstance())
	{
		Self().SetTag(game->npcTag);
		Self().SetLayer(isBuilding ? game->buildingLayer : game->characterLayer);
	}
}

void NpcEntity::EntityStart()
{
	BaseGameEntity::EntityStart();
	// The whole graph is registered, not just its start. GetDialogs also names the dialogs, so it
	// comes before the start dialog is added by itself.
	if (graph)
		GameInstance::AddNpcDialogs(graph->GetDialogs());
	GameInstance::AddNpcDialogs({StartDialog()});
	SetupQuestIds();
}

void NpcEntity::SetupNetElements(NetworkSetup &net)
{
	BaseGameEntity::SetupNetElements(net);
	net.List(questIds);
}

void NpcEntity::SetupNetwork(NetworkSetup &net)
{
	BaseGameEntity::SetupNetwork(net);
	SetupQuestIds();
	const GameInstance *game = CurrentGameInstance();
	// Everything below is only for display, so a server that is not also a client creates none of
	// it.
	if (!game || !IsClient())
		return;
	SceneObject &anchor = MiniMapElementContainer();
	// Null entries are skipped. The objects start at the anchor's position and rotation and stay
	// attached to it.
	for (const SceneObject *prefab : game->npcMiniMapObjects)
		if (prefab)
			Instantiate(*prefab, {.parent = &anchor, .position = anchor.Position(), .rotation = anchor.Rotation()});
	InstantiateUI(game->npcUI);
	if (game->npcQuestIndicator)
		InstantiateQuestIndicatorLater();
}

Routine NpcEntity::InstantiateQuestIndicatorLater()
{
	// The wait is 5 seconds. InstantiateQuestIndicator tests the game instance and the prefab
	// again, since they were checked before the wait.
	co_await Seconds{questIndicatorDelay};
	InstantiateQuestIndicator();
}
}
