#include "world/buildings/StorageEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void StorageEntity::Describe(ClassInfo<StorageEntity> &c)
{
	c.Base<BuildingEntity>();
	c.Field("storage", &StorageEntity::storage);
	c.Field("lockable", &StorageEntity::lockable);
	c.Field("canUseByEveryone", &StorageEntity::canUseByEveryone);
}

}
