#include "world/monsters/MonsterActivityComponent.h"

#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "entity/combat/CombatQueries.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Path and overlap queries are too expensive for every frame of every monster.
constexpr float RepathInterval = 0.15f;
constexpr float EnemySearchRetryInterval = 0.2f;
// A chase aims for this fraction of the reach: a monster that stopped at its very edge might stay just outside it.
constexpr float ChaseReachFraction = 0.7f;
constexpr float PennedWanderDistance = 0.5f;

}

void BaseMonsterActivityComponent::Describe(ClassInfo<BaseMonsterActivityComponent> &c)
{
	c.Base<Component>();
}

MonsterCharacter *BaseMonsterActivityComponent::MonsterDatabase() const
{
	return CacheEntity().monsterCharacter;
}

void MonsterActivityComponent::Describe(ClassInfo<MonsterActivityComponent> &c)
{
	c.Base<BaseMonsterActivityComponent>();
	c.Field("randomWanderDelayMin", &MonsterActivityComponent::randomWanderDelayMin);
	c.Field("randomWanderDelayMax", &MonsterActivityComponent::randomWanderDelayMax);
	c.Field("randomWanderDistance", &MonsterActivityComponent::randomWanderDistance);
	c.Field("findEnemyDelay", &MonsterActivityComponent::findEnemyDelay);
	c.Field("followTargetDuration", &MonsterActivityComponent::followTargetDuration);
	c.Field("turnToEnemySpeed", &MonsterActivityComponent::turnToEnemySpeed);
	c.Field("isAggressiveWhileSummonerIdle", &MonsterActivityComponent::isAggressiveWhileSummonerIdle);
}

void MonsterActivityComponent::EntityUpdate()
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	if (!monster.IsServer() || monster.GetNetworkIdentity().ObserverCount() == 0 || !MonsterDatabase())
		return;
	if (monster.IsDead())
	{
		monster.StopMove();
		monster.SetTargetEntity(nullptr);
		return;
	}

	const float deltaTime = UnscaledDeltaTime();
	const BaseCharacterEntity *summoner = monster.Summoner();
	if (!summoner && monster.isInSafeArea)
	{
		if (IsRepathDue(deltaTime))
			RandomWanderDestination(); // leads back towards the spawn position
		return;
	}
	if (UpdateAttackEnemy(deltaTime))
		return;

	startedFollowEnemy = false;
	UpdateEnemySearch(deltaTime);
	if (ValidTarget())
		return; // choosing a destination would clear it
	if (summoner &&
		Distance(monster.Position(), summoner->Position()) > monster.CurrentGameInstance()->minFollowSummonerDistance)
	{
		if (IsRepathDue(deltaTime))
			FollowSummoner();
		startedAggressive = isAggressiveWhileSummonerIdle;
	}
	else if ((randomedWanderElasped += deltaTime) >= randomedWanderDelay)
	{
		randomedWanderElasped = 0.0f;
		RandomWanderDestination();
		startedAggressive = !summoner || isAggressiveWhileSummonerIdle;
	}
}

bool MonsterActivityComponent::UpdateAttackEnemy(float deltaTime)
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	DamageableEntity *target = ValidTarget();
	if (!target)
	{
		monster.SetTargetEntity(nullptr);
		return false;
	}
	if (MonsterDatabase()->isprey ||
		Distance(monster.MovementTransform().Position(), target->Position()) > monster.GetAttackDistance(false))
		Chase(*target, deltaTime);
	else
		Attack(*target);
	return true;
}

bool MonsterActivityComponent::FindEnemy()
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	if (MonsterDatabase()->characteristic != MonsterCharacteristic::Aggressive || ValidTarget())
		return false;
	for (BaseCharacterEntity *other : monster.FindCharacters<BaseCharacterEntity>(MonsterDatabase()->visualRange))
	{
		if (other == &monster || other->IsDead() || !monster.IsEnemy(*other) ||
			!other->CanReceiveDamageFrom(&monster) || !other->ownerBuildingID.empty())
			continue;
		// Fish are left alone, and towers engage aggressive monsters only.
		const auto *otherMonster = dynamic_cast<BaseMonsterCharacterEntity *>(other);
		if (const MonsterCharacter *data = otherMonster ? otherMonster->monsterCharacter : nullptr)
			if (data->isfish || (monster.isTower && data->characteristic != MonsterCharacteristic::Aggressive))
				continue;
		monster.SetAttackTarget(other);
		return true;
	}
	return false;
}

void MonsterActivityComponent::FollowSummoner()
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	if (const BaseCharacterEntity *summoner = monster.Summoner())
	{
		monster.SetTargetEntity(nullptr);
		SetDestination(summoner->GetSummonPosition(), 0.0f);
	}
}

void MonsterActivityComponent::RandomWanderDestination()
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	Random &random = App().random;
	const float range = monster.isInWoori ? PennedWanderDistance : randomWanderDistance;
	const float x = random.Range(-1.0f, 1.0f) * range;
	const float z = random.Range(-1.0f, 1.0f) * range;
	const BaseCharacterEntity *summoner = monster.Summoner();
	monster.SetTargetEntity(nullptr);
	SetWanderDestination(summoner ? summoner->GetSummonPosition() : monster.SpawnPosition() + Vector3(x, 0.0f, z));
	randomedWanderDelay = random.Range(randomWanderDelayMin, randomWanderDelayMax);
}

void MonsterActivityComponent::SetDestination(Vector3 destination, float distance)
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	const Vector3 direction = Normalized(destination - monster.MovementTransform().Position());
	monster.isWandering = false;
	monster.PointClickMovement(destination - direction * (distance - monster.StoppingDistance()));
}

void MonsterActivityComponent::SetWanderDestination(Vector3 destination)
{
	CacheEntity().isWandering = true;
	CacheEntity().PointClickMovement(destination);
}

DamageableEntity *MonsterActivityComponent::ValidTarget() const
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	auto *target = monster.TryGetTargetEntity<DamageableEntity>();
	return target && target != &monster && !target->IsDead() && target->CanReceiveDamageFrom(&monster) ? target
																									   : nullptr;
}

void MonsterActivityComponent::UpdateEnemySearch(float deltaTime)
{
	if (!startedAggressive || (aggressiveElasped += deltaTime) < findEnemyDelay)
		return;
	startedAggressive = !FindEnemy();
	aggressiveElasped = startedAggressive ? findEnemyDelay - EnemySearchRetryInterval : 0.0f;
}

void MonsterActivityComponent::Chase(const DamageableEntity &target, float deltaTime)
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	if (!startedFollowEnemy)
	{
		startedFollowEnemy = true;
		startFollowEnemyElasped = repathCountDown = 0.0f;
	}
	if (IsRepathDue(deltaTime))
	{
		const Vector3 position = monster.Position();
		if (MonsterDatabase()->isprey)
			SetDestination(position + Normalized(position - target.Position()) * MonsterDatabase()->visualRange, 0.0f);
		else
			SetDestination(target.Position(), monster.GetAttackDistance(false) * ChaseReachFraction);
	}
	if (!monster.Summoner() && (startFollowEnemyElasped += deltaTime) >= followTargetDuration)
	{
		startedFollowEnemy = false;
		RandomWanderDestination();
	}
}

void MonsterActivityComponent::Attack(DamageableEntity &target)
{
	BaseMonsterCharacterEntity &monster = CacheEntity();
	startedFollowEnemy = false;
	monster.StopMove();

	const Vector3 direction = Normalized(target.Position() - monster.MovementTransform().Position());
	if (direction != Zero && IsGame2D())
		monster.SetLookRotation(LookRotation(direction));
	else if (direction != Zero)
	{
		const Quaternion facing = FromEuler({0.0f, ToEuler(LookRotation(direction)).y, 0.0f});
		monster.SetLookRotation(RotateTowards(monster.GetLookRotation(), facing, turnToEnemySpeed * DeltaTime()));
	}

	if (!monster.CanDoActions())
		return;
	BaseSkill *skill = nullptr;
	std::int16_t level = 0;
	if (MonsterDatabase()->RandomSkill(monster, skill, level) && skill)
		monster.SkillComponent().RequestUseSkill(skill->DataId(), false, target.OpponentAimTransform().Position());
	else
		monster.AttackComponent().RequestAttack(false);
}

bool MonsterActivityComponent::IsRepathDue(float deltaTime)
{
	if ((repathCountDown -= deltaTime) > 0.0f)
		return false;
	repathCountDown = RepathInterval;
	return true;
}

}
