/*
 * Gives characters common access to their worn items and to the weapon set that is selected by
 * EquipWeaponSet.
 */
#include "character/ICharacterData.h"

#include "character/CharacterDataCache.h"
#include "character/CharacterLookups.h"
#include "character/EquipWeapons.h"

namespace Talvaro
{

ICharacterData::ICharacterData() = default;
ICharacterData::~ICharacterData() = default;

void ICharacterData::SetEquipItems(std::vector<Shared<CharacterItem>> value)
{
	EquipItems().Assign(std::move(value));
}

const Shared<EquipWeapons> &ICharacterData::EquipWeapons()
{
	// Indexing a record list is unchecked, so the selected set has to exist before it is read.
	FillWeaponSetsIfNeeded(*this, EquipWeaponSet());
	return SelectableWeaponSets()[EquipWeaponSet()];
}

void ICharacterData::SetEquipWeapons(Shared<Talvaro::EquipWeapons> value)
{
	FillWeaponSetsIfNeeded(*this, EquipWeaponSet());
	SelectableWeaponSets().Set(EquipWeaponSet(), std::move(value));
}

}
