#pragma once

#include "core/contracts/EntityTemplates.h"
#include "engine/core/async/Routine.h"
#include "engine/net/replication/SyncList.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

class BaseNpcDialog;
class BaseNpcDialogGraph;
class IPlayerCharacterData;
class NpcQuestIndicator;

// A non-fighting character that players talk to. The NPC database places it, with its title and dialogs.
class NpcEntity : public BaseGameEntity, public INpcEntity
{
public:
	static void Describe(ClassInfo<NpcEntity> &c);

	// Template values.
	BaseNpcDialog *startDialog = nullptr; // used when there is no graph
	BaseNpcDialogGraph *graph = nullptr;
	Ref<SceneObject> uiElementTransform, miniMapElementContainer; // default: the entity's own transform
	Ref<SceneObject> questIndicatorContainer; // default: its child of that name, else the nameplate's anchor
	bool isBuilding = false;                  // part of a building: uses the second dialog window

	// The replicated title is also its text key, so that each player reads it in their own language.
	std::string Title() const override;
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override; // talks to them
	BaseNpcDialog *StartDialog() const;
	SceneObject &UIElementTransform() const { return uiElementTransform ? *uiElementTransform : Self(); }
	SceneObject &MiniMapElementContainer() const { return miniMapElementContainer ? *miniMapElementContainer : Self(); }

	void SetupQuestIds(); // server
	// One of its quests is not completed yet; one that is under way counts too.
	bool HaveNewQuests(IPlayerCharacterData *player) const;
	bool HaveInProgressQuests(IPlayerCharacterData *player) const;
	bool HaveDoneQuests(IPlayerCharacterData *player) const; // in progress, with all tasks done

	// Replaces the nameplate. The copy finds its NPC among its parents.
	void InstantiateUI(const SceneObject *prefab);
	void InstantiateQuestIndicator();

protected:
	void EntityAwake() override;
	void EntityStart() override;
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;

private:
	Routine InstantiateQuestIndicatorLater();

	SyncList<std::int32_t> questIds; // server to all clients

	// Client.
	Ref<SceneObject> uiNpcEntity;
	Ref<NpcQuestIndicator> questIndicator;
};

}
