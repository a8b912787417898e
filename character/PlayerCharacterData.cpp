/*
 * Copies and serializes a whole player record. A copy from the same type goes through
 * CharacterData and then CopyPlayerFields, while a copy from another IPlayerCharacterData goes
 * through CloneTo and then separates the lists.
 */
#include "character/PlayerCharacterData.h"

#include "character/CopyRecords.h"
#include "character/PlayerCharacterDataExtension.h"

namespace Talvaro
{

PlayerCharacterData::PlayerCharacterData(const PlayerCharacterData &other)
	: ICharacterData(), IPlayerCharacterData(), CharacterData(other)
{
	CopyPlayerFields(other);
}

PlayerCharacterData &PlayerCharacterData::operator=(const PlayerCharacterData &other)
{
	if (this == &other)
		return *this;
	CharacterData::operator=(other);
	CopyPlayerFields(other);
	return *this;
}

PlayerCharacterData::PlayerCharacterData(IPlayerCharacterData &character)
{
	CloneTo(character, *this);
	// So far the records are shared.
	const auto makeOwn = [](auto &list) { CopyRecords(list, list); };
	// With one list as source and target, its shared records are replaced by copies. A list left
	// out here would go on sharing records with the source, and a change in place would show in
	// both characters.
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

// The copy constructor and the assignment both rely on this, so a field added to the class has to
// be added here too.
void PlayerCharacterData::CopyPlayerFields(const PlayerCharacterData &other)
{
	factionId = other.factionId;
	statPoint = other.statPoint;
	skillPoint = other.skillPoint;
	gold = other.gold;
	userGold = other.userGold;
	userCash = other.userCash;
	partyId = other.partyId;
	guildId = other.guildId;
	guildRole = other.guildRole;
	sharedGuildExp = other.sharedGuildExp;
	currentMapName = other.currentMapName;
	currentPosition = other.currentPosition;
	respawnMapName = other.respawnMapName;
	respawnPosition = other.respawnPosition;
	mountDataId = other.mountDataId;
	lastUpdate = other.lastUpdate;
	CopyRecords(other.hotkeys, hotkeys);
	CopyRecords(other.quests, quests);
}

}
