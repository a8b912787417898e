#pragma once

#include <map>

#include "core/contracts/EntityTemplates.h"
#include "core/language/Language.h"
#include "engine/net/replication/SyncList.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

enum class VehicleMoveSpeedType : std::uint8_t
{
	FixedMovedSpeed,
	BasedOnDriverMoveSpeed,
};

// An entity with seats, steered by the passenger in seat 0. The driver's client owns the vehicle while they are seated;
// without a driver its movement is server-authoritative.
class VehicleEntity : public BaseGameEntity, public virtual IVehicleEntity
{
public:
	static void Describe(ClassInfo<VehicleEntity> &c);

	// Template values.
	std::string title;
	std::vector<LanguageData> titles;
	VehicleType *vehicleType = nullptr;
	VehicleMoveSpeedType moveSpeedType = VehicleMoveSpeedType::FixedMovedSpeed;
	float moveSpeed = 5.0f;
	float driverMoveSpeedRate = 1.5f;
	std::vector<VehicleSeat> seats;
	Ref<SceneObject> parkedObstacle; // active without a driver: in motion, it would sweep people along

	// Set by the pen (woori) that keeps the vehicle. It returns there when its driver exits, and is not destroyed.
	std::string ownerBuildingID;
	SyncField<bool> isInWoori; // synced, since a LAN guest saves their own character and its mount

	std::string Title() const override { return Language::GetText(titles, title); }
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override; // boards it
	VehicleType *GetVehicleType() const override { return vehicleType; }
	const std::vector<VehicleSeat> &Seats() const override { return seats; }
	bool HasDriver() const override { return Passenger(0) != nullptr; }
	bool IsAttackable(std::uint8_t seatIndex) const override;
	bool IsSeatAvailable(std::uint8_t seatIndex) const override;
	std::optional<std::uint8_t> GetAvailableSeat() const override;
	void SetPassenger(std::uint8_t seatIndex, BaseGameEntity &passenger) override;
	bool RemovePassenger(std::uint8_t seatIndex) override;
	// The passenger in the seat. Null when the seat is free or the passenger has not spawned on this peer yet.
	BaseGameEntity *Passenger(std::uint8_t seatIndex) const;

	float GetMoveSpeed() const override;
	float MaxMoveSpeed() const override;
	bool CanMove() const override;
	void ReturnToSpawn() { Teleport(spawnPosition); } // server

protected:
	void EntityAwake() override;
	void EntityUpdate() override;
	void SetupNetwork(NetworkSetup &net) override;
	void OnNetworkDestroy(DestroyReason reason) override; // server: the passengers exit

private:
	// The driver, on the owning client or on the server of a server-authoritative vehicle; null on other peers.
	const BaseGameEntity *LocalDriver() const;

	SyncList<std::uint32_t> syncPassengerIds;                       // by seat; 0: free
	mutable std::map<std::uint8_t, Ref<BaseGameEntity>> passengers; // cached lookups of the ids
	MovementSecure defaultMovementSecure{};
	Vector3 spawnPosition = Zero; // server
};

// A vehicle that is spawned for its rider by an item or a skill.
class MountEntity : public VehicleEntity
{
public:
	static void Describe(ClassInfo<MountEntity> &c);
};

bool IsDriver(const IVehicleEntity *vehicle, std::uint8_t seatIndex);
// True for the driver's seat of a vehicle spawned at run time: it is destroyed when the driver exits.
bool IsDestroyWhenExit(IVehicleEntity *vehicle, std::uint8_t seatIndex);

}
