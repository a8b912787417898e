#pragma once

#include "entity/combat/BaseDamageEntity.h"

namespace Talvaro
{

class BaseGameEntity;
class DamageableEntity;

// A projectile that flies straight, along its forward axis (in 2D, down its y axis), and ends at its first target, at
// an obstacle or at the end of its range. It has no rigid body: each frame it sweeps a sphere along its path, so it
// can't tunnel, and its range is the same at every frame rate.
class MissileDamageEntity : public BaseDamageEntity
{
public:
	static constexpr float ExtraFlightTime = 0.1f; // seconds beyond its nominal range

	static void Describe(ClassInfo<MissileDamageEntity> &c);
	// Whether a shot would reach the target, rather than a wall's edge, a tree or a hill. True in 2D.
	static bool IsWayFree(const DamageableEntity &attacker, const DamageableEntity &target);
	// The point where an obstacle would stop it on its way from `start` to `end`; else `end`, as always in 2D.
	Vector3 PathEnd(Vector3 start, Vector3 end, const BaseGameEntity &attacker) const;

	// Template values.
	float radius = 0.1f;              // of the swept sphere, metres
	float destroyDelay = 0.0f;        // seconds from the end of the flight until it returns to the pool
	float explodeDistance = 0.0f;     // explosion radius; 0 or less: it hits one target
	Ref<SceneObject> body;            // hidden when the flight ends, while the trail fades out
	Ref<PoolDescriptor> impactEffect; // template; clients play it where the missile hits or explodes

	Event<> onExploded; // server

	// Launches it. With a `lockingTarget` it hits only that entity. Without distance and speed it explodes at once.
	using BaseDamageEntity::Setup;
	virtual void Setup(const DamagePayload &payload, float missileDistance, float speed, BaseGameEntity *lockingTarget);

	bool IsFlying() const { return isFlying; }

	void InitPrefab() override;
	void OnUpdate() override;

protected:
	// Handles an object in the missile's path. Returns whether it ends the flight.
	virtual bool TriggerEnter(SceneObject &other);
	// The object's damageable component if this missile may hit it, otherwise null.
	virtual IDamageableEntity *FindTargetEntity(SceneObject &other);
	virtual bool FindAndApplyDamage(SceneObject &other);
	virtual void Explode();            // once per flight, on the server only
	virtual void ExplodeApplyDamage(); // to each collider in the radius, so once per hit box

private:
	void Advance(float distance);
	void EndFlight(bool hasHit);

	Vector3 direction = Forward;
	float missileSpeed = 0.0f;
	float missileDuration = 0.0f; // seconds
	float flightTime = 0.0f;      // simulated so far
	Ref<BaseGameEntity> lockedEntity;
	bool isFlying = false;
	bool isExploded = false;
};

}
