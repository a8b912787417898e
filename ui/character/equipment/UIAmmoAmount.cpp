/*
 * Shows for each hand how much ammunition is loaded and how much is left in reserve. One local
 * function does the work for a hand and is called with the record and views of the right hand,
 * then of the left.
 */
#include "ui/character/equipment/UIAmmoAmount.h"

#include "character/inventory/EquipWeapons.h"
#include "character/inventory/Inventory.h"
#include "character/records/ICharacterData.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"

namespace Talvaro
{

void UIAmmoAmount::Describe(ClassInfo<UIAmmoAmount> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIAmmoAmount::uiRightHandAmmoRoot, &UIAmmoAmount::uiTextRightHandCurrentAmmo,
			 &UIAmmoAmount::uiTextRightHandReserveAmmo, &UIAmmoAmount::uiLeftHandAmmoRoot,
			 &UIAmmoAmount::uiTextLeftHandCurrentAmmo, &UIAmmoAmount::uiTextLeftHandReserveAmmo>();
}

void UIAmmoAmount::UpdateData(ICharacterData &character)
{
	const auto updateHand =
		[&](const CharacterItem &item, SceneObject *handRoot, const TextRef &current, const TextRef &reserve)
	{
		const IWeaponItem *weapon = item.GetWeaponItem();
		// Stays null for an empty hand or a weapon that needs no ammunition. If it is set, there
		// is a weapon too, which the capacity test below relies on.
		const AmmoType *ammoType =
			weapon && weapon->GetWeaponType() ? weapon->GetWeaponType()->requireAmmoType : nullptr;
		SetActive(handRoot, ammoType != nullptr);
		current.SetActive(ammoType && weapon->AmmoCapacity() > 0);
		reserve.SetActive(ammoType != nullptr);
		if (!ammoType)
			return;
		current.Format(UIFormatKeys::UI_FORMAT_SIMPLE, item.ammo);
		// Counted per type over the character, so two weapons that share a type both show the full
		// count, for instance 40 and 40.
		reserve.Format(UIFormatKeys::UI_FORMAT_SIMPLE, CountAmmos(character, ammoType));
	};
	// Expects the weapon set and both of its hand records to be present; an empty hand must be an
	// empty record, not null.
	const EquipWeapons &weapons = *character.GetEquipWeapons();
	updateHand(*weapons.rightHand, uiRightHandAmmoRoot, uiTextRightHandCurrentAmmo, uiTextRightHandReserveAmmo);
	updateHand(*weapons.leftHand, uiLeftHandAmmoRoot, uiTextLeftHandCurrentAmmo, uiTextLeftHandReserveAmmo);
}

}
