#include "control/base/NearbyEntityDetector.h"

#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "entity/vehicles/VehicleEntity.h"
#include "world/buildings/BuildingEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

template <class Shape, class Body> Shape &AddTriggerVolume(SceneObject &object, float radius)
{
	Body &body = object.Add<Body>();
	body.SetKinematic(true);
	body.SetFrozen(Freeze::Everything);
	Shape &shape = object.Add<Shape>();
	shape.SetTrigger(true);
	shape.SetRadius(radius);
	return shape;
}

}

void NearbyEntityDetector::Describe(ClassInfo<NearbyEntityDetector> &c)
{
	c.Base<Component>();
}

// Scenery is never searched.
LayerMask NearbyEntityDetector::TriggerLayers() const
{
	const GameInstance &game = *GameInstance::Singleton();
	LayerMask layers = 0;
	if (findLootableEntity || findPlayer || findMonster || findNpc || findVehicle)
		layers |= game.characterLayer.Mask();
	if (findLootableEntity || findBuilding || findNpc) // a bed is an NPC and a building
		layers |= game.buildingLayer.Mask();
	if (findLootableEntity)
		layers |= game.harvestableLayer.Mask();
	if (findItemDrop)
		layers |= game.itemDropLayer.Mask();
	return layers;
}

void NearbyEntityDetector::OnTriggerEnter(const TriggerEvent &event)
{
	if (!event.object)
		return;
	// A part of a building, or a character's hit box, stands for its entity.
	auto *part = event.object->Get<IDamageableEntity>();
	if (BaseGameEntity *entity = part ? part->Entity() : event.object->Get<BaseGameEntity>())
		nearColliders.push_back({event.other, entity});
}

void NearbyEntityDetector::OnTriggerExit(const TriggerEvent &event)
{
	std::erase_if(nearColliders, [&](const NearCollider &near) { return near.collider == event.other; });
}

bool NearbyEntityDetector::Finds(BaseGameEntity &entity) const
{
	BasePlayerCharacterEntity *local = BasePlayerCharacterController::GetOwningCharacter();
	const auto finds = [&](DamageableEntity &found, bool isWanted, bool onlyAlive, bool toAttack)
	{ return isWanted && !(onlyAlive && found.IsDead()) && !(toAttack && !found.CanReceiveDamageFrom(local)); };
	auto *damageable = dynamic_cast<DamageableEntity *>(&entity);
	if (&entity == local)
		return false;
	if (findLootableEntity && damageable && damageable->useLootBag)
		return true;
	if (dynamic_cast<BasePlayerCharacterEntity *>(&entity))
		return finds(*damageable, findPlayer, findOnlyAlivePlayers, findPlayerToAttack);
	if (dynamic_cast<BaseMonsterCharacterEntity *>(&entity))
		return finds(*damageable, findMonster, findOnlyAliveMonsters, findMonsterToAttack);
	if (const auto *building = dynamic_cast<BuildingEntity *>(&entity))
		return finds(*damageable, findBuilding, findOnlyAliveBuildings, false) && !building->IsBuildMode() &&
			   (building->Activatable() || !findOnlyActivatableBuildings);
	return (findNpc && dynamic_cast<NpcEntity *>(&entity)) || (findVehicle && dynamic_cast<VehicleEntity *>(&entity)) ||
		   (findItemDrop && dynamic_cast<ItemDropEntity *>(&entity));
}

void NearbyEntityDetector::OnCreate()
{
	Self().SetLayer(Layers::IgnoreRaycasts);
}

void NearbyEntityDetector::OnStart()
{
	OnUpdate(); // the volume must not begin at the world's origin
	if (GameInstance::Singleton()->GetDimensionType() == DimensionType::Dimension2D)
		cacheCollider2D = &AddTriggerVolume<CircleCollider2D, RigidBody2D>(Self(), detectingRadius);
	else
		cacheCollider = &AddTriggerVolume<SphereCollider, RigidBody>(Self(), detectingRadius);
}

void NearbyEntityDetector::OnUpdate()
{
	const BasePlayerCharacterEntity *local = BasePlayerCharacterController::GetOwningCharacter();
	if (!local)
		return;
	if (cacheCollider && cacheCollider->Radius() != detectingRadius)
		cacheCollider->SetRadius(detectingRadius);
	if (cacheCollider2D && cacheCollider2D->Radius() != detectingRadius)
		cacheCollider2D->SetRadius(detectingRadius);
	if (Position() != local->Position())
		SetPosition(local->Position());
}

}
