#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/contracts/IEntityMovement.h"
#include "core/rules/AmountMap.h"
#include "engine/core/object/Object.h"

// What game data needs of the entity templates that it names. The entities of the world fill these in.
namespace Talvaro
{

class CharacterItem;
class ICharacterEntity;
class IGameEntity;
class SceneObject;
class VehicleType;
struct VehicleSeat;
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

// Something with numbered seats that others ride; seat 0 is the driver's.
class IVehicleEntity : public virtual IEntityMovement
{
public:
	virtual VehicleType *GetVehicleType() const = 0;
	virtual const std::vector<VehicleSeat> &Seats() const = 0;
	virtual bool HasDriver() const = 0;
	virtual bool IsAttackable(std::uint8_t seatIndex) const = 0; // from this seat
	virtual bool IsSeatAvailable(std::uint8_t seatIndex) const = 0;
	virtual std::optional<std::uint8_t> GetAvailableSeat() const = 0; // the lowest free one

	// Server.
	virtual void SetPassenger(std::uint8_t seatIndex, BaseGameEntity &passenger) = 0;
	virtual bool RemovePassenger(std::uint8_t seatIndex) = 0;
};

// Harm or help that stays at a place for a while: `duration` seconds, acting every `applyDuration` seconds. Copies come
// from the pool.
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
