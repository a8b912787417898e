/*
 * Makes deep copies of player characters and serializes them. Both copy constructors and the
 * assignment end in CopyFrom, which clones the character with shared records and then replaces
 * these by copies.
 */
#include "character/records/PlayerCharacterData.h"

#include "character/records/CopyRecords.h"
#include "character/records/PlayerCharacterDataExtension.h"

namespace Talvaro
{

PlayerCharacterData::PlayerCharacterData(const PlayerCharacterData &other)
	: ICharacterData(), IPlayerCharacterData(), CharacterData(), PlayerCharacterFields()
{
	*this = other;
}

PlayerCharacterData &PlayerCharacterData::operator=(const PlayerCharacterData &other)
{
	// Assigning a character to itself would only replace its records with copies.
	if (this != &other)
		CopyFrom(const_cast<PlayerCharacterData &>(other)); // CopyFrom does not modify it
	return *this;
}

PlayerCharacterData::PlayerCharacterData(IPlayerCharacterData &character)
{
	CopyFrom(character);
}

void PlayerCharacterData::CopyFrom(IPlayerCharacterData &character)
{
	CloneTo(character, *this);
	// CloneTo shares the records; replace each with a copy.
	const auto deepCopy = [](auto &list) { CopyRecords(list, list); };
	deepCopy(selectableEquipWeapons);
	deepCopy(attributes);
	deepCopy(skills);
	deepCopy(skillUsages);
	deepCopy(buffs);
	deepCopy(equipItems);
	deepCopy(nonEquipItems);
	deepCopy(summons);
	deepCopy(hotkeys);
	deepCopy(quests);
}

void PlayerCharacterData::Serialize(NetWriter &writer)
{
	SerializeCharacterData(*this, writer);
}

void PlayerCharacterData::Deserialize(NetReader &reader)
{
	DeserializeCharacterData(*this, reader);
}

}
