/*
 * Handles a character's equipment on top of the lists that its implementation provides. Reading
 * the active weapon set falls back to a placeholder if the list is too short, while writing fills
 * the list first.
 */
#include "character/records/ICharacterData.h"

#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"

namespace Talvaro
{

ICharacterData::ICharacterData() = default;
ICharacterData::~ICharacterData() = default;

void ICharacterData::SetEquipItems(std::vector<Shared<CharacterItem>> value)
{
	EquipItems().Assign(std::move(value));
}

const Shared<EquipWeapons> &ICharacterData::GetEquipWeapons()
{
	const Records<EquipWeapons> &sets = SelectableWeaponSets();
	if (EquipWeaponSet() < sets.Count())
		return sets[EquipWeaponSet()];
	// Kept as a member because the method returns a reference. With 2 sets, index 1 comes from the
	// list and index 2 ends up here.
	if (!missingWeaponSet)
		missingWeaponSet = std::make_shared<EquipWeapons>();
	return missingWeaponSet;
}

void ICharacterData::SetEquipWeapons(Shared<EquipWeapons> value)
{
	FillWeaponSetsIfNeeded(*this, EquipWeaponSet());
	if (EquipWeaponSet() < SelectableWeaponSets().Count())
		SelectableWeaponSets().Set(EquipWeaponSet(), std::move(value));
	missingWeaponSet = nullptr; // it may be the value
}

}
