#include "entity/character/BaseCharacterEntity.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/skills/BaseSkill.h"
#include "core/util/Saturate.h"
#include "engine/core/scene/Application.h"
#include "engine/net/replication/NetworkTransform.h"
#include "entity/character/CharacterSkillAndBuffComponent.h"
#include "entity/character/DamageRoll.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "model/base/BaseCharacterModel.h"
#include "session/manager/BaseGameNetworkManager.h"

// Damage, buffs, death and rewards.
namespace Talvaro
{

bool BaseCharacterEntity::CanReceiveDamageFrom(IGameEntity *attacker)
{
	const BaseGameEntity *source = attacker ? attacker->Entity() : nullptr;
	if (IsInSafeArea() || (source && source->IsInSafeArea()))
		return false;
	BaseCharacterEntity *character = AsCharacter(attacker);
	return !character || !IsAlly(*character);
}

void BaseCharacterEntity::ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon,
										const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel)
{
	if (!HasHitBoxes())
		ReceiveDamageFunction(attacker, weapon, damageAmounts, skill, skillLevel);
}

void BaseCharacterEntity::ReceiveDamageFunction(IGameEntity *attacker, const CharacterItem *weapon,
												const DamageAmounts &damageAmounts, BaseSkill *skill,
												std::int16_t skillLevel)
{
	if (!IsServer() || IsDead() || !CanReceiveDamageFrom(attacker))
		return;
	onReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
	BaseCharacterEntity *attackingCharacter = AsCharacter(attacker);
	NotifyEnemySpottedToAllies(attackingCharacter);
	if (attackingCharacter)
	{
		attackingCharacter->NotifyEnemySpottedToAllies(this);
		NetworkTransform::SetBond(*this, &PoseBonds::opponent, attackingCharacter->GetObjectId());
		NetworkTransform::SetBond(*attackingCharacter, &PoseBonds::opponent, GetObjectId());
	}

	BaseGameplayRule &rule = *CurrentGameplayRule();
	const DamageRoll roll = RollDamage(rule, App().random, attackingCharacter, *this, damageAmounts);
	if (roll.type == CombatAmountType::Miss)
		ReceivedDamage(attackingCharacter, roll.type, 0);
	else
	{
		const int damage =
			TruncateToInt(static_cast<float>(roll.damage) * GetDamageEffectiveness(attackingCharacter, weapon));
		currentHp -= damage;
		ReceivedDamage(attacker, roll.type, damage);
		rule.OnCharacterReceivedDamage(attackingCharacter, *this, roll.type, damage);
		skillComponent->InterruptCastingSkill();
		if (IsDead())
			ValidateRecovery(attacker);
		else if (skill && skill->IsDebuff())
			ApplyBuff(skill->DataId(), BuffType::SkillDebuff, skillLevel, attacker);
	}
	if (attackingCharacter && !IsDead())
		OnAttacked(*attackingCharacter);
}

void BaseCharacterEntity::ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage)
{
	DamageableEntity::ReceivedDamage(attacker, type, damage);
}

void BaseCharacterEntity::RequestCombatAmount(CombatAmountType type, int amount)
{
	DamageableEntity::RequestCombatAmount(type, amount);
}

void BaseCharacterEntity::ApplyBuff(int dataId, BuffType type, std::int16_t buffLevel, IGameEntity *buffApplier)
{
	if (!IsServer() || IsDead())
		return;
	if (const int index = IndexOfBuff(*this, dataId, type); index >= 0)
		buffs.RemoveAt(index);
	const Shared<CharacterBuff> buff = CharacterBuff::Create(type, dataId, buffLevel);
	buff->Apply(buffApplier);
	buffs.Add(buff);
	if (buff->GetDuration() <= 0.0f)
		CharacterSkillAndBuffComponent::ApplyInstantBuff(*this, *buff);
	onApplyBuff(dataId, type, buffLevel);
}

void BaseCharacterEntity::ValidateRecovery(IGameEntity *causer)
{
	if (!IsServer())
		return;
	const auto clamp = [](SyncField<std::int32_t> &value, int max) { value = std::max(std::min<int>(value, max), 0); };
	const CharacterDataCache &cache = Caches();
	clamp(currentHp, cache.MaxHp);
	clamp(currentMp, cache.MaxMp);
	clamp(currentPirodo, cache.MaxPirodo);
	clamp(currentFood, cache.MaxFood);
	clamp(currentWater, cache.MaxWater);
	if (IsDead())
		Killed(causer);
}

void BaseCharacterEntity::Killed(IGameEntity *)
{
	StopRoutines();
	skillComponent->InterruptCastingSkill();
	if (!buffs.IsEmpty())
		buffs.Clear();
	if (!skillUsages.IsEmpty())
		skillUsages.Clear();
	RequestOnDead();
}

void BaseCharacterEntity::Respawn()
{
	if (!IsServer() || !IsDead())
		return;
	const CharacterDataCache &cache = Caches();
	currentHp = cache.MaxHp;
	currentMp = cache.MaxMp;
	currentPirodo = cache.MaxPirodo;
	currentFood = cache.MaxFood;
	currentWater = cache.MaxWater;
	respawnGroundedCheckCountDown = RespawnGroundedCheckDuration;
	RequestOnRespawn();
}

void BaseCharacterEntity::RewardExp(const Reward &reward, float multiplier, RewardGivenType rewardGivenType)
{
	if (!IsServer())
		return;
	BaseGameplayRule &rule = *CurrentGameplayRule();
	if (BaseGameNetworkManager *session = OwnerSession())
		session->SendNotifyRewardExp(GetConnectionId(),
									 rule.GetGivenReward(*this, reward, multiplier, rewardGivenType).exp);
	if (rule.RewardExp(*this, reward, multiplier, rewardGivenType))
		RequestOnLevelUp();
}

void BaseCharacterEntity::RewardCurrencies(const Reward &reward, float multiplier, RewardGivenType rewardGivenType)
{
	if (!IsServer())
		return;
	BaseGameplayRule &rule = *CurrentGameplayRule();
	if (BaseGameNetworkManager *session = OwnerSession())
		session->SendNotifyRewardGold(GetConnectionId(),
									  rule.GetGivenReward(*this, reward, multiplier, rewardGivenType).gold);
	rule.RewardCurrencies(*this, reward, multiplier, rewardGivenType);
}

// --- Notification of the owner

void BaseCharacterEntity::SendServerGameMessage(GameMessage message)
{
	if (BaseGameNetworkManager *session = OwnerSession())
		session->SendServerGameMessage(GetConnectionId(), message);
}

// The session, if the character has an owner to send messages to.
BaseGameNetworkManager *BaseCharacterEntity::OwnerSession() const
{
	return GetConnectionId() != NoConnection ? BaseGameNetworkManager::Singleton() : nullptr;
}

void BaseCharacterEntity::NetFuncOnDead()
{
	action.animActionType = {};
	onDead();
}

void BaseCharacterEntity::NetFuncOnRespawn()
{
	action.animActionType = {};
	onRespawn();
}

void BaseCharacterEntity::NetFuncOnLevelUp()
{
	if (const Ref<PoolDescriptor> &effect = CurrentGameInstance()->levelUpEffect)
		CharacterModel()->InstantiateEffect(effect);
	onLevelUp();
}

}
