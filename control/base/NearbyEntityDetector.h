#pragma once

#include <algorithm>
#include <limits>
#include <unordered_set>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"

namespace Talvaro
{

class BaseCharacterEntity;
class BaseMonsterCharacterEntity;
class BasePlayerCharacterEntity;
class BuildingEntity;
class CircleCollider2D;
class DamageableEntity;
class ItemDropEntity;
class NpcEntity;
class SphereCollider;
class VehicleEntity;

// The entities of one kind inside a detector. They are sorted only when somebody asks for the order, which is at a key
// press, so a crowd costs nothing per frame.
template <class T> class NearbyEntities
{
public:
	explicit NearbyEntities(const Component &detector) : detector(detector) {}

	// Nearest to the detector first; equally distant ones keep their order. Destroyed entities are left out.
	const std::vector<Ref<T>> &Sorted()
	{
		std::erase(entities, nullptr);
		const Vector3 origin = detector.Position();
		std::stable_sort(entities.begin(), entities.end(),
						 [&](const Ref<T> &a, const Ref<T> &b)
						 { return Distance(origin, a->Position()) < Distance(origin, b->Position()); });
		return entities;
	}
	// The first of the equally distant ones, or null.
	template <class F> T *Nearest(F &&matches) const
	{
		T *nearest = nullptr;
		float nearestDistance = std::numeric_limits<float>::infinity();
		for (const Ref<T> &entity : entities)
			if (const float distance = entity ? Distance(detector.Position(), entity->Position()) : nearestDistance;
				distance < nearestDistance && matches(*entity))
			{
				nearest = entity;
				nearestDistance = distance;
			}
		return nearest;
	}
	T *Nearest() const
	{
		return Nearest([](const T &) { return true; });
	}
	template <class F> bool Any(F &&matches) const
	{
		return std::any_of(entities.begin(), entities.end(),
						   [&](const Ref<T> &entity) { return entity && matches(*entity); });
	}

private:
	friend class NearbyEntityDetector;

	void Add(T *entity, bool allowsDuplicate = false)
	{
		std::erase(entities, nullptr);
		if (allowsDuplicate || std::find(entities.begin(), entities.end(), entity) == entities.end())
			entities.emplace_back(entity);
	}
	void Remove(T *entity)
	{
		if (const auto found = std::find(entities.begin(), entities.end(), entity); entity && found != entities.end())
			entities.erase(found);
	}

	const Component &detector;
	std::vector<Ref<T>> entities;
};

// A trigger sphere, or circle in 2D, that follows the local player's character and lists the entities inside it. A
// collider that matches nothing when it enters is ignored from then on. Set the flags before the detector starts.
class NearbyEntityDetector : public Component, public TriggerListener
{
public:
	static void Describe(ClassInfo<NearbyEntityDetector> &c);

	float detectingRadius = 0.0f; // may change at any time
	bool findLootableEntity = false;
	bool findPlayer = false, findOnlyAlivePlayers = false, findPlayerToAttack = false; // never the local player
	bool findMonster = false, findOnlyAliveMonsters = false, findMonsterToAttack = false;
	bool findNpc = false, findItemDrop = false, findVehicle = false;
	bool findBuilding = false, findOnlyAliveBuildings = false, findOnlyActivatableBuildings = false;

	NearbyEntities<DamageableEntity> lootableEntities{*this}; // have a loot bag, dead or alive
	NearbyEntities<BaseCharacterEntity> characters{*this};    // players and monsters
	NearbyEntities<BasePlayerCharacterEntity> players{*this};
	NearbyEntities<BaseMonsterCharacterEntity> monsters{*this};
	NearbyEntities<NpcEntity> npcs{*this};
	NearbyEntities<ItemDropEntity> itemDrops{*this};
	NearbyEntities<BuildingEntity> buildings{*this};
	NearbyEntities<VehicleEntity> vehicles{*this};

	LayerMask TriggerLayers() const override;
	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;

protected:
	void OnCreate() override;
	void OnStart() override;
	void OnUpdate() override;

private:
	bool AddEntity(const SceneObject &object); // returns whether anything matched

	Ref<SphereCollider> cacheCollider;
	Ref<CircleCollider2D> cacheCollider2D;
	std::unordered_set<Ref<Collider>> excludeColliders;
	std::size_t nextPruneSize = 64; // of excludeColliders
};

}
