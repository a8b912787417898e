#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/contracts/IEntityMovement.h"
#include "core/rules/AmountMap.h"
#include "engine/core/object/Object.h"

// Interfaces of the entities whose templates game data references. The simulation library implements them.
namespace Talvaro
{

class CharacterItem;
class ICharacterEntity;
class IGameEntity;
class VehicleType;
struct VehicleSeat;
enum class BuffType : std::uint8_t;

class IBuildingEntity
{
public:
	virtual ~IBuildingEntity() = default;
	// Stored in the template; identifies the building type in save files.
	virtual int DataId() const = 0;
	virtual std::string Title() const = 0;
	virtual bool IsDestroyedBuilding() const = 0;
	virtual void PrepareRelatesData() {}
	virtual void ApplyBuff(int dataId, BuffType type, std::int16_t level, IGameEntity *applier) = 0;
};

// A rideable entity with numbered seats; seat 0 is the driver's.
class IVehicleEntity : public virtual IEntityMovement
{
public:
	virtual VehicleType *GetVehicleType() const = 0;
	virtual const std::vector<VehicleSeat> &Seats() const = 0;
	virtual bool HasDriver() const = 0;
	virtual bool IsAttackable(std::uint8_t seatIndex) const = 0; // from this seat
	virtual bool IsSeatAvailable(std::uint8_t seatIndex) const = 0;
	virtual std::optional<std::uint8_t> GetAvailableSeat() const = 0; // the lowest free index
	// Whether it is destroyed when its driver exits even if it is part of the scene.
	virtual bool IsDestroyWhenDriverExit() const { return false; }

	// Server.
	virtual void SetPassenger(std::uint8_t seatIndex, BaseGameEntity &passenger) = 0;
	virtual bool RemovePassenger(std::uint8_t seatIndex) = 0;
};

// Pooled area effects. They last `duration` seconds and apply their damage or buff every `applyDuration` seconds.
class IAreaDamageEntity
{
public:
	virtual ~IAreaDamageEntity() = default;
	virtual void Setup(ICharacterEntity &attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill &skill, std::int16_t skillLevel, float duration, float applyDuration) = 0;
};

class IAreaBuffEntity
{
public:
	virtual ~IAreaBuffEntity() = default;
	virtual void Setup(ICharacterEntity &buffApplier, BaseSkill &skill, std::int16_t skillLevel, float duration,
					   float applyDuration) = 0;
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
