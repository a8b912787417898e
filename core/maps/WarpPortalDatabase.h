#pragma once

#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class BaseMapInfo;
class IWarpPortalEntity;

enum class WarpPortalType : std::uint8_t
{
	Default = 0,
	EnterInstance = 1, // warps to a new instance of the map
};

struct WarpPortal
{
	Ref<IWarpPortalEntity> entityPrefab; // template
	Vector3 position = Zero;
	WarpPortalType warpPortalType = WarpPortalType::Default;
	BaseMapInfo *warpToMapInfo = nullptr;
	Vector3 warpToPosition = Zero;
	static void Describe(ClassInfo<WarpPortal> &c);
};

// The portals of one map.
struct WarpPortals
{
	BaseMapInfo *mapInfo = nullptr;
	std::vector<WarpPortal> warpPortals;
	static void Describe(ClassInfo<WarpPortals> &c);
};

class WarpPortalDatabase : public Asset
{
public:
	static void Describe(ClassInfo<WarpPortalDatabase> &c);
	std::vector<WarpPortals> maps;
};

}
