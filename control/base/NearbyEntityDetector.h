#pragma once

#include <algorithm>
#include <limits>
#include <unordered_set>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

class BaseCharacterEntity;
class BaseMonsterCharacterEntity;
class BasePlayerCharacterEntity;
class BuildingEntity;
class CircleCollider2D;
class DamageableEntity;
class ItemDropEntity;
class NearbyEntityDetector;
class NpcEntity;
class SphereCollider;
class VehicleEntity;

// The entities of one kind that touch a detector now. They are sorted only when somebody asks for the order, which is
// at a key press, so a crowd costs little per frame.
template <class T> class NearbyEntities
{
public:
	explicit NearbyEntities(const NearbyEntityDetector &detector) : detector(detector) {}

	// Nearest to the detector first; equally distant ones keep their order.
	std::vector<T *> Sorted() const;
	// The first of the equally distant ones, or null. Those of a lower rank come before nearer ones, and those that are
	// NearbyEntityDetector::Unranked don't count.
	template <class F, class Rank = int (*)(const T &)>
	T *Nearest(
		F &&matches, Rank &&rank = [](const T &) { return 0; }) const;
	template <class F> bool Any(F &&matches) const;

private:
	template <class F> void ForEach(F &&visit) const;

	const NearbyEntityDetector &detector;
};

// A trigger sphere, or circle in 2D, that follows the local player's character and knows the entities whose colliders
// touch it. Whatever is near is kept: the dead may rise, and a friend may become an enemy. So all flags are asked when
// a list is read. Set those that name a kind before the detector starts.
class NearbyEntityDetector : public Component, public TriggerListener
{
public:
	static constexpr int Unranked = std::numeric_limits<int>::max();

	static void Describe(ClassInfo<NearbyEntityDetector> &c);

	float detectingRadius = 0.0f; // may change at any time
	bool findLootableEntity = false;
	bool findPlayer = false, findOnlyAlivePlayers = false, findPlayerToAttack = false; // never the local player
	bool findMonster = false, findOnlyAliveMonsters = false, findMonsterToAttack = false;
	bool findNpc = false, findItemDrop = false, findVehicle = false;
	bool findBuilding = false, findOnlyAliveBuildings = false, findOnlyActivatableBuildings = false;

	NearbyEntities<BaseGameEntity> entities{*this};           // all, whatever the flags say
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
	template <class T> friend class NearbyEntities;
	struct NearCollider
	{
		Ref<Collider> collider;
		Ref<BaseGameEntity> entity;
	};

	bool Finds(BaseGameEntity &entity) const; // by the flags

	Ref<SphereCollider> cacheCollider;
	Ref<CircleCollider2D> cacheCollider2D;
	std::vector<NearCollider> nearColliders; // an entity may have several
};

template <class T> template <class F> void NearbyEntities<T>::ForEach(F &&visit) const
{
	for (const auto &near : detector.nearColliders)
		if constexpr (std::is_same_v<T, BaseGameEntity>)
		{
			if (near.entity)
				visit(*near.entity);
		}
		else if (auto *entity = dynamic_cast<T *>(near.entity.Get()); entity && detector.Finds(*entity))
			visit(*entity);
}

template <class T> std::vector<T *> NearbyEntities<T>::Sorted() const
{
	std::vector<std::pair<float, T *>> found;
	std::unordered_set<const T *> known;
	ForEach(
		[&](T &entity)
		{
			if (known.insert(&entity).second)
				found.emplace_back(Distance(detector.Position(), entity.Self().Position()), &entity);
		});
	std::ranges::stable_sort(found, {}, &std::pair<float, T *>::first);
	std::vector<T *> sorted;
	for (const auto &[distance, entity] : found)
		sorted.push_back(entity);
	return sorted;
}

template <class T> template <class F, class Rank> T *NearbyEntities<T>::Nearest(F &&matches, Rank &&rank) const
{
	T *nearest = nullptr;
	std::pair best(NearbyEntityDetector::Unranked, 0.0f);
	ForEach(
		[&](T &entity)
		{
			if (const std::pair order(rank(entity), Distance(detector.Position(), entity.Self().Position()));
				order < best && matches(entity))
			{
				nearest = &entity;
				best = order;
			}
		});
	return nearest;
}

template <class T> template <class F> bool NearbyEntities<T>::Any(F &&matches) const
{
	bool isAny = false;
	ForEach([&](T &entity) { isAny = isAny || matches(entity); });
	return isAny;
}
}
