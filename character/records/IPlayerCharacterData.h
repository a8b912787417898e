/*
 * Extends the character interface with what only players have: points, money, memberships, places,
 * hotkeys and quests. Single values go through getter and setter pairs, so an implementation can
 * act on each write, whereas the lists are handed out by reference and changed in place. Code that
 * holds an ICharacterData finds out whether it is a player by a dynamic_cast to this class.
 */
#pragma once

#include "character/records/ICharacterData.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

// Enough for the references below; code that opens the records has to include their headers
// itself.
class CharacterHotkey;
class CharacterQuest;

// The additional data of a player character. An id of 0 means none.
class IPlayerCharacterData : public virtual ICharacterData
{
public:
	virtual std::int32_t FactionId() const = 0;
	virtual void SetFactionId(std::int32_t value) = 0;
	virtual std::int16_t StatPoint() const = 0;
	virtual void SetStatPoint(std::int16_t value) = 0;
	virtual std::int16_t SkillPoint() const = 0;
	virtual void SetSkillPoint(std::int16_t value) = 0;
	virtual std::int32_t Gold() const = 0;
	virtual void SetGold(std::int32_t value) = 0;
	virtual std::int32_t UserGold() const = 0; // in the player's bank
	virtual void SetUserGold(std::int32_t value) = 0;
	virtual std::int32_t UserCash() const = 0;
	virtual void SetUserCash(std::int32_t value) = 0;
	virtual std::int32_t PartyId() const = 0;
	virtual void SetPartyId(std::int32_t value) = 0;
	virtual std::int32_t GuildId() const = 0;
	virtual void SetGuildId(std::int32_t value) = 0;
	virtual std::uint8_t GuildRole() const = 0;
	virtual void SetGuildRole(std::uint8_t value) = 0;
	virtual std::int32_t SharedGuildExp() const = 0;
	virtual void SetSharedGuildExp(std::int32_t value) = 0;
	// PlayerCharacterData returns its own member here, so copy the string if the old name is still
	// needed after SetCurrentMapName.
	virtual const std::string &CurrentMapName() const = 0; // map id
	virtual void SetCurrentMapName(std::string value) = 0;
	virtual Vector3 CurrentPosition() const = 0;
	virtual void SetCurrentPosition(Vector3 value) = 0;
	virtual const std::string &RespawnMapName() const = 0;
	virtual void SetRespawnMapName(std::string value) = 0;
	virtual Vector3 RespawnPosition() const = 0;
	virtual void SetRespawnPosition(Vector3 value) = 0;
	virtual std::int32_t MountDataId() const = 0;
	virtual void SetMountDataId(std::int32_t value) = 0;
	virtual std::int32_t LastUpdate() const = 0; // timestamp of the last save
	virtual void SetLastUpdate(std::int32_t value) = 0;

	// Rebinding a hotkey puts a new record in its place, so a reference to an element may not
	// outlast it.
	virtual Records<CharacterHotkey> &Hotkeys() = 0;
	virtual Records<CharacterQuest> &Quests() = 0;
};

}
