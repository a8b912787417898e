#pragma once

#include <optional>

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterEntity;
class BaseMonsterCharacterEntity;
class DamageableEntity;
class MonsterCharacter;

// Base class of monster AI.
class BaseMonsterActivityComponent : public BaseGameEntityComponent<BaseMonsterCharacterEntity>
{
public:
	static void Describe(ClassInfo<BaseMonsterActivityComponent> &c);

	MonsterCharacter *MonsterDatabase() const;
};

// The standard AI: the monster wanders around its spawn position or follows its summoner, looks for enemies if it is
// aggressive, chases its target and attacks it. Prey runs away instead, and so does whatever is hit by somebody it
// can't reach. Fish stay in the water. Server only, but for the fall of a dead bird, and only while a client observes
// the monster.
class MonsterActivityComponent : public BaseMonsterActivityComponent
{
public:
	static void Describe(ClassInfo<MonsterActivityComponent> &c);

	// Template values. Times in real seconds.
	float randomWanderDelayMin = 2.0f, randomWanderDelayMax = 5.0f; // between wander destinations
	float randomWanderDistance = 2.0f;                              // metres along each axis
	float findEnemyDelay = 1.0f;
	float followTargetDuration = 5.0f; // a wild monster gives up a chase after this long without a wound
	float turnToEnemySpeed = 800.0f;   // degrees per second
	bool isAttackBuilding = false;     // its search prefers buildings
	bool isAggressiveWhileSummonerIdle = false;

	bool IsPrey() const;
	bool IsBird() const; // its first child is the body, which comes down when it dies, on every peer

	void EntityUpdate() override;

	// Chases or attacks. Returns false, and clears the target, if the monster has no valid one.
	bool UpdateAttackEnemy(float deltaTime);
	bool FindEnemy(); // returns whether it has set a new target
	// These two clear the target.
	void FollowSummoner();
	void RandomWanderDestination();
	void SetDestination(Vector3 destination, float distance); // stops `distance` short of it
	void SetWanderDestination(Vector3 destination);

private:
	// What the destination that the monster is walking to is for. Each one costs a path search, so it is kept for as
	// long as it serves.
	enum class Goal
	{
		None,
		Wander,
		Summoner,
		Target,
	};
	// Where a dead bird's parts belong while it flies.
	struct FlightPose
	{
		Vector3 bodyPosition, colliderCenter;
	};

	void UpdateIdle(float deltaTime);
	void UpdateEnemySearch(float deltaTime);
	void UpdateFollowing(const BaseCharacterEntity &summoner, float deltaTime);
	void UpdateBirdBody();
	DamageableEntity *ValidTarget() const;
	bool FindBuilding();
	void Chase(const DamageableEntity &target, float deltaTime);
	void Flee(Vector3 threat);
	void Attack(DamageableEntity &target);
	void TurnTo(Vector3 point);
	void MoveTo(Vector3 point);
	void Halt();
	void SetGoal(Goal value, Vector3 anchor);
	bool HasStalled(float deltaTime);

	float sinceDecision = 0.0f; // seconds
	Ref<SceneObject> opponent;  // whom it fights, within its reach
	bool startedAggressive = false;
	bool startedFollowEnemy = false;
	float aggressiveElasped = 0.0f;
	float randomedWanderElasped = 0.0f, randomedWanderDelay = 0.0f;
	float startFollowEnemyElasped = 0.0f;
	bool isStuck = false;      // as close to its target as it can get, and still not near enough
	bool isRetreating = false; // it was hit there
	bool wasHeld = false;      // since the last look at isStuck: by its own attack or by a stun, for example
	int lastHp = 0;            // at the last step of a chase

	Goal goal = Goal::None;
	Vector3 goalAnchor = Zero;   // where the target or the summoner stood when the goal was set
	Vector3 followOffset = Zero; // from the summoner
	Vector3 lastPosition = Zero; // at the last check for progress
	float goalAge = 0.0f;        // seconds since the goal was set or the progress checked
	std::optional<FlightPose> flightPose;
};

// The AI of a 2D game.
class MonsterActivityComponent2D : public MonsterActivityComponent
{
public:
	static void Describe(ClassInfo<MonsterActivityComponent2D> &c);
};
}
