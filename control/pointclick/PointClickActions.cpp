// PlayerCharacterController: following the target, attacks and skills.
#include "control/pointclick/PlayerCharacterController.h"

#include <cmath>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "control/aiming/AreaSkillControls.h"
#include "control/input/InputManager.h"
#include "core/game/GameInstance.h"
#include "core/skills/BaseAreaSkill.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/vehicles/VehicleEntity.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/buildings/BuildingEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

std::optional<Vector3> PlayerCharacterController::UpdateAreaSkillAimControls(Vector2 aimAxes, BaseSkill &skill,
																			 short skillLevel,
																			 SceneObject *targetObject)
{
	const auto *areaSkill = dynamic_cast<BaseAreaSkill *>(&skill);
	if (!areaSkill)
		return {};
	return AreaSkillControls::UpdateAimControls(aimAxes, *areaSkill, skillLevel, targetObject);
}

void PlayerCharacterController::UseSkill(UsingSkillData use)
{
	// The follow logic or the keyboard step finds the target.
	if (AttackingCharacter() || controllerMode != PlayerCharacterControllerMode::PointClick)
		return SetQueueUsingSkill(std::move(use));

	const BaseSkill &skill = *use.skill;
	const bool needsEnemy = skill.IsAttack() && !skill.HasCustomAimControls();
	const bool needsFriend = !skill.IsAttack() && skill.RequiredTarget();
	BaseCharacterEntity *target = needsEnemy || needsFriend ? SelectedCharacter() : nullptr;
	if (!target && needsEnemy)
		target = FindNearestEnemy(
			std::max(skill.GetCastDistance(Character(), use.level, isLeftHandAttacking), lockAttackTargetDistance));
	if (target)
	{
		SetQueueUsingSkill(std::move(use));
		LockTarget(*target, needsEnemy ? TargetActionType::Attack : TargetActionType::UseSkill);
		StartFollowing();
	}
	else if (!needsFriend)
	{
		StopMove();
		SendSkill(use, isLeftHandAttacking);
		isFollowingTarget = false;
	}
}

// --- Following

void PlayerCharacterController::UpdateFollowTarget()
{
	BaseGameEntity *target = TargetEntity();
	if (!target && targetEntity.Identity() != 0) // it has vanished
		isFollowingTarget ? StopFollowing() : ClearTarget(true);
	if (!target || !isFollowingTarget)
		return;
	BasePlayerCharacterEntity &character = Character();
	const BaseSkill *skill = queueUsingSkill.skill;
	auto *targetCharacter = dynamic_cast<BaseCharacterEntity *>(target);
	if (targetActionType == TargetActionType::Attack && targetCharacter)
	{
		// A player is never chased.
		if (targetCharacter->IsDead() || targetCharacter->Caches().IsHide || target->Get<BasePlayerCharacterEntity>())
			StopFollowing();
		else if (!AttackingCharacter())
			return;
		else if (skill && !skill->IsAttack())
		{
			StopMove();
			RequestUsePendingSkill();
		}
		else
			AttackOrMoveToEntity(*targetCharacter);
	}
	else if (targetActionType == TargetActionType::UseSkill && targetCharacter)
	{
		if (skill && (target == &character || Approach(skill->GetApplyTransform(character, false).Position(),
													   target->Position(), GetUseSkillDistance())))
		{
			StopMove();
			TurnCharacterToEntity(target);
			RequestUsePendingSkill();
		}
		if (!queueUsingSkill.skill)
			targetActionType = TargetActionType::Undefined;
	}
	else if (targetActionType == TargetActionType::Undefined)
		FollowByKind(*target);
	else if (auto *corpse = dynamic_cast<DamageableEntity *>(target); corpse && lootsOnArrival)
		HasLoot(*corpse) ? ApproachLoot(*corpse) : StopFollowing();
}

void PlayerCharacterController::ApproachLoot(DamageableEntity &entity)
{
	const float trunk = entity.Get<HarvestableEntity>() ? 2.0f : 0.0f; // its origin lies inside
	if (!Approach(Character().MovementTransform().Position(), entity.Position(), Game().pickUpItemDistance + trunk))
		return;
	isFollowingTarget = false;
	if (BaseUISceneGameplay *ui = CacheUISceneGameplay())
		ui->OnShowLootBag(&entity);
}

void PlayerCharacterController::FollowByKind(BaseGameEntity &target)
{
	BasePlayerCharacterEntity &character = Character();
	if (auto *harvestable = target.Get<HarvestableEntity>())
		return harvestable->IsDead() ? StopFollowing() : AttackOrMoveToEntity(*harvestable);

	const bool isDrop = target.Get<ItemDropEntity>() != nullptr;
	const float reach = isDrop ? Game().pickUpItemDistance : Game().conversationDistance;
	// The request would be refused during the last blow of a fight.
	if (!Approach(character.MovementTransform().Position(), target.Position(), reach) || !character.CanDoActions())
		return;

	const ObjectId id = target.GetObjectId();
	auto *building = target.Get<BuildingEntity>();
	if (target.Get<NpcEntity>())
	{
		isFollowingTarget = false; // or a player who returns home would run back to the last talk
		character.Npc().RequestNpcActivate(id);
	}
	else if (building && isEditingBuilding)
		ShowCurrentBuildingDialog();
	else if (building || isDrop || target.Get<VehicleEntity>())
	{
		ClearTarget();
		if (building)
			ActivateBuilding(*building);
		else if (isDrop)
			character.Equipment().RequestPickupItem(id);
		else
			EnterVehicle(target);
	}
}

void PlayerCharacterController::StartFollowing()
{
	if (!std::exchange(isFollowingTarget, true))
		previousPointClickPosition.reset();
}

void PlayerCharacterController::StopFollowing()
{
	ClearQueueUsingSkill();
	StopMove();
	ClearTarget();
}

void PlayerCharacterController::StopMove()
{
	destination.reset();
	previousPointClickPosition.reset();
	Character().StopMove();
}

void PlayerCharacterController::LockTarget(BaseGameEntity &entity, TargetActionType actionType)
{
	selectedEntity = &entity;
	SetTarget(&entity, actionType, false);
}

void PlayerCharacterController::TurnCharacterToEntity(const BaseGameEntity *entity)
{
	const Vector3 direction =
		entity ? Normalized(entity->Position() - Character().MovementTransform().Position()) : Zero;
	if (direction != Zero)
		Character().SetLookRotation(LookRotation(direction));
}

BaseCharacterEntity *PlayerCharacterController::SelectedCharacter() const
{
	return dynamic_cast<BaseCharacterEntity *>(SelectedEntity());
}

BaseCharacterEntity *PlayerCharacterController::AsAttackable(BaseGameEntity *entity) const
{
	auto *other = dynamic_cast<BaseCharacterEntity *>(entity);
	return other && other != &Character() && !other->IsDead() && other->CanReceiveDamageFrom(&Character()) ? other
																										   : nullptr;
}

BaseCharacterEntity *PlayerCharacterController::AttackingCharacter() const
{
	return targetActionType == TargetActionType::Attack ? AsAttackable(targetEntity) : nullptr;
}

BaseCharacterEntity *PlayerCharacterController::FindNearestEnemy(float distance) const
{
	return Character().FindNearestAliveCharacter<BaseCharacterEntity>(distance, {.findForEnemy = true});
}

float PlayerCharacterController::GetAttackDistance() const
{
	const bool isAttackSkill = queueUsingSkill.skill && queueUsingSkill.skill->IsAttack();
	return (isAttackSkill ? GetUseSkillDistance() : Character().GetAttackDistance(isLeftHandAttacking)) -
		   Character().StoppingDistance();
}

float PlayerCharacterController::GetUseSkillDistance() const
{
	const BaseSkill *skill = queueUsingSkill.skill;
	return (skill ? skill->GetCastDistance(Character(), queueUsingSkill.level, false) : Game().conversationDistance) -
		   Character().StoppingDistance();
}

bool PlayerCharacterController::Approach(Vector3 from, Vector3 to, float distance)
{
	const bool isInReach = Distance(from, to) <= distance;
	if (isInReach)
		StopMove();
	else
		UpdateTargetEntityPosition(from, to, distance);
	return isInReach;
}

void PlayerCharacterController::UpdateTargetEntityPosition(Vector3 measuringPosition, Vector3 position, float distance)
{
	BasePlayerCharacterEntity &character = Character();
	if (character.IsPlayingActionAnimation())
		return;
	// A difference in height uses up part of the reach.
	Vector3 offset = position - measuringPosition;
	const float height = Is2D() ? 0.0f : std::exchange(offset.y, 0.0f);
	const float reach = std::max(distance - character.StoppingDistance(), 0.0f);
	const float standOff = std::sqrt(std::max(reach * reach - height * height, 0.0f));
	Vector3 goal = position - Normalized(offset) * standOff;
	// A goal inside a wall may snap to its wrong side, out of reach. Then head for the target itself.
	if (const auto snapped = Is2D() ? std::nullopt : App().Get<Navigation>().NearestPoint(goal, 5.0f);
		snapped && std::hypot(snapped->x - position.x, snapped->z - position.z) > standOff + 0.01f)
		goal = position;
	if (previousPointClickPosition && Distance(*previousPointClickPosition, goal) <= 0.01f)
		return;
	previousPointClickPosition = goal;
	character.PointClickMovement(goal);
}

// --- Attacks and skills

void PlayerCharacterController::AttackOrMoveToEntity(DamageableEntity &entity)
{
	BasePlayerCharacterEntity &character = Character();
	const BaseSkill *skill = queueUsingSkill.skill;
	if (!skill && FishingSkill())
	{
		StopFollowing();
		return RequestAttack();
	}
	bool isLeftHand = isLeftHandAttacking;
	const SceneObject *origin =
		skill ? &skill->GetApplyTransform(character, isLeftHand) : GetWeaponDamageTransform(character, isLeftHand);
	if (!Approach((origin ? *origin : character.Self()).Position(), entity.OpponentAimTransform().Position(),
				  GetAttackDistance()))
		return;
	TurnCharacterToEntity(&entity);
	if (skill)
		RequestUsePendingSkill();
	else
		RequestAttack();
}

void PlayerCharacterController::RequestAttack()
{
	if (SendAttack(isLeftHandAttacking))
		isLeftHandAttacking = !isLeftHandAttacking;
}

void PlayerCharacterController::RequestUsePendingSkill()
{
	if (!queueUsingSkill.skill || IsAwaitingAction() || !Character().CanUseSkill())
		return;
	if (SendSkill(std::exchange(queueUsingSkill, {}), isLeftHandAttacking))
		isLeftHandAttacking = !isLeftHandAttacking;
}

bool PlayerCharacterController::AimAtEnemy(float reach)
{
	BaseCharacterEntity *enemy = nullptr;
	if (wasdLockAttackTarget)
	{
		enemy = AsAttackable(selectedEntity);
		if (!enemy)
			enemy = AttackingCharacter();
		reach = std::max(reach, lockAttackTargetDistance);
	}
	if (!enemy)
		enemy = FindNearestEnemy(reach);
	// The replicated target steers missiles, so it must not stay a former one.
	if (!enemy)
	{
		ClearTarget(wasdLockAttackTarget);
		return false;
	}
	LockTarget(*enemy, TargetActionType::Attack);
	if (wasdLockAttackTarget)
		StartFollowing();
	else
		TurnCharacterToEntity(enemy);
	return wasdLockAttackTarget;
}

void PlayerCharacterController::UpdateWASDPendingSkill()
{
	destination.reset();
	const BaseSkill &skill = *queueUsingSkill.skill;
	// A skill that was aimed at a place needs no enemy.
	if (skill.IsAttack() && !queueUsingSkill.aimPosition)
	{
		if (AimAtEnemy(skill.GetCastDistance(Character(), queueUsingSkill.level, isLeftHandAttacking)))
			return;
	}
	else if (!skill.IsAttack() && skill.RequiredTarget())
	{
		BaseCharacterEntity *receiver = SelectedCharacter();
		if (!receiver)
			return;
		LockTarget(*receiver, TargetActionType::UseSkill);
		if (wasdLockAttackTarget)
			return StartFollowing();
		if (receiver != &Character())
			TurnCharacterToEntity(receiver);
	}
	RequestUsePendingSkill();
	isFollowingTarget = false;
}

void PlayerCharacterController::UpdateWASDAttack()
{
	destination.reset();
	if (FishingSkill())
		return RequestAttack();
	auto *harvestable = dynamic_cast<HarvestableEntity *>(SelectedEntity());
	const bool canHarvest = harvestable && !harvestable->IsDead();
	// A selected tree comes before enemies that let the player be. By touch the button shows the axe in hand, so the
	// tapped tree always comes first.
	const bool seeksEnemy = !canHarvest || (!InputManager::IsMobile() && IsAttacked());
	if (seeksEnemy && AimAtEnemy(Character().GetAttackDistance(isLeftHandAttacking)))
		return;
	if (canHarvest)
	{
		LockTarget(*harvestable, TargetActionType::Undefined);
		StartFollowing();
		return;
	}
	RequestAttack();
	isFollowingTarget = false;
}

}
