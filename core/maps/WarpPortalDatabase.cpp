#include "core/maps/WarpPortalDatabase.h"

#include "core/contracts/EntityTemplates.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WarpPortal::Describe(ClassInfo<WarpPortal> &c)
{
	c.Field("entityPrefab", &WarpPortal::entityPrefab);
	c.Field("position", &WarpPortal::position);
	c.Field("warpPortalType", &WarpPortal::warpPortalType);
	c.Field("warpToMapInfo", &WarpPortal::warpToMapInfo);
	c.Field("warpToPosition", &WarpPortal::warpToPosition);
}

void WarpPortals::Describe(ClassInfo<WarpPortals> &c)
{
	c.Field("mapInfo", &WarpPortals::mapInfo);
	c.Field("warpPortals", &WarpPortals::warpPortals);
}

void WarpPortalDatabase::Describe(ClassInfo<WarpPortalDatabase> &c)
{
	c.Base<Asset>();
	c.Field("maps", &WarpPortalDatabase::maps);
}

}
