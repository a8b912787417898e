#include "world/buildings/LineOfSight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <span>
#include <vector>

#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/combat/CombatQueries.h"
#include "entity/combat/DamageableEntity.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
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

bool IsLineBlocked(Vector3 from, Vector3 to, OpenDoors openDoors)
{
	QueryHit hits[8];
	// From the far end: a ray misses what it begins in, and a modified client may say that it is within a door.
	const int count = Application::Current().Get<PhysicsWorld>().RaycastAll(
		to, from - to, hits, Distance(from, to), GameInstance::Singleton()->buildingLayer.Mask(), Triggers::Ignore);
	return std::any_of(hits, hits + count,
					   [openDoors](const QueryHit &hit)
					   {
						   const BuildingEntity *building = BuildingMaterial::BuildingOf(*hit.Object());
						   const auto *door = building ? building->Get<DoorEntity>() : nullptr;
						   return IsStructure(building) && !(openDoors == OpenDoors::Ignore && door && door->IsOpen());
					   });
}

bool IsWalledOff(Vector3 from, Vector3 to, OpenDoors openDoors)
{
	if (IsGame2D() || from == to)
		return false;
	if (IsLineBlocked(from, to, openDoors))
		return true;
	// Nobody sees through the gaps between walls, or around a closed door. What lies in a corner has walls on both
	// sides too.
	constexpr float gap = 0.4f;
	const float length = Distance(from, to);
	const Vector3 way = (to - from) / length, end = to - way * gap;
	const Vector3 side = Normalized(glm::cross(Up, way)) * gap * 0.5f, above = glm::cross(way, side);
	return length > gap && std::ranges::any_of(std::array{side, above, side + above, side - above},
											   [&](Vector3 offset)
											   {
												   return IsLineBlocked(from + offset, end + offset, openDoors) &&
														  IsLineBlocked(from - offset, end - offset, openDoors);
											   });
}

bool IsClosed(const BuildingEntity *building)
{
	constexpr double maxLag = 4.0; // seconds, of a line that stalls
	const auto *door = building ? building->Get<DoorEntity>() : nullptr;
	return IsStructure(building) && !(door && door->IsOpen()) &&
		   Application::Current().clock.UnscaledTime() - building->closedTime > maxLag;
}

// The closed buildings that somebody's middle touches on the way, which no body lets it do. The colliders of
// neighbouring walls leave gaps of up to 0.28 m, so what holds it from two sides counts too.
std::set<const BuildingEntity *> FindBarriers(Vector3 from, Vector3 to)
{
	constexpr float radius = 0.15f, touch = 0.04f, core = 0.02f;
	constexpr float maxStep = 0.04f; // none skips the narrowest place of a slit, such as that beside a door's leaf
	auto &physics = Application::Current().Get<PhysicsWorld>();
	const LayerMask layers = GameInstance::Singleton()->buildingLayer.Mask();
	const float length = Distance(from, to);
	QueryHit hits[16];
	const auto sweep = [&](float size, std::size_t capacity)
	{
		const int count =
			physics.SweepSphereAll(from, size, to - from, {hits, capacity}, length, layers, Triggers::Ignore);
		return std::span(hits).first(static_cast<std::size_t>(count));
	};
	std::set<const BuildingEntity *> barriers;
	const auto add = [&](const QueryHit &hit)
	{
		if (const BuildingEntity *building = BuildingMaterial::BuildingOf(*hit.Object()); IsClosed(building))
			barriers.insert(building);
	};
	if (from != to && sweep(radius, 1).empty())
		return barriers;
	std::ranges::for_each(sweep(core, std::size(hits)), add);
	const int steps = std::max(static_cast<int>(std::ceil(length / maxStep)), 1);
	for (int i = 1; i <= steps; ++i)
	{
		const Vector3 at = Lerp(from, to, static_cast<float>(i) / static_cast<float>(steps));
		const int count = physics.OverlapSphere(at, radius, hits, layers, Triggers::Ignore);
		const auto found = std::span(hits).first(static_cast<std::size_t>(count));
		for (const QueryHit &hit : found)
			if (hit.distance <= touch || std::ranges::any_of(found, [&hit](const QueryHit &other)
															 { return glm::dot(hit.normal, other.normal) < -0.5f; }))
				add(hit);
	}
	return barriers;
}

constexpr Vector3 chestOffset(0.0f, 0.8f, 0.0f), headOffset(0.0f, 1.5f, 0.0f);

bool IsStraightWayFree(Vector3 from, Vector3 to)
{
	// Nobody ends up in a floor or a roof.
	const std::set<const BuildingEntity *> barriers = FindBarriers(from + chestOffset, to + chestOffset),
										   atEnd = FindBarriers(to + chestOffset, to + headOffset);
	if (barriers.empty() && atEnd.empty())
		return true;
	// Only somebody on whom a door closed is stuck with both, perhaps with the head in its frame. They may leave to
	// either side.
	const std::set<const BuildingEntity *> atChest = FindBarriers(from + chestOffset, from + chestOffset),
										   atHead = FindBarriers(from + headOffset, from + headOffset);
	const auto isStuckIn = [&](const BuildingEntity *barrier)
	{ return !atChest.empty() && !atHead.empty() && (atChest.contains(barrier) || atHead.contains(barrier)); };
	// Over a fence the head is free.
	return std::ranges::all_of(atEnd, isStuckIn) &&
		   (std::ranges::all_of(barriers, isStuckIn) ||
			std::ranges::all_of(FindBarriers(from + headOffset, to + headOffset), isStuckIn));
}
}

bool IsWalledOff(const DamageableEntity &attacker, const DamageableEntity &target)
{
	return !IsStructure(dynamic_cast<const BuildingEntity *>(&target)) &&
		   IsWalledOff(attacker.OpponentAimTransform().Position(), target.OpponentAimTransform().Position(),
					   OpenDoors::Block);
}

bool IsBehindWall(const BaseGameEntity &user, const BaseGameEntity &thing)
{
	constexpr float eyeHeight = 1.7f;
	const Vector3 lag = user.RequestPosition() - user.MovementTransform().Position();
	// Over a low fence, the line between their heads is free.
	return !IsStructure(thing.Get<BuildingEntity>()) &&
		   IsWalledOff(AimPoint(user) + lag, AimPoint(thing), OpenDoors::Ignore) &&
		   IsWalledOff(user.Position() + lag + Up * eyeHeight, thing.Position() + Up * eyeHeight, OpenDoors::Ignore);
}

bool IsInReach(const BaseGameEntity &user, const BaseGameEntity &thing, float distance)
{
	return Distance(user.RequestPosition(), thing.Position()) <= distance && !IsBehindWall(user, thing);
}

bool IsWayFree(Vector3 from, Vector3 to)
{
	if (!GameInstance::Singleton() || IsGame2D() || from == to || IsStraightWayFree(from, to))
		return true;
	// The straight line may cut the edge that somebody fell from or jumped onto.
	const float top = std::max(from.y, to.y);
	const Vector3 above(from.x, top, from.z), over(to.x, top, to.z);
	return IsStraightWayFree(from, above) && IsStraightWayFree(above, over) && IsStraightWayFree(over, to);
}

bool IsInWall(Vector3 at)
{
	return !FindBarriers(at + chestOffset, at + chestOffset).empty() &&
		   !FindBarriers(at + headOffset, at + headOffset).empty();
}

bool IsWayAround(Vector3 from, Vector3 to)
{
	std::vector<Vector3> path;
	return Application::Current().Get<Navigation>().FindPath(from, to, path) == PathStatus::Complete &&
		   IsStraightWayFree(from, path.front()) && IsStraightWayFree(path.back(), to);
}

Vector3 FindWayOut(const ICharacterData &character, Vector3 position)
{
	const BaseMapInfo *map = BaseGameNetworkManager::CurrentMapInfo();
	if (!map || IsGame2D())
		return position;
	auto &navigation = Application::Current().Get<Navigation>();
	navigation.FlushObstacles();
	auto &physics = Application::Current().Get<PhysicsWorld>();
	// An update may have raised the land above the position. A body that is less deep in it gets out by itself.
	constexpr Vector3 kneeOffset(0.0f, 0.5f, 0.0f);
	constexpr float searchRadius = 50.0f;
	const LayerMask buildings = GameInstance::Singleton()->buildingLayer.Mask(); // may be buried, too
	if (!physics.Raycast(position + kneeOffset, -Up, InfiniteDistance, ~buildings, Triggers::Ignore))
		position = navigation.NearestPoint(position, searchRadius).value_or(map->StartPosition());
	std::vector<Vector3> path;
	if (navigation.FindPath(map->StartPosition(), position, path) == PathStatus::None)
		return position;
	// Where the path cannot lead to the position, it ends at the nearest reachable place.
	const Vector3 outside = path.back();
	// Rocks are hollow, and nobody gets out of one.
	constexpr float navMeshTolerance = 0.5f;
	if (Distance(outside, position) > navMeshTolerance &&
		physics.Raycast(position + kneeOffset, Up, InfiniteDistance, MaskOf(Layers::Default), Triggers::Ignore))
		return outside;
	constexpr float radius = 0.15f; // wider than the gap between neighbouring walls
	QueryHit hits[16];
	const int count = physics.SweepSphereAll(position + chestOffset, radius, outside - position, hits,
											 Distance(position, outside), buildings, Triggers::Ignore);
	const bool isHeld = std::any_of(hits, hits + count,
									[&character](const QueryHit &hit)
									{
										const BuildingEntity *building = BuildingMaterial::BuildingOf(*hit.Object());
										return building && !building->IsCreator(character);
									});
	// The room of an unlocked door has a way out. Doors further away would cost path searches for nothing.
	constexpr float longestRoom = 20.0f;
	const auto isWay = [&](Vector3 from, Vector3 to)
	{ return navigation.FindPath(from, to, path) == PathStatus::Complete; };
	const auto isUnlockedExit = [&](const BuildingEntity *building)
	{
		const auto *door = building->Get<DoorEntity>();
		if (!door || door->IsLocked() || Distance(door->Position(), position) > longestRoom)
			return false;
		const Vector3 step = door->Rotation() * Forward * 0.8f;
		return std::ranges::any_of(
			std::array{step, -step}, [&](Vector3 out)
			{ return isWay(position, door->Position() - out) && isWay(map->StartPosition(), door->Position() + out); });
	};
	return isHeld && std::ranges::none_of(BaseGameNetworkManager::Singleton()->Buildings().GetBuildingEntities(),
										  isUnlockedExit)
			   ? outside
			   : position;
}
}
