#pragma once

#include "character/inventory/CharacterItem.h"
#include "character/records/Shared.h"

namespace Talvaro
{

// What a character has in its hands: one of the sets that it can switch between.
class EquipWeapons
{
public:
	Shared<CharacterItem> rightHand = std::make_shared<CharacterItem>();
	Shared<CharacterItem> leftHand = std::make_shared<CharacterItem>();

	// None when the hand is empty or holds something else. A shield is no weapon.
	IWeaponItem *GetRightHandWeaponItem() const;
	IEquipmentItem *GetRightHandEquipmentItem() const;
	IWeaponItem *GetLeftHandWeaponItem() const;
	IShieldItem *GetLeftHandShieldItem() const;
	IEquipmentItem *GetLeftHandEquipmentItem() const;
	bool IsEmptyRightHandSlot() const { return IsEmptySlot(rightHand); }
	bool IsEmptyLeftHandSlot() const { return IsEmptySlot(leftHand); }
	bool NotEmptyRightHandSlot() const { return !IsEmptyRightHandSlot(); }
	bool NotEmptyLeftHandSlot() const { return !IsEmptyLeftHandSlot(); }

	// Gives a missing hand a record of its own.
	void Validate();

	void Serialize(NetWriter &writer) const; // see CharacterItem
	void Serialize(NetWriter &writer, bool isOwnerClient) const;
	void Deserialize(NetReader &reader);
	bool operator==(const EquipWeapons &other) const;
};

}
