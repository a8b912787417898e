#include "ui/game/npc/UINpc.h"

#include "engine/core/scene/Application.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UINpc::Describe(ClassInfo<UINpc> &c)
{
	c.Base<Component>();
	c.Fields<&UINpc::button>();
	c.Methods<&UINpc::CallNPC>();
}

void UINpc::CallNPC()
{
	FindNpc();
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter(); player && targetNpc)
		player->Npc().RequestNpcActivate(targetNpc->GetObjectId());
}

void UINpc::FindNpc()
{
	const SceneObject *object = App().scenes.Find("Npc01");
	targetNpc = object ? object->Get<NpcEntity>() : nullptr;
	SetActive(button, targetNpc != nullptr);
}
}
