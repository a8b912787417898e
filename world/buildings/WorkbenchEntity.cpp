#include "world/buildings/WorkbenchEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WorkbenchEntity::Describe(ClassInfo<WorkbenchEntity> &c)
{
	c.Base<BuildingEntity>();
}

}
