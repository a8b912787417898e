/*
 * Shows which weapon set is in use and turns a toggle click into a request for another set. A
 * click changes no set here: OnLateUpdate waits until the player's set differs from
 * dirtyEquipWeaponSet or the deadline has passed, then calls UpdateActivatingObjects. That method
 * brings toggles and objects in line with the player's actual set and ends the wait.
 */
#include "ui/character/equipment/UIEquipWeaponsManager.h"

#include "control/base/ItemRequests.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/widgets/Toggle.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIEquipWeaponsManager::ActivatingObjects::Describe(ClassInfo<ActivatingObjects> &c)
{
	c.Fields<&ActivatingObjects::equipWeaponSet, &ActivatingObjects::toggle, &ActivatingObjects::gameObjects>();
}

void UIEquipWeaponsManager::Describe(ClassInfo<UIEquipWeaponsManager> &c)
{
	c.Base<Component>();
	c.MainField<&UIEquipWeaponsManager::activatingObjects>();
	c.Methods<&UIEquipWeaponsManager::OnClickSwitchEquipWeaponSet>();
}

void UIEquipWeaponsManager::OnClickSwitchEquipWeaponSet(std::uint8_t equipWeaponSet)
{
	constexpr double answerTime = 3.0; // seconds, after the rest of a blow
	// If no request goes out, the clicked toggle is put back at once instead of after the
	// deadline.
	if (LocalPlayerCharacter() && LocalItemRequests().SwitchWeaponSet(equipWeaponSet))
		answerDeadline = App().clock.UnscaledTime() + answerTime;
	else
		UpdateActivatingObjects();
}

void UIEquipWeaponsManager::UpdateActivatingObjects()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	dirtyEquipWeaponSet = player ? player->EquipWeaponSet() : 0;
	answerDeadline.reset();
	// The listeners added in OnCreate ignore changes while this is set; otherwise turning a toggle
	// on here could send a request of its own.
	updatingActivatingObjects = true;
	for (const ActivatingObjects &entry : activatingObjects)
	{
		const bool isActive = entry.equipWeaponSet == dirtyEquipWeaponSet;
		if (entry.toggle)
			entry.toggle->SetOn(isActive);
		SetActive(entry.gameObjects, isActive);
	}
	updatingActivatingObjects = false;
}

void UIEquipWeaponsManager::OnCreate()
{
	for (const ActivatingObjects &entry : activatingObjects)
		if (entry.toggle)
			entry.toggle->onValueChanged.Add(this,
											 [this, set = entry.equipWeaponSet](bool isOn)
											 {
												 if (isOn && !updatingActivatingObjects)
													 OnClickSwitchEquipWeaponSet(set);
											 });
}

void UIEquipWeaponsManager::OnLateUpdate()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// A refusal leaves the set as it was, so only the deadline can undo the click: with set 0 in
	// use and toggle 1 clicked, toggle 0 comes back after three seconds.
	if ((player && player->EquipWeaponSet() != dirtyEquipWeaponSet) ||
		(answerDeadline && App().clock.UnscaledTime() > *answerDeadline))
		UpdateActivatingObjects();
}

}
