#include "character/records/PlayerCharacterData.h"

#include "character/records/CopyRecords.h"
#include "character/records/PlayerCharacterDataExtension.h"

namespace Talvaro
{

PlayerCharacterData::PlayerCharacterData(const PlayerCharacterData &other)
	: ICharacterData(), IPlayerCharacterData(), CharacterData()
{
	*this = other;
}

PlayerCharacterData &PlayerCharacterData::operator=(const PlayerCharacterData &other)
{
	if (this != &other)
		CopyFrom(const_cast<PlayerCharacterData &>(other)); // which is only read
	return *this;
}

PlayerCharacterData::PlayerCharacterData(IPlayerCharacterData &character)
{
	CopyFrom(character);
}

void PlayerCharacterData::CopyFrom(IPlayerCharacterData &character)
{
	CloneTo(character, *this);
	// So far the records are shared.
	const auto makeOwn = [](auto &list) { CopyRecords(list, list); };
	makeOwn(selectableEquipWeapons);
	makeOwn(attributes);
	makeOwn(skills);
	makeOwn(skillUsages);
	makeOwn(buffs);
	makeOwn(equipItems);
	makeOwn(nonEquipItems);
	makeOwn(summons);
	makeOwn(hotkeys);
	makeOwn(quests);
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
