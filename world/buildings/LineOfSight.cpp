#include "world/buildings/LineOfSight.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "entity/combat/CombatQueries.h"
#include "entity/combat/DamageableEntity.h"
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

Vector3 AimPoint(const BaseGameEntity &entity)
{
	constexpr float dropHeight = 0.3f;
	const auto *damageable = dynamic_cast<const DamageableEntity *>(&entity);
	return damageable ? damageable->OpponentAimTransform().Position() : entity.Position() + Up * dropHeight;
}

enum class OpenDoors
{
	Block,
	Ignore,
};

bool IsWalledOff(Vector3 from, Vector3 to, OpenDoors openDoors)
{
	if (IsGame2D() || from == to)
		return false;
	QueryHit hits[8];
	const int count = Application::Current().Get<PhysicsWorld>().RaycastAll(
		from, to - from, hits, Distance(from, to), GameInstance::Singleton()->buildingLayer.Mask(), Triggers::Ignore);
	return std::any_of(hits, hits + count,
					   [openDoors](const QueryHit &hit)
					   {
						   const BuildingEntity *building = BuildingMaterial::BuildingOf(*hit.Object());
						   const auto *door = building ? building->Get<DoorEntity>() : nullptr;
						   return IsStructure(building) && !(openDoors == OpenDoors::Ignore && door && door->IsOpen());
					   });
}

}

bool IsWalledOff(const DamageableEntity &attacker, const DamageableEntity &target)
{
	return !IsStructure(target.Get<BuildingEntity>()) &&
		   IsWalledOff(attacker.OpponentAimTransform().Position(), target.OpponentAimTransform().Position(),
					   OpenDoors::Block);
}

bool IsBehindWall(const BaseGameEntity &user, const BaseGameEntity &thing)
{
	constexpr float eyeHeight = 1.7f;
	// Over a low fence, the line between their heads is free.
	return !IsStructure(thing.Get<BuildingEntity>()) &&
		   IsWalledOff(AimPoint(user), AimPoint(thing), OpenDoors::Ignore) &&
		   IsWalledOff(user.Position() + Up * eyeHeight, thing.Position() + Up * eyeHeight, OpenDoors::Ignore);
}

bool IsInReach(const BaseGameEntity &user, const BaseGameEntity &thing, float distance)
{
	constexpr float lagTolerance = 5.0f; // metres that a rider covers before the server hears of it
	return Distance(user.Position(), thing.Position()) <= distance + lagTolerance && !IsBehindWall(user, thing);
}
}
