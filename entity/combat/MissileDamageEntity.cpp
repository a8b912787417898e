/*
 * Flies a missile by sweeping a sphere along its path, so that a fast one cannot skip over thin
 * objects between two updates. Setup starts the flight, OnUpdate turns elapsed time into distance,
 * and Advance offers each object it meets to TriggerEnter, which decides whether the missile stops
 * there. A flight ends on such a hit or when its time runs out, and EndFlight then hides the body
 * and gives the missile back. IsWayFree and PathEnd use a similar sweep to tell in advance where a
 * flight would be blocked.
 */
#include "entity/combat/MissileDamageEntity.h"

#include <algorithm>
#include <limits>

#include "core/game/GameInstance.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/base/IUnHittable.h"
#include "entity/combat/CombatQueries.h"
#include "entity/combat/DamageableEntity.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

namespace
{

// Missiles fly through characters that they may not hit, item drops and non-target objects.
bool IsObstacleLayer(int layer)
{
	const GameInstance *instance = GameInstance::Singleton();
	// Without a game instance there are no layers to exempt, so everything counts as an obstacle.
	return !instance ||
		   (layer != instance->characterLayer.LayerIndex() && layer != instance->itemDropLayer.LayerIndex() &&
			!instance->NonTargetLayersValues().contains(layer));
}

// Where a sphere meets the first obstacle on its way, other than parts of `passed`; else `end`.
Vector3 SweepToObstacle(Application &app, Vector3 start, Vector3 end, float radius, const SceneObject &passed)
{
	// The first hit that qualifies ends the search, which relies on the hits being ordered by
	// distance.
	for (const QueryHit &hit : SweepObjects(app, start, radius, end - start, Distance(start, end), ~NonCombatLayers))
		if (const SceneObject &object = *hit.Object();
			IsObstacleLayer(object.Layer()) && !object.Get<IUnHittable>() && !object.IsDescendantOf(passed))
			return MoveTowards(start, end, hit.distance);
	return end;
}
}

void MissileDamageEntity::Describe(ClassInfo<MissileDamageEntity> &c)
{
	c.Base<BaseDamageEntity>();
	c.Fields<&MissileDamageEntity::radius, &MissileDamageEntity::destroyDelay, &MissileDamageEntity::explodeDistance,
			 &MissileDamageEntity::body, &MissileDamageEntity::impactEffect, &MissileDamageEntity::onExploded>();
}

bool MissileDamageEntity::IsWayFree(const DamageableEntity &attacker, const DamageableEntity &target)
{
	constexpr float radius = 0.08f, muzzleOffset = 0.35f; // it leaves from either side of the attacker's middle
	const Vector3 middle = attacker.OpponentAimTransform().Position(), end = target.OpponentAimTransform().Position();
	const Vector3 side = Normalized(glm::cross(Up, end - middle)) * muzzleOffset;
	// The exact comparison of positions works because SweepToObstacle returns `end` itself,
	// unchanged, when nothing is in the way.
	const auto isFree = [&](Vector3 start)
	{ return SweepToObstacle(attacker.App(), start, end, radius, target.Self()) == end; };
	return IsGame2D() || (isFree(middle) && isFree(middle + side) && isFree(middle - side));
}

Vector3 MissileDamageEntity::PathEnd(Vector3 start, Vector3 end, const BaseGameEntity &attacker) const
{
	return IsGame2D() ? end : SweepToObstacle(attacker.App(), start, end, radius, attacker.MovementTransform());
}

void MissileDamageEntity::Setup(const DamagePayload &payload, float missileDistance, float speed,
								BaseGameEntity *lockingTarget)
{
	Setup(payload);
	// A reused missile still carries the state of its last flight, so the lock, the flags and the
	// body are all reset here.
	lockedEntity = lockingTarget;
	isExploded = false;
	isFlying = true;
	if (body)
		body->SetActive(true);
	if (missileDistance <= 0.0f && speed <= 0.0f)
	{
		Explode();
		EndFlight(false);
		return;
	}
	direction = IsGame2D() ? -Self().Up() : Self().Forward();
	missileSpeed = std::max(speed, 0.0f);
	// Counts the seconds already flown. A distance of 20 at speed 10 gives a duration of 2 s plus
	// ExtraFlightTime.
	flightTime = 0.0f;
	// Without speed it waits in place until something touches it.
	missileDuration = speed > 0.0f ? std::max(missileDistance, 0.0f) / speed + ExtraFlightTime
								   : std::numeric_limits<float>::infinity();
}

void MissileDamageEntity::InitPrefab()
{
	BaseDamageEntity::InitPrefab();
	if (IsClient())
		PoolSystem::InitPool(impactEffect);
}

void MissileDamageEntity::OnUpdate()
{
	if (!isFlying)
		return;
	// Measured from the launch and not summed over frames, so a late update catches up with one
	// longer sweep. The cap keeps the missile within its range: with a duration of 2 s, an update
	// at 2.3 s still advances only to 2 s.
	const float time = std::min(static_cast<float>(App().clock.UnscaledTime() - launchTime), missileDuration);
	Advance((time - flightTime) * missileSpeed);
	flightTime = time;
	// Advance may have ended the flight on a hit, and it must not end a second time.
	if (isFlying && time >= missileDuration)
	{
		Explode();
		EndFlight(false);
	}
}

// Returns true if the missile must stop. A damageable object that may not be hit is treated by its
// layer: a character is flown through, while an object on an obstacle layer stops the missile
// without taking damage.
bool MissileDamageEntity::TriggerEnter(SceneObject &other)
{
	if (other.Get<IUnHittable>() || Payload().IsPartOfAttacker(other))
		return false;
	IDamageableEntity *target = FindTargetEntity(other);
	if (!target && !IsObstacleLayer(other.Layer()))
		return false;
	// An exploding missile does not damage the object it touches directly, because the explosion
	// looks for targets itself and would otherwise hit it twice.
	if (explodeDistance > 0.0f)
		Explode();
	else if (target)
		ApplyDamageTo(*target);
	return true;
}

IDamageableEntity *MissileDamageEntity::FindTargetEntity(SceneObject &other)
{
	auto *target = other.Get<IDamageableEntity>();
	// The attacker's own parts are tested again here because an explosion arrives without passing
	// through TriggerEnter.
	if (!target || target->HasHitBoxes() || Payload().IsPartOfAttacker(other) || !CanHit(*target))
		return nullptr;
	// The lock outlasts its entity: the missile then hits nobody.
	const bool isLocked = lockedEntity.Identity() != 0;
	return !isLocked || lockedEntity == target->Entity() ? target : nullptr;
}

bool MissileDamageEntity::FindAndApplyDamage(SceneObject &other)
{
	IDamageableEntity *target = FindTargetEntity(other);
	if (target)
		ApplyDamageTo(*target);
	return target != nullptr;
}

void MissileDamageEntity::Explode()
{
	if (isExploded || !IsServer())
		return;
	// Set before the event and the damage, so that a nested call cannot explode the missile again.
	isExploded = true;
	if (explodeDistance > 0.0f)
	{
		onExploded();
		ExplodeApplyDamage();
	}
}

void MissileDamageEntity::ExplodeApplyDamage()
{
	std::vector<const SceneObject *> met; // one may have several colliders
	for (const QueryHit &hit : OverlapObjects(App(), Position(), explodeDistance, AllLayers))
		if (SceneObject *object = hit.Object(); // null if an earlier hit has destroyed it
			object && std::ranges::find(met, object) == met.end())
		{
			met.push_back(object);
			FindAndApplyDamage(*object);
		}
}

void MissileDamageEntity::Advance(float distance)
{
	const Vector3 start = Position();
	for (const QueryHit &hit : SweepObjects(App(), start, radius, direction, distance, ~NonCombatLayers))
	{
		SceneObject *object = hit.Object();
		// Moved to the point of contact first, because an explosion and the impact effect are
		// centred on the position. In a step of 5 with a hit at 3, it stays at 3 if it stops, and
		// otherwise goes on to 5.
		SetPosition(start + direction * hit.distance);
		if (object && TriggerEnter(*object))
			return EndFlight(true);
	}
	SetPosition(start + direction * distance);
}

void MissileDamageEntity::EndFlight(bool hasHit)
{
	// Keeps OnUpdate idle during the destroy delay.
	isFlying = false;
	if (body)
		body->SetActive(false);
	StopEmitting();
	// A missile that runs out of time shows an impact only if it is an exploding one.
	if ((hasHit || explodeDistance > 0.0f) && IsClient())
		PoolSystem::GetInstance(impactEffect, Position());
	PushBack(destroyDelay);
}

}
