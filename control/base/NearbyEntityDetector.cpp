#include "control/base/NearbyEntityDetector.h"

#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "entity/vehicles/VehicleEntity.h"
#include "world/buildings/BuildingEntity.h"
#include "world/buildings/BuildingMaterial.h"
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
	if (!event.object || excludeColliders.contains(event.other) || AddEntity(*event.object))
		return;
	excludeColliders.insert(event.other);
	if (excludeColliders.size() < nextPruneSize)
		return;
	std::erase_if(excludeColliders, [](const Ref<Collider> &collider) { return !collider; });
	nextPruneSize = excludeColliders.size() * 2 + 64;
}

bool NearbyEntityDetector::AddEntity(const SceneObject &object)
{
	BasePlayerCharacterEntity *local = BasePlayerCharacterController::GetOwningCharacter();
	const auto accepts = [&](BaseCharacterEntity *character, bool onlyAlive, bool toAttack)
	{
		return character && character != local && !(onlyAlive && character->IsDead()) &&
			   (!toAttack || character->CanReceiveDamageFrom(local));
	};
	const auto add = []<class T>(NearbyEntities<T> &list, T *entity) { return entity && (list.Add(entity), true); };

	if (auto *lootable = findLootableEntity ? object.Get<DamageableEntity>() : nullptr;
		lootable && lootable->useLootBag)
	{
		lootableEntities.Add(lootable, true);
		return true;
	}
	if (auto *player = object.Get<BasePlayerCharacterEntity>();
		findPlayer && accepts(player, findOnlyAlivePlayers, findPlayerToAttack))
	{
		characters.Add(player);
		return add(players, player);
	}
	if (auto *monster = object.Get<BaseMonsterCharacterEntity>();
		findMonster && accepts(monster, findOnlyAliveMonsters, findMonsterToAttack))
	{
		characters.Add(monster);
		return add(monsters, monster);
	}
	BuildingEntity *building = findBuilding ? BuildingMaterial::BuildingOf(object) : nullptr;
	if (building && (building->IsBuildMode() || (findOnlyAliveBuildings && building->IsDead()) ||
					 (findOnlyActivatableBuildings && !building->Activatable())))
		building = nullptr;
	// Once for each part: the leaf of a door that swings out of reach leaves the other one behind.
	if (building)
		buildings.Add(building, true);
	return building || (findNpc && add(npcs, object.Get<NpcEntity>())) ||
		   (findVehicle && add(vehicles, object.Get<VehicleEntity>())) ||
		   (findItemDrop && add(itemDrops, object.Get<ItemDropEntity>()));
}

void NearbyEntityDetector::OnTriggerExit(const TriggerEvent &event)
{
	const SceneObject *object = event.object;
	if (!object || excludeColliders.contains(event.other))
		return;
	lootableEntities.Remove(object->Get<DamageableEntity>());
	characters.Remove(object->Get<BaseCharacterEntity>());
	players.Remove(object->Get<BasePlayerCharacterEntity>());
	monsters.Remove(object->Get<BaseMonsterCharacterEntity>());
	npcs.Remove(object->Get<NpcEntity>());
	itemDrops.Remove(object->Get<ItemDropEntity>());
	buildings.Remove(BuildingMaterial::BuildingOf(*object));
	vehicles.Remove(object->Get<VehicleEntity>());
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
