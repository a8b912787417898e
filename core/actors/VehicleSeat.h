#pragma once

#include <cstdint>

#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class SceneObject;

enum class VehicleSeatCameraTarget : std::uint8_t
{
	Vehicle = 0,
	Passenger = 1,
};

// A seat of a vehicle. The first seat is the driver's.
struct VehicleSeat
{
	Ref<SceneObject> passengingTransform; // attachment point of the passenger
	Ref<SceneObject> exitTransform;       // optional dismount point
	bool canAttack = false;
	bool canUseSkill = false;
	VehicleSeatCameraTarget cameraTarget = VehicleSeatCameraTarget::Vehicle;

	static const VehicleSeat Empty;
	static void Describe(ClassInfo<VehicleSeat> &c);
};

inline const VehicleSeat VehicleSeat::Empty;

}
