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

// A place on a vehicle; the first one is the driver's.
struct VehicleSeat
{
	Ref<SceneObject> passengingTransform; // where the rider sits
	Ref<SceneObject> exitTransform;       // where the rider gets off, if not beside it
	bool canAttack = false;
	bool canUseSkill = false;
	VehicleSeatCameraTarget cameraTarget = VehicleSeatCameraTarget::Vehicle;

	static const VehicleSeat Empty;
	static void Describe(ClassInfo<VehicleSeat> &c);
};

inline const VehicleSeat VehicleSeat::Empty;

}
