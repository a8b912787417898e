#include "world/buildings/LineOfSight.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "entity/combat/CombatQueries.h"
#include "world/buildings/BuildingMaterial.h"
#include "world/buildings/DoorEntity.h"

namespace Talvaro
{

namespace
{

bool IsStructure(const BuildingEntity *building)
{
	return building && (!building->Activatable() || building->Get<DoorEntity>());
}

}

bool IsWalledOff(const DamageableEntity &attacker, const DamageableEntity &target)
{
	const Vector3 from = attacker.OpponentAimTransform().Position();
	const Vector3 line = target.OpponentAimTransform().Position() - from;
	if (IsGame2D() || line == Zero || IsStructure(target.Get<BuildingEntity>()))
		return false;
	QueryHit hits[8];
	const int count = attacker.App().Get<PhysicsWorld>().RaycastAll(
		from, line, hits, Length(line), GameInstance::Singleton()->buildingLayer.Mask(), Triggers::Ignore);
	return std::any_of(hits, hits + count,
					   [](const QueryHit &hit) { return IsStructure(BuildingMaterial::BuildingOf(*hit.Object())); });
}

}
