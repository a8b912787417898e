#include "core/maps/WarpPortalDatabase.h"

#include "core/contracts/EntityTemplates.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WarpPortal::Describe(ClassInfo<WarpPortal> &c)
{
	c.Fields<&WarpPortal::entityPrefab, &WarpPortal::position, &WarpPortal::warpPortalType, &WarpPortal::warpToMapInfo,
			 &WarpPortal::warpToPosition>();
}

void WarpPortals::Describe(ClassInfo<WarpPortals> &c)
{
	c.Fields<&WarpPortals::mapInfo, &WarpPortals::warpPortals>();
}

void WarpPortalDatabase::Describe(ClassInfo<WarpPortalDatabase> &c)
{
	c.Base<Asset>();
	c.Fields<&WarpPortalDatabase::maps>();
}

}
