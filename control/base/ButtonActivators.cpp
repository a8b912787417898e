#include "control/base/ButtonActivators.h"

#include <algorithm>

#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "control/base/BasePlayerCharacterController.h"
#include "control/input/InputManager.h"
#include "control/shooter/ShooterPlayerCharacterController.h"
#include "core/items/ZoomWeaponAbility.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/text/TextLayout.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/buildings/BuildingEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/travel/WarpPortalEntity.h"

namespace Talvaro
{

namespace
{

const BuildingEntity *AimedGhost()
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller && UICharacterHotkeys::UsingHotkey() ? controller->ConstructingBuildingEntity() : nullptr;
}

}

void ButtonActivator::Describe(ClassInfo<ButtonActivator> &c)
{
	c.Base<Component>();
	c.Fields<&ButtonActivator::activateObjects>();
}

void ButtonActivator::OnLateUpdate()
{
	SetObjectsActive(CanActivate());
}

void ButtonActivator::SetObjectsActive(bool canActivate) const
{
	for (SceneObject *object : activateObjects)
		if (object)
			object->SetActive(canActivate);
}

bool ButtonActivator::IsAlive()
{
	const BasePlayerCharacterEntity *character = BasePlayerCharacterController::GetOwningCharacter();
	return character && !character->IsDead();
}

void ActivateButtonActivator::Describe(ClassInfo<ActivateButtonActivator> &c)
{
	c.Base<ButtonActivator>();
	c.Fields<&ActivateButtonActivator::uiTextAction>();
}

void ActivateButtonActivator::OnLateUpdate()
{
	const std::optional<std::string> action = FindAction();
	SetObjectsActive(action.has_value());
	if (action)
		uiTextAction.SetText(*action);
}

bool ActivateButtonActivator::CanActivate() const
{
	return FindAction().has_value();
}

std::optional<std::string> ActivateButtonActivator::FindAction() const
{
	BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton();
	if (!IsAlive() || (hud && hud->IsNpcDialogVisible()) ||
		(UICharacterHotkeys::UsingHotkey() && !InputManager::IsMobile())) // the key ends the aim
		return {};
	const BasePlayerCharacterController &controller = *BasePlayerCharacterController::Singleton();
	if (const WarpPortalEntity *portal = controller.PlayerCharacterEntity()->WarpingPortal())
	{
		const BaseMapInfo *destination = portal->Destination();
		return destination ? Localize("UI_HUD_ACTION_ON", Localize("UI_HUD_ENTER"), EscapeTags(destination->Title()))
						   : Localize("UI_HUD_ENTER");
	}
	const BaseGameEntity *target = controller.FindUsable("Activate");
	if (!target)
		return {};
	return Localize("UI_HUD_ACTION_ON", Localize(target->TryGetUsage(*controller.PlayerCharacterEntity())->action),
					EscapeTags(target->Title()));
}

void PickUpButtonActivator::Describe(ClassInfo<PickUpButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool PickUpButtonActivator::CanActivate() const
{
	return IsAlive() && BasePlayerCharacterController::Singleton()->FindUsable("PickUpItem");
}

void LootButtonActivator::Describe(ClassInfo<LootButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool LootButtonActivator::CanActivate() const
{
	return IsAlive() && BasePlayerCharacterController::Singleton()->FindUsable("Loot");
}

void ZoomButtonActivator::Describe(ClassInfo<ZoomButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool ZoomButtonActivator::CanActivate() const
{
	const auto *shooter = dynamic_cast<ShooterPlayerCharacterController *>(BasePlayerCharacterController::Singleton());
	return shooter && dynamic_cast<ZoomWeaponAbility *>(shooter->WeaponAbility());
}

void BuildAimActivator::Describe(ClassInfo<BuildAimActivator> &c)
{
	c.Base<ButtonActivator>();
	c.Fields<&BuildAimActivator::objectRefusal, &BuildAimActivator::uiTextRefusal>();
}

bool BuildAimActivator::CanActivate() const
{
	const BuildingEntity *ghost = AimedGhost();
	return ghost && ghost->CanBuild();
}

void BuildAimActivator::OnLateUpdate()
{
	ButtonActivator::OnLateUpdate();
	const BuildingEntity *ghost = AimedGhost();
	const std::string refusal = ghost ? ghost->BuildRefusal() : "";
	uiTextRefusal.SetText(refusal);
	if (objectRefusal)
		objectRefusal->SetActive(!refusal.empty());
}

void ExitVehicleActivator::Describe(ClassInfo<ExitVehicleActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool ExitVehicleActivator::CanActivate() const
{
	const BasePlayerCharacterEntity *character = BasePlayerCharacterController::GetOwningCharacter();
	return character && character->PassengingVehicleEntity();
}

void ReloadButtonActivator::Describe(ClassInfo<ReloadButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool ReloadButtonActivator::CanActivate() const
{
	BasePlayerCharacterEntity *character = BasePlayerCharacterController::GetOwningCharacter();
	if (!character)
		return false;
	const EquipWeapons &weapons = *character->GetEquipWeapons();
	return !weapons.rightHand->IsAmmoFull() || !weapons.leftHand->IsAmmoFull();
}

void PointClickButtonActivator::Describe(ClassInfo<PointClickButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool PointClickButtonActivator::CanActivate() const
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller && !controller->IsShooter();
}

void ShooterButtonActivator::Describe(ClassInfo<ShooterButtonActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool ShooterButtonActivator::CanActivate() const
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller && controller->IsShooter();
}

void StatPointActivator::Describe(ClassInfo<StatPointActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool StatPointActivator::CanActivate() const
{
	const BasePlayerCharacterEntity *character = BasePlayerCharacterController::GetOwningCharacter();
	return character && AttributeExtension::AvailableStatPoints(*character) > 0.0f;
}

void HostActivator::Describe(ClassInfo<HostActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool HostActivator::CanActivate() const
{
	const auto *session = LanRpgNetworkManager::Singleton();
	return session && session->IsServer() && !session->IsOffline();
}

void SkillPointActivator::Describe(ClassInfo<SkillPointActivator> &c)
{
	c.Base<ButtonActivator>();
}

bool SkillPointActivator::CanActivate() const
{
	BasePlayerCharacterEntity *character = BasePlayerCharacterController::GetOwningCharacter();
	if (!character || character->SkillPoint() <= 0)
		return false;
	const auto canRaise = [&](const SkillLevels::Entry &entry)
	{
		GameMessage refusal = GameMessage::None;
		return entry.first->CanLevelUp(character, GetLearnedSkillLevel(*character, entry.first->DataId()), refusal);
	};
	return std::ranges::any_of(character->Caches().Skills, canRaise);
}

}
