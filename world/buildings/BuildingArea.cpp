#include "world/buildings/BuildingArea.h"

#include "engine/core/object/Describe.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

void BuildingArea::Describe(ClassInfo<BuildingArea> &c)
{
	c.Base<Component>();
	c.Field("entity", &BuildingArea::entity);
	c.MainField("buildingType", &BuildingArea::buildingType);
	c.Field("snapBuildingObject", &BuildingArea::snapBuildingObject);
	c.Field("marker", &BuildingArea::marker);
}

BaseGameEntity *BuildingArea::Entity()
{
	return entity.Get();
}

void BuildingArea::OnStart()
{
	if (!entity)
		entity = GetInParents<BuildingEntity>();
}

}
