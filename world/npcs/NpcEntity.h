#pragma once

#include "core/contracts/EntityTemplates.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

class BaseNpcDialog;
class BaseNpcDialogGraph;

// A non-fighting character that players talk to. The NPC database places it, with its title and dialogs.
class NpcEntity : public BaseGameEntity, public INpcEntity
{
public:
	static void Describe(ClassInfo<NpcEntity> &c);

	// Template values.
	BaseNpcDialog *startDialog = nullptr; // used when there is no graph
	BaseNpcDialogGraph *graph = nullptr;
	Ref<SceneObject> uiElementTransform, miniMapElementContainer; // default: the entity's own transform
	bool isBuilding = false;                                      // part of a building: uses the second dialog window

	// The replicated title is also its text key, so that each player reads it in their own language.
	std::string Title() const override;
	BaseNpcDialog *StartDialog() const;
	SceneObject &UIElementTransform() const { return uiElementTransform ? *uiElementTransform : Self(); }
	SceneObject &MiniMapElementContainer() const { return miniMapElementContainer ? *miniMapElementContainer : Self(); }

	// Replaces the nameplate. The copy finds its NPC among its parents.
	void InstantiateUI(const SceneObject *prefab);

protected:
	void EntityAwake() override;
	void SetupNetwork(NetworkSetup &net) override;

private:
	Ref<SceneObject> uiNpcEntity;
};

}
