#include "world/npcs/NpcEntity.h"

#include "core/contracts/BaseNpcDialog.h"
#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NpcEntity::Describe(ClassInfo<NpcEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Field("startDialog", &NpcEntity::startDialog);
	c.Field("graph", &NpcEntity::graph);
	c.Field("uiElementTransform", &NpcEntity::uiElementTransform);
	c.Field("miniMapElementContainer", &NpcEntity::miniMapElementContainer);
	c.Field("isBuilding", &NpcEntity::isBuilding);
}

std::string NpcEntity::Title() const
{
	const std::string key = BaseGameEntity::Title();
	return LanguageManager::GetText(key, key);
}

BaseNpcDialog *NpcEntity::StartDialog() const
{
	const auto dialogs = graph ? graph->GetDialogs() : std::vector<BaseNpcDialog *>();
	return dialogs.empty() ? startDialog : dialogs.front();
}

void NpcEntity::InstantiateUI(const SceneObject *prefab)
{
	if (!prefab)
		return;
	if (uiNpcEntity)
		uiNpcEntity->Destroy();
	uiNpcEntity = &Instantiate(*prefab, {.parent = &UIElementTransform()});
	uiNpcEntity->SetLocalPosition(Zero);
}

void NpcEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	if (const GameInstance *game = CurrentGameInstance())
	{
		Self().SetTag(game->npcTag);
		Self().SetLayer(game->characterLayer);
	}
}

void NpcEntity::SetupNetwork(NetworkSetup &net)
{
	BaseGameEntity::SetupNetwork(net);
	const GameInstance *game = CurrentGameInstance();
	if (!game || !IsClient())
		return;
	SceneObject &anchor = MiniMapElementContainer();
	for (const SceneObject *prefab : game->npcMiniMapObjects)
		if (prefab)
			Instantiate(*prefab, {.parent = &anchor, .position = anchor.Position(), .rotation = anchor.Rotation()});
	InstantiateUI(game->npcUI);
}

}
