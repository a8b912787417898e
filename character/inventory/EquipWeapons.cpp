/*
 * Gives typed access to the items in a character's two hands and sends both over the network. The
 * getters test for an empty slot first, so they can be called on a null or blank hand. Reading
 * replaces both hands together or, if the reader fails, neither.
 */
#include "character/inventory/EquipWeapons.h"

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

IWeaponItem *EquipWeapons::GetRightHandWeaponItem() const
{
	return NotEmptyRightHandSlot() ? rightHand->GetWeaponItem() : nullptr;
}

IEquipmentItem *EquipWeapons::GetRightHandEquipmentItem() const
{
	return NotEmptyRightHandSlot() ? rightHand->GetEquipmentItem() : nullptr;
}

IWeaponItem *EquipWeapons::GetLeftHandWeaponItem() const
{
	return NotEmptyLeftHandSlot() ? leftHand->GetWeaponItem() : nullptr;
}

IShieldItem *EquipWeapons::GetLeftHandShieldItem() const
{
	return NotEmptyLeftHandSlot() ? leftHand->GetShieldItem() : nullptr;
}

IEquipmentItem *EquipWeapons::GetLeftHandEquipmentItem() const
{
	return NotEmptyLeftHandSlot() ? leftHand->GetEquipmentItem() : nullptr;
}

void EquipWeapons::Validate()
{
	if (!rightHand)
		rightHand = std::make_shared<CharacterItem>();
	if (!leftHand)
		leftHand = std::make_shared<CharacterItem>();
}

void EquipWeapons::Serialize(NetWriter &writer) const
{
	Serialize(writer, writer.IsForOwner());
}

void EquipWeapons::Serialize(NetWriter &writer, bool isOwnerClient) const
{
	// A null hand is written as the Empty record, so the stream holds two records in any case.
	// Deserialize relies on this and on the order, right before left.
	for (const auto &hand : {rightHand, leftHand})
		(hand ? hand : CharacterItem::Empty())->Serialize(writer, isOwnerClient);
}

void EquipWeapons::Deserialize(NetReader &reader)
{
	// Read into copies: a hand may hold the Empty sentinel or a record that is shared with another list.
	Validate();
	const auto readRight = std::make_shared<CharacterItem>(*rightHand);
	const auto readLeft = std::make_shared<CharacterItem>(*leftHand);
	readRight->Deserialize(reader);
	readLeft->Deserialize(reader);
	if (reader.HasFailed())
		return;
	rightHand = readRight;
	leftHand = readLeft;
}

bool EquipWeapons::operator==(const EquipWeapons &other) const
{
	// Compares the records by value, not by pointer. Both hands of both sets must be non-null,
	// which Validate ensures.
	return *rightHand == *other.rightHand && *leftHand == *other.leftHand;
}

}
