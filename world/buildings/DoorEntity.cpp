#include "world/buildings/DoorEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void DoorEntity::Describe(ClassInfo<DoorEntity> &c)
{
	c.Base<BuildingEntity>();
	c.Field("lockable", &DoorEntity::lockable);
	c.Event("onInitialOpen", &DoorEntity::onInitialOpen);
	c.Event("onInitialClose", &DoorEntity::onInitialClose);
	c.Event("onOpen", &DoorEntity::onOpen);
	c.Event("onClose", &DoorEntity::onClose);
}

void DoorEntity::SetupNetElements(NetworkSetup &net)
{
	BuildingEntity::SetupNetElements(net);
	net.Field(isOpen, {.channel = Channel::Reliable});
	isOpen.onChange.Add(this, &DoorEntity::OnIsOpenChange);
}

void DoorEntity::OnIsOpenChange(bool isInitial, const bool &value)
{
	if (isInitial)
		(value ? onInitialOpen : onInitialClose)();
	else
		(value ? onOpen : onClose)();
}

}
