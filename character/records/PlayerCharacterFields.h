#pragma once

#include <string>
#include <utility>

#include "character/records/IPlayerCharacterData.h"

namespace Talvaro
{

template <class T> using PlainField = T;

// The values that the record and the entity of a player's character hold alike, with their accessors: the record in
// plain fields, the entity in replicated ones (`Field` is PlainField or SyncField).
template <template <class> class Field> class PlayerCharacterFields : public virtual IPlayerCharacterData
{
public:
	Field<std::int32_t> factionId{};
	Field<std::int16_t> statPoint{};
	Field<std::int16_t> skillPoint{};
	Field<std::int32_t> gold{};
	Field<std::int32_t> userGold{};
	Field<std::int32_t> userCash{};
	Field<std::int32_t> partyId{};
	Field<std::int32_t> guildId{};
	Field<std::string> respawnMapName{};
	Field<Vector3> respawnPosition{};
	// Not replicated.
	std::uint8_t guildRole = 0;
	std::int32_t sharedGuildExp = 0;
	std::int32_t lastUpdate = 0;

	std::int32_t FactionId() const final { return factionId; }
	void SetFactionId(std::int32_t value) final { factionId = value; }
	std::int16_t StatPoint() const final { return statPoint; }
	void SetStatPoint(std::int16_t value) final { statPoint = value; }
	std::int16_t SkillPoint() const final { return skillPoint; }
	void SetSkillPoint(std::int16_t value) final { skillPoint = value; }
	std::int32_t Gold() const final { return gold; }
	void SetGold(std::int32_t value) final { gold = value; }
	std::int32_t UserGold() const final { return userGold; }
	void SetUserGold(std::int32_t value) final { userGold = value; }
	std::int32_t UserCash() const final { return userCash; }
	void SetUserCash(std::int32_t value) final { userCash = value; }
	std::int32_t PartyId() const final { return partyId; }
	void SetPartyId(std::int32_t value) final { partyId = value; }
	std::int32_t GuildId() const final { return guildId; }
	void SetGuildId(std::int32_t value) final { guildId = value; }
	std::uint8_t GuildRole() const final { return guildRole; }
	void SetGuildRole(std::uint8_t value) final { guildRole = value; }
	std::int32_t SharedGuildExp() const final { return sharedGuildExp; }
	void SetSharedGuildExp(std::int32_t value) final { sharedGuildExp = value; }
	const std::string &RespawnMapName() const final { return respawnMapName; }
	void SetRespawnMapName(std::string value) final { respawnMapName = std::move(value); }
	Vector3 RespawnPosition() const final { return respawnPosition; }
	void SetRespawnPosition(Vector3 value) final { respawnPosition = value; }
	std::int32_t LastUpdate() const final { return lastUpdate; }
	void SetLastUpdate(std::int32_t value) final { lastUpdate = value; }
};

}
