#include "world/buildings/StorageEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void StorageEntity::Describe(ClassInfo<StorageEntity> &c)
{
	c.Base<BuildingEntity>();
	c.Field("lockable", &StorageEntity::lockable);
}

}
