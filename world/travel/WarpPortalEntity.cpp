#include "world/travel/WarpPortalEntity.h"

#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void WarpPortalEntity::Describe(ClassInfo<WarpPortalEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Fields<&WarpPortalEntity::warpSignals, &WarpPortalEntity::warpImmediatelyWhenEnter, &WarpPortalEntity::type,
			 &WarpPortalEntity::mapInfo, &WarpPortalEntity::position>();
}

void WarpPortalEntity::EnterWarp(BasePlayerCharacterEntity &player)
{
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->WarpCharacter(type, player, mapInfo ? mapInfo->Id() : std::string(), position);
}

const BaseMapInfo *WarpPortalEntity::Destination() const
{
	const BaseMapInfo *map = BaseGameNetworkManager::CurrentMapInfo();
	if (mapInfo || !map)
		return mapInfo;
	constexpr float tolerance = 0.1f; // metres
	for (const WarpPortal &entry : GameInstance::MapWarpPortals().Find(map->Id()))
		if (Distance(entry.position, Position()) < tolerance)
			return entry.warpToMapInfo;
	return nullptr;
}

void WarpPortalEntity::OnTriggerEnter(const TriggerEvent &event)
{
	BasePlayerCharacterEntity *player = PlayerOf(event);
	if (!player)
		return;
	if (warpImmediatelyWhenEnter)
	{
		if (IsServer())
			EnterWarp(*player);
		return;
	}
	player->EnterPortal(*this);
	if (player->IsOwnerClient())
		ShowSignals(true);
}

void WarpPortalEntity::OnTriggerExit(const TriggerEvent &event)
{
	BasePlayerCharacterEntity *player = PlayerOf(event);
	if (!player)
		return;
	player->ExitPortal(*this);
	if (player->IsOwnerClient())
		ShowSignals(false);
}

LayerMask WarpPortalEntity::TriggerLayers() const
{
	const GameInstance *game = CurrentGameInstance();
	return game ? game->characterLayer.Mask() : AllLayers;
}

void WarpPortalEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	ShowSignals(false);
}

BasePlayerCharacterEntity *WarpPortalEntity::PlayerOf(const TriggerEvent &event) const
{
	const GameInstance *game = CurrentGameInstance();
	const SceneObject *object = event.object;
	if (!game || !object || object->Tag() != static_cast<const std::string &>(game->playerTag))
		return nullptr;
	return object->Get<BasePlayerCharacterEntity>();
}

void WarpPortalEntity::ShowSignals(bool isShown)
{
	for (SceneObject *signal : warpSignals)
		if (signal)
			signal->SetActive(isShown);
}

}
