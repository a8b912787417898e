#pragma once

#include "character/inventory/CharacterItem.h"
#include "character/records/Shared.h"

namespace Talvaro
{

// One weapon set: the items in a character's hands. A character can switch between several sets.
class EquipWeapons
{
public:
	Shared<CharacterItem> rightHand = std::make_shared<CharacterItem>();
	Shared<CharacterItem> leftHand = std::make_shared<CharacterItem>();

	// Null if the hand is empty or holds another item type. A shield does not count as a weapon.
	IWeaponItem *GetRightHandWeaponItem() const;
	IEquipmentItem *GetRightHandEquipmentItem() const;
	IWeaponItem *GetLeftHandWeaponItem() const;
	IShieldItem *GetLeftHandShieldItem() const;
	IEquipmentItem *GetLeftHandEquipmentItem() const;
	bool IsEmptyRightHandSlot() const { return IsEmptySlot(rightHand); }
	bool IsEmptyLeftHandSlot() const { return IsEmptySlot(leftHand); }
	bool NotEmptyRightHandSlot() const { return !IsEmptyRightHandSlot(); }
	bool NotEmptyLeftHandSlot() const { return !IsEmptyLeftHandSlot(); }

	// Replaces a null hand with a new blank record.
	void Validate();

	void Serialize(NetWriter &writer) const; // see CharacterItem
	void Serialize(NetWriter &writer, bool isOwnerClient) const;
	void Deserialize(NetReader &reader);
	bool operator==(const EquipWeapons &other) const;
};

}
