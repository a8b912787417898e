#include "world/buildings/DoorEntity.h"

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void DoorEntity::Describe(ClassInfo<DoorEntity> &c)
{
	c.Base<BuildingEntity>();
	c.Fields<&DoorEntity::lockable, &DoorEntity::onInitialOpen, &DoorEntity::onInitialClose, &DoorEntity::onOpen,
			 &DoorEntity::onClose>();
}

std::optional<Usage> DoorEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	std::optional<Usage> usage = BuildingEntity::TryGetUsage(player);
	if (usage && IsInFront(player) == wasPlayerInFront) // whoever has gone through since has seen it open
		usage->since = switchTime;
	return usage;
}

bool DoorEntity::IsInFront(const BasePlayerCharacterEntity &player) const
{
	return dot(player.Position() - Position(), Self().Forward()) > 0.0f;
}

void DoorEntity::Use(BasePlayerCharacterEntity &player)
{
	if (isOpen)
		player.Building().RequestCloseDoor(GetObjectId());
	else
		RequestWithLockCode(player, [](BasePlayerCharacterEntity &opener, ObjectId id, const std::string &code)
							{ opener.Building().RequestOpenDoor(id, code); });
}

void DoorEntity::SetIsOpen(bool value)
{
	if (isOpen && !value)
		closedTime = App().clock.UnscaledTime();
	isOpen = value;
}

void DoorEntity::EntityStart()
{
	BuildingEntity::EntityStart();
	if (!isOpen && !IsBuildMode())
		onInitialClose();
}

void DoorEntity::SetupNetElements(NetworkSetup &net)
{
	BuildingEntity::SetupNetElements(net);
	net.Field(isOpen, {.channel = Channel::Reliable});
	RaiseOnSwitch(isOpen, onInitialOpen, onOpen, onClose);
	isOpen.onChange.Add(this, [this](bool, bool) { OnSwitched(); });
}

void DoorEntity::OnSwitched()
{
	const BasePlayerCharacterEntity *player = BaseGameNetworkManager::OwningCharacter();
	wasPlayerInFront = player && IsInFront(*player);
	switchTime = App().clock.UnscaledTime();
}

}
