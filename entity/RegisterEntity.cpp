#include "entity/RegisterEntity.h"

#include "engine/core/Describe.h"
#include "entity/FigureEntity.h"
#include "entity/MovementAdjustments.h"
#include "entity/NavMeshEntityMovement.h"
#include "entity/RigidBodyEntityMovement.h"
#include "entity/RigidBodyEntityMovement2D.h"
#include "entity/SafeArea.h"
#include "entity/ServerCharacter.h"
#include "entity/ShapeSurface.h"
#include "entity/VehicleEntity.h"
#include "entity/Wanderer.h"

namespace Talvaro
{

void RegisterEntity()
{
	RegisterClasses<FigureEntity, MountEntity, MovementColliderAdjustment, MovementTransformAdjustment,
					NavMeshEntityMovement, RigidBodyEntityMovement, RigidBodyEntityMovement2D, SafeArea,
					ServerCharacter, ShapeSurface, VehicleEntity, Wanderer>();
}

}
