#include "entity/combat/CharacterSkillComponent.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/ActionTiming.h"
#include "entity/combat/BasePooledEntity.h"

namespace Talvaro
{

namespace
{

// The character's level in the skill, from all sources; empty if it does not have the skill.
std::optional<std::int16_t> FindSkillLevel(const BaseCharacterEntity &character, const BaseSkill *skill)
{
	const short *level = skill ? character.Caches().Skills.Find(skill) : nullptr;
	return level ? std::optional<std::int16_t>(*level) : std::nullopt;
}
}

void CharacterSkillComponent::Describe(ClassInfo<CharacterSkillComponent> &c)
{
	c.Base<Component>();
}

// --- Requests

bool CharacterSkillComponent::ValidateRequestUseSKill(int dataId, bool isLeftHand)
{
	BaseCharacterEntity &self = Character();
	const double now = App().clock.UnscaledTime();
	if (!CanUseSkill() || !self.action.TryRequest(now))
		return false;
	BaseSkill *skill = GameInstance::Skills().Find(dataId);
	const std::optional<std::int16_t> level = FindSkillLevel(self, skill);
	if (!level)
		return false;

	GameMessage message = GameMessage::None;
	if (CanStartSkill(*skill, *level, isLeftHand, message))
		return true;
	if (message != GameMessage::None)
		self.QueueGameMessage(message);
	return false;
}

bool CharacterSkillComponent::RequestUseSkill(int dataId, bool isLeftHand)
{
	if (!ValidateRequestUseSKill(dataId, isLeftHand))
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterSkillComponent::NetFuncUseSkill, dataId, isLeftHand);
	return true;
}

bool CharacterSkillComponent::RequestUseSkill(int dataId, bool isLeftHand, Vector3 aimPosition)
{
	if (!ValidateRequestUseSKill(dataId, isLeftHand))
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterSkillComponent::NetFuncUseSkillWithAimPosition, dataId,
										  isLeftHand, aimPosition);
	return true;
}

// --- Queries

bool CharacterSkillComponent::CanUseSkill() const
{
	const BaseCharacterEntity &self = Character();
	return self.CanDoActions() && !self.Caches().DisallowUseSkill &&
		   (!self.PassengingVehicleEntity() || self.PassengingVehicleSeat().canUseSkill);
}

bool CharacterSkillComponent::CanStartSkill(BaseSkill &skill, std::int16_t level, bool isLeftHand,
											GameMessage &gameMessage, bool isItem) const
{
	if (!skill.CanUse(&Character(), level, isLeftHand, gameMessage, isItem))
		return false;
	// An attack skill needs a usable weapon, even if the skill itself consumes no ammunition.
	if (!skill.IsAttack() || Character().ValidateAmmo(GetUsingSkillData(&skill, isLeftHand).weapon.get(), 1))
		return true;
	gameMessage = GameMessage::NoAmmo;
	return false;
}

AttackingData CharacterSkillComponent::GetUsingSkillData(BaseSkill *skill, bool isLeftHand) const
{
	AttackingData use = Character().AttackComponent().GetAttackingData(isLeftHand);
	BaseCharacterModel *model = Character().CharacterModel();
	if (skill &&
		(!model || model->UseSkillActivateAnimationType(*skill) == SkillActivateAnimationType::UseActivateAnimation))
	{
		// For a left-hand attack with a skill's data id, the model plays the skill's animation.
		use.animActionType = use.isLeftHand ? AnimActionType::AttackLeftHand : AnimActionType::SkillRightHand;
		use.animationDataId = skill->DataId();
	}
	else if (!skill || !skill->IsAttack())
	{
		use.animActionType = AnimActionType::None;
		use.animationDataId = 0;
	}
	return use;
}

float CharacterSkillComponent::CastingSkillCountDown() const
{
	return std::clamp(static_cast<float>(castingEndTime - App().clock.Time()), 0.0f, castingDuration);
}

bool CharacterSkillComponent::IsCastingSkillCanBeInterrupted() const
{
	const std::shared_ptr<const Cast> cast = latestCast.lock();
	return cast && cast->canBeInterrupted && !cast->isInterrupted;
}

bool CharacterSkillComponent::IsCastingSkillInterrupted() const
{
	const std::shared_ptr<const Cast> cast = latestCast.lock();
	return cast && cast->isInterrupted;
}

// --- The server's decisions

bool CharacterSkillComponent::StartSkill(BaseSkill &skill, std::int16_t level, bool isLeftHand,
										 std::optional<Vector3> aimPosition)
{
	const AttackingData use = GetUsingSkillData(&skill, isLeftHand);
	const auto index = static_cast<std::uint8_t>(
		GetRandomAnimationData(Character(), use.animActionType, use.animationDataId).animationIndex);
	return aimPosition
			   ? RequestPlaySkillAnimationWithAimPosition(use.isLeftHand, index, skill.DataId(), level, *aimPosition)
			   : RequestPlaySkillAnimation(use.isLeftHand, index, skill.DataId(), level);
}

bool CharacterSkillComponent::RequestPlaySkillAnimation(bool isLeftHand, std::uint8_t animationIndex, int dataId,
														std::int16_t level)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterSkillComponent::NetFuncPlayUseSkill, isLeftHand,
										  animationIndex, dataId, level);
	return true;
}

bool CharacterSkillComponent::RequestPlaySkillAnimationWithAimPosition(bool isLeftHand, std::uint8_t animationIndex,
																	   int dataId, std::int16_t level,
																	   Vector3 aimPosition)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterSkillComponent::NetFuncPlayUseSkillWithAimPosition,
										  isLeftHand, animationIndex, dataId, level, aimPosition);
	return true;
}

// Also sent for a death: a client may never see 0 hp if the character is revived at once.
void CharacterSkillComponent::InterruptCastingSkill()
{
	if (Character().IsServer() && IsCastingSkillCanBeInterrupted())
		Character().GetNetworkIdentity().Call(*this, &CharacterSkillComponent::NetFuncSkillCastingInterrupted);
}

// --- Remote functions

void CharacterSkillComponent::NetFuncUseSkill(std::int32_t dataId, bool isLeftHand)
{
	UseSkillFunction(dataId, isLeftHand, std::nullopt);
}

void CharacterSkillComponent::NetFuncUseSkillWithAimPosition(std::int32_t dataId, bool isLeftHand, Vector3 aimPosition)
{
	UseSkillFunction(dataId, isLeftHand, aimPosition);
}

void CharacterSkillComponent::NetFuncPlayUseSkill(bool isLeftHand, std::uint8_t animationIndex, std::int32_t dataId,
												  std::int16_t level)
{
	PlayUseSkillFunction(isLeftHand, animationIndex, dataId, level, std::nullopt);
}

void CharacterSkillComponent::NetFuncPlayUseSkillWithAimPosition(bool isLeftHand, std::uint8_t animationIndex,
																 std::int32_t dataId, std::int16_t level,
																 Vector3 aimPosition)
{
	PlayUseSkillFunction(isLeftHand, animationIndex, dataId, level, aimPosition);
}

// On a client the call can arrive after the local cast time is over. It then cancels the remaining triggers and
// removes the missiles and areas of those already played, which don't exist on the server.
void CharacterSkillComponent::NetFuncSkillCastingInterrupted()
{
	if (firstTriggerTime)
		BasePooledEntity::Recall(App(), Character(), *latestSkill, *firstTriggerTime);
	const std::shared_ptr<Cast> cast = latestCast.lock();
	if (!cast)
		return;
	cast->isInterrupted = true;
	castingDuration = 0.0f;
	// animActionType stays, so the character is busy until the cast time is over.
	Character().action.isAttackingOrUsingSkill = false;
	ForEachShownModel(Character(),
					  [](BaseCharacterModel &model)
					  {
						  model.StopActionAnimation();
						  model.StopSkillCastAnimation();
					  });
}

BaseCharacterEntity &CharacterSkillComponent::Character() const
{
	if (!character)
		character = Get<BaseCharacterEntity>();
	return *character;
}

void CharacterSkillComponent::UseSkillFunction(int dataId, bool isLeftHand, std::optional<Vector3> aimPosition)
{
	BaseCharacterEntity &self = Character();
	BaseSkill *skill = GameInstance::Skills().Find(dataId);
	const std::optional<std::int16_t> level = FindSkillLevel(self, skill);
	GameMessage ignored = GameMessage::None;
	if (CanUseSkill() && level && CanStartSkill(*skill, *level, isLeftHand, ignored))
		StartSkill(*skill, *level, isLeftHand, aimPosition);
}

void CharacterSkillComponent::PlayUseSkillFunction(bool isLeftHand, std::uint8_t animationIndex, int dataId,
												   std::int16_t level, std::optional<Vector3> aimPosition)
{
	BaseSkill *skill = GameInstance::Skills().Find(dataId);
	if (skill && level > 0)
		UseSkillRoutine(skill, level, isLeftHand, animationIndex, aimPosition);
	else
		Character().action.Clear();
}

// --- The routine

Routine CharacterSkillComponent::UseSkillRoutine(BaseSkill *skill, std::int16_t level, bool isLeftHand,
												 std::uint8_t animationIndex, std::optional<Vector3> aimPosition)
{
	BaseCharacterEntity &self = Character();
	const CharacterAttackComponent &attacks = self.AttackComponent();
	const AttackingData use = GetUsingSkillData(skill, isLeftHand);
	const AnimActionType type = use.animActionType;
	isLeftHand = use.isLeftHand;
	ActionTiming timing = GetAnimationData(self, type, use.animationDataId, animationIndex);
	const float period = 1.0f / self.GetAttackSpeed();
	const DamageInfo &damageInfo = GetWeaponDamageInfo(self, isLeftHand); // owned by game data
	const DamageAmounts damageAmounts = skill->GetAttackDamages(self, level, isLeftHand);
	// Without an animation the skill triggers once and ends with its cast.
	const bool hasAnimation = timing.totalDuration > 0.0f;
	if (!hasAnimation)
		timing = {};

	const std::uint32_t action = self.action.Begin(type, attacks.GetMoveSpeedRateWhileAttackOrUseSkill(type, skill));
	const auto cast = std::make_shared<Cast>(Cast{.canBeInterrupted = skill->canBeInterruptedWhileCasting});
	latestCast = cast;
	latestSkill = skill;
	firstTriggerTime.reset();
	castingDuration = std::max(skill->GetCastDuration(level), 0.0f);
	castingEndTime = App().clock.Time() + castingDuration;
	const double start = self.action.StartTime(App().clock.UnscaledTime()) + castingDuration;
	const double lead = RequestLead(self);
	if (castingDuration > 0.0f)
		ForEachShownModel(self,
						  [&](BaseCharacterModel &model)
						  {
							  model.InstantiateEffect(skill->GetSkillCastEffect());
							  model.PlaySkillCastClip(skill->DataId(), castingDuration);
						  });
	if (self.IsServer())
		PaySkillCost(*skill, level); // may kill, and so interrupt this cast

	co_await Until(App(), start);
	cast->canBeInterrupted = false;
	if (!cast->isInterrupted)
		ForEachShownModel(
			self, [&](BaseCharacterModel &model)
			{ model.PlayActionAnimation(type, use.animationDataId, animationIndex, timing.PlaySpeed(period)); });

	const std::vector<double> times = timing.TriggerTimes(period);
	for (std::size_t i = 0; i < times.size() && !cast->isInterrupted; ++i)
	{
		co_await Until(App(), start + times[i]);
		if (cast->isInterrupted)
			break;
		if (i == 0 && latestCast.lock() == cast)
			firstTriggerTime = App().clock.UnscaledTime();
		ForEachShownModel(self, [&](BaseCharacterModel &model) { model.PlayWeaponLaunchEffect(type); });
		Vector3 aim = attacks.GetAttackAimPosition(damageInfo, isLeftHand);
		if (skill->HasCustomAimControls())
			aim = aimPosition.value_or(
				self.HasAimPosition() ? aim : attacks.GetDefaultAttackAimPosition(damageInfo, isLeftHand));
		const int hitIndex = static_cast<int>(i);
		onUseSkillRoutine(skill, level, isLeftHand, use.weapon.get(), hitIndex, damageAmounts, aim);
		skill->ApplySkill(self, level, isLeftHand, use.weapon.get(), hitIndex, damageAmounts, aim);
	}
	const double end = hasAnimation && !cast->isInterrupted ? start + period : start;
	co_await Until(App(), end - lead);
	self.action.End(action, end);
}

void CharacterSkillComponent::PaySkillCost(BaseSkill &skill, std::int16_t level)
{
	BaseCharacterEntity &self = Character();
	// An expired record stays in the list until the next tick.
	if (const int old = IndexOfSkillUsage(self, skill.DataId(), SkillUsageType::Skill); old >= 0)
		self.SkillUsages().RemoveAt(old);
	const Shared<CharacterSkillUsage> usage = CharacterSkillUsage::Create(SkillUsageType::Skill, skill.DataId());
	usage->Use(self, level);
	self.SkillUsages().Add(usage);
	if (skill.NeedsWeapon())
		self.CurrentGameplayRule()->OnUseSkill(self);
	self.ValidateRecovery(&self); // an exhausted character pays with hp
}

}
