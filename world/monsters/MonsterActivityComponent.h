#pragma once

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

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
// aggressive, chases its target and attacks it. Prey runs away instead. Server only, and only while a client observes
// the monster.
class MonsterActivityComponent : public BaseMonsterActivityComponent
{
public:
	static void Describe(ClassInfo<MonsterActivityComponent> &c);

	// Template values. Times in real seconds.
	float randomWanderDelayMin = 2.0f, randomWanderDelayMax = 5.0f; // between wander destinations
	float randomWanderDistance = 2.0f;                              // metres along each axis
	float findEnemyDelay = 1.0f;
	float followTargetDuration = 5.0f; // a wild monster gives up a chase that lasts this long
	float turnToEnemySpeed = 800.0f;   // degrees per second
	bool isAggressiveWhileSummonerIdle = false;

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
	DamageableEntity *ValidTarget() const;
	void UpdateEnemySearch(float deltaTime);
	void Chase(const DamageableEntity &target, float deltaTime);
	void Attack(DamageableEntity &target);
	bool IsRepathDue(float deltaTime);

	bool startedAggressive = false;
	bool startedFollowEnemy = false;
	float aggressiveElasped = 0.0f;
	float randomedWanderElasped = 0.0f, randomedWanderDelay = 0.0f;
	float startFollowEnemyElasped = 0.0f;
	float repathCountDown = 0.0f;
};

}
