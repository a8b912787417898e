#include "control/base/ActionRequests.h"

#include <algorithm>

#include "character/inventory/EquipWeapons.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/actors/Harvestable.h"
#include "core/actors/VehicleSeat.h"
#include "core/game/GameInstance.h"
#include "core/items/ItemExtension.h"
#include "core/items/WeaponType.h"
#include "core/language/TextKeys.h"
#include "core/skills/SimpleAreaFishingSkill.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "entity/combat/CombatQueries.h"
#include "world/harvesting/Fishing_Main.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"

namespace Talvaro
{

namespace
{

// Seconds.
constexpr double actionReplyTimeout = 1.0; // the server refuses an action silently
constexpr double autoReloadInterval = 0.5;
}

int IndexOfItem(BasePlayerCharacterEntity &character, const std::string &id)
{
	return id.empty() ? -1
					  : IndexOf(character.NonEquipItems(),
								[&](const CharacterItem &item) { return item.id == id && !IsEmptySlot(&item); });
}

void ActionRequests::Setup(BasePlayerCharacterEntity &value)
{
	character = &value;
}

void ActionRequests::ReloadAmmo()
{
	if (!character)
		return;
	const EquipWeapons &weapons = *character->GetEquipWeapons();
	if (!weapons.rightHand->IsAmmoFull())
		Reload(false);
	else if (!weapons.leftHand->IsAmmoFull())
		Reload(true);
}

bool ActionRequests::ReloadIfEmpty()
{
	if (character->App().clock.UnscaledTime() < nextAutoReloadTime)
		return false;
	const EquipWeapons &weapons = *character->GetEquipWeapons();
	for (const bool isLeftHand : {false, true})
	{
		const CharacterItem &weapon = isLeftHand ? *weapons.leftHand : *weapons.rightHand;
		if (weapon.IsAmmoEmpty() && character->AttackComponent().CanAttack() &&
			ItemExtension::CanAttack(weapon.GetWeaponItem(), character))
		{
			Reload(isLeftHand);
			AwaitAction(); // until then, the server would refuse an attack for want of ammunition
			return true;
		}
	}
	return false;
}

void ActionRequests::Reload(bool isLeftHand)
{
	nextAutoReloadTime = character->App().clock.UnscaledTime() + autoReloadInterval;
	character->AttackComponent().RequestReload(isLeftHand);
}

bool ActionRequests::Attack(bool isLeftHand, const BaseGameEntity *selected)
{
	if (IsAwaitingAction())
		return false;
	WarnOfSeat(&VehicleSeat::canAttack);
	if (BaseSkill *fishing = FishingSkill())
	{
		const auto *line = character->GetInChildren<Fishing_Main>();
		if (!line || !line->IsLineOut())
			return UseSkill({.skill = fishing}, isLeftHand);
		character->onRefusal(Localize("UI_HUD_LINE_IS_OUT"));
		return false;
	}
	if (!character->AttackComponent().RequestAttack(isLeftHand))
		return false;
	WarnOfTool(isLeftHand, selected);
	if (!CanHarvest(selected))
		WarnOfSafeArea();
	AwaitAction();
	return true;
}

bool ActionRequests::UseSkill(const UsingSkillData &use, bool isLeftHand)
{
	if (!use.skill || IsAwaitingAction())
		return false;
	bool isSent = false;
	if (use.itemId.empty())
	{
		CharacterSkillComponent &skills = character->SkillComponent();
		std::optional<Vector3> aim = use.aimPosition;
		if (use.skill == FishingSkill() && skills.CanUseSkill() && !AimCast(aim))
			return false;
		isSent = aim ? skills.RequestUseSkill(use.skill->DataId(), isLeftHand, *aim)
					 : skills.RequestUseSkill(use.skill->DataId(), isLeftHand);
	}
	else if (const auto index = static_cast<std::int16_t>(IndexOfItem(*character, use.itemId)); index >= 0)
	{
		PlayerItems &items = character->Items();
		isSent = use.aimPosition ? items.RequestUseSkillItem(index, isLeftHand, *use.aimPosition)
								 : items.RequestUseSkillItem(index, isLeftHand);
	}
	if (isSent && use.skill->IsAttack())
		WarnOfSafeArea();
	if (isSent)
		AwaitAction();
	return isSent;
}

BaseSkill *ActionRequests::FishingSkill() const
{
	const IWeaponItem *weapon = character->GetEquipWeapons()->GetRightHandWeaponItem();
	for (const auto &[skill, level] : character->Caches().Skills)
		if (weapon && dynamic_cast<SimpleAreaFishingSkill *>(skill) &&
			std::ranges::count(skill->availableWeapons, weapon->GetWeaponType()) > 0)
			return skill;
	return nullptr;
}

bool ActionRequests::AimCast(std::optional<Vector3> &aim) const
{
	const auto *fishing = character->GetInChildren<Fishing_Main>();
	if (!fishing)
		return true;
	aim = fishing->FindCast(aim);
	if (!aim)
	{
		character->onRefusal(Localize("UI_HUD_NO_OPEN_WATER"));
		return false;
	}
	const Vector3 offset = *aim - character->MovementTransform().Position();
	character->SetLookRotation(LookRotation({offset.x, 0.0f, offset.z}));
	return true;
}

bool ActionRequests::IsAwaitingAction() const
{
	return character->App().clock.UnscaledTime() < awaitActionUntil;
}

bool ActionRequests::IsActing() const
{
	return IsAwaitingAction() || character->IsPlayingActionAnimation() || character->action.isAttackingOrUsingSkill;
}

void ActionRequests::AwaitAction()
{
	if (!character->IsServer()) // a host has its answer already
		awaitActionUntil = character->App().clock.UnscaledTime() + actionReplyTimeout;
}

bool ActionRequests::WarnOfSeat(bool VehicleSeat::*permission) const
{
	if (!character->PassengingVehicleEntity() || character->PassengingVehicleSeat().*permission)
		return false;
	character->onRefusal(Localize("UI_HUD_GET_OFF_FIRST"));
	return true;
}

bool ActionRequests::WarnOfSafeArea() const
{
	if (!character->IsInSafeArea())
		return false;
	character->onRefusal(Localize("UI_HUD_SAFE_AREA"));
	return true;
}

bool ActionRequests::WarnOfTool(bool isLeftHand, const BaseGameEntity *selected) const
{
	const auto *target = dynamic_cast<const HarvestableEntity *>(selected);
	const Shared<CharacterItem> weapon = character->AttackComponent().GetAttackingData(isLeftHand).weapon;
	if (!target || !target->harvestable ||
		target->harvestable->CacheHarvestEffectivenesses().Contains(weapon->GetWeaponItem()->GetWeaponType()))
		return false;
	std::string tools;
	for (const auto &[type, effectiveness] : target->harvestable->CacheHarvestEffectivenesses())
		tools += (tools.empty() ? "" : ", ") + type->Title();
	character->onRefusal(Localize("UI_HUD_WRONG_TOOL", tools));
	return true;
}

bool ActionRequests::CanHarvest(const BaseGameEntity *selected) const
{
	constexpr float reach = 3.0f; // metres
	if (selected)
		return dynamic_cast<const HarvestableEntity *>(selected);
	return OverlapObjects(character->App(), character->Position(), reach,
						  GameInstance::Singleton()->harvestableLayer.Mask())
			   .Count() > 0;
}

}
