#pragma once

#include <cstdint>
#include <string>

#include "engine/core/Object.h"

// What game data needs of the entity templates that it names. The entities of the world fill these in.
namespace Talvaro
{

class IGameEntity;
class SceneObject;
class VehicleType;
enum class BuffType : std::uint8_t;

class IBuildingEntity
{
public:
	virtual ~IBuildingEntity() = default;
	// Stored in the template; save files know the building by it.
	virtual int DataId() const = 0;
	virtual std::string Title() const = 0;
	virtual bool IsDestroyedBuilding() const = 0;
	virtual void PrepareRelatesData() {}
	virtual void ApplyBuff(int dataId, BuffType type, std::int16_t level, IGameEntity *applier) {}
};

class IVehicleEntity
{
public:
	virtual ~IVehicleEntity() = default;
	virtual Talvaro::VehicleType *VehicleType() const = 0;
};

class IWarpPortalEntity
{
public:
	virtual ~IWarpPortalEntity() = default;
};

class INpcEntity
{
public:
	virtual ~INpcEntity() = default;
};

}
