#pragma once

#include <map>

#include "core/game/EntityTemplates.h"
#include "engine/net/replication/SyncList.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

enum class VehicleMoveSpeedType : std::uint8_t
{
	FixedMovedSpeed,
	BasedOnDriverMoveSpeed,
};

// Something with seats that moves as its driver wants: the driver's client owns it while he sits. Without a driver the
// server alone moves it.
class VehicleEntity : public BaseGameEntity, public virtual IVehicleEntity
{
public:
	static void Describe(ClassInfo<VehicleEntity> &c);

	// Template values.
	VehicleType *vehicleType = nullptr;
	VehicleMoveSpeedType moveSpeedType = VehicleMoveSpeedType::FixedMovedSpeed;
	float moveSpeed = 5.0f;
	float driverMoveSpeedRate = 1.5f;
	std::vector<VehicleSeat> seats;

	// Set by the building that keeps it: such a vehicle goes back there and is never destroyed.
	std::string ownerBuildingID;
	bool isInWoori = false;
	// Server: raised when the driver exits while isInWoori is set. The pen subscribes and teleports the vehicle back.
	Event<> onReturnToPen;

	VehicleType *GetVehicleType() const override { return vehicleType; }
	const std::vector<VehicleSeat> &Seats() const override { return seats; }
	bool HasDriver() const override { return Passenger(0) != nullptr; }
	bool IsAttackable(std::uint8_t seatIndex) const override;
	bool IsSeatAvailable(std::uint8_t seatIndex) const override;
	std::optional<std::uint8_t> GetAvailableSeat() const override;
	void SetPassenger(std::uint8_t seatIndex, BaseGameEntity &passenger) override;
	bool RemovePassenger(std::uint8_t seatIndex) override;
	// Who sits there, or none; also while he has not reached this peer.
	BaseGameEntity *Passenger(std::uint8_t seatIndex) const;

	float GetMoveSpeed() const override;
	bool CanMove() const override;

protected:
	void EntityAwake() override;
	void EntityUpdate() override;
	void SetupNetwork(NetworkSetup &net) override;

private:
	// The driver where the vehicle is moved: his own client, or the server for one that only the server moves.
	const BaseGameEntity *DriverHere() const;

	SyncList<std::uint32_t> syncPassengerIds;                       // by seat; 0: free
	mutable std::map<std::uint8_t, Ref<BaseGameEntity>> passengers; // as this peer has found them
	MovementSecure defaultMovementSecure{};
};

// A vehicle that comes with its rider.
class MountEntity : public VehicleEntity
{
public:
	static void Describe(ClassInfo<MountEntity> &c);
};

bool IsDriver(const IVehicleEntity *vehicle, std::uint8_t seatIndex);
// Vehicles made at run time go with their driver.
bool IsDestroyWhenExit(IVehicleEntity *vehicle, std::uint8_t seatIndex);

}
