#pragma once

#include "character/records/CharacterData.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/CharacterQuest.h"
#include "character/records/IPlayerCharacterData.h"

namespace Talvaro
{

// A player's character as plain data; see CharacterData.
class PlayerCharacterData : public CharacterData, public virtual IPlayerCharacterData
{
public:
	std::int32_t factionId = 0;
	std::int16_t statPoint = 0;
	std::int16_t skillPoint = 0;
	std::int32_t gold = 0;
	std::int32_t userGold = 0;
	std::int32_t userCash = 0;
	std::int32_t partyId = 0;
	std::int32_t guildId = 0;
	std::uint8_t guildRole = 0;
	std::int32_t sharedGuildExp = 0;
	std::string currentMapName;
	Vector3 currentPosition{0.0f};
	std::string respawnMapName;
	Vector3 respawnPosition{0.0f};
	std::int32_t mountDataId = 0;
	std::int32_t lastUpdate = 0;
	Records<CharacterHotkey> hotkeys;
	Records<CharacterQuest> quests;

	PlayerCharacterData() = default;
	// A deep copy, safe to hand to another thread. CloneTo makes a shallow copy that shares the records.
	PlayerCharacterData(const PlayerCharacterData &other);
	PlayerCharacterData &operator=(const PlayerCharacterData &other);
	// A deep copy of any player character, such as an entity.
	explicit PlayerCharacterData(IPlayerCharacterData &character);

	std::int32_t FactionId() const override { return factionId; }
	void SetFactionId(std::int32_t value) override { factionId = value; }
	std::int16_t StatPoint() const override { return statPoint; }
	void SetStatPoint(std::int16_t value) override { statPoint = value; }
	std::int16_t SkillPoint() const override { return skillPoint; }
	void SetSkillPoint(std::int16_t value) override { skillPoint = value; }
	std::int32_t Gold() const override { return gold; }
	void SetGold(std::int32_t value) override { gold = value; }
	std::int32_t UserGold() const override { return userGold; }
	void SetUserGold(std::int32_t value) override { userGold = value; }
	std::int32_t UserCash() const override { return userCash; }
	void SetUserCash(std::int32_t value) override { userCash = value; }
	std::int32_t PartyId() const override { return partyId; }
	void SetPartyId(std::int32_t value) override { partyId = value; }
	std::int32_t GuildId() const override { return guildId; }
	void SetGuildId(std::int32_t value) override { guildId = value; }
	std::uint8_t GuildRole() const override { return guildRole; }
	void SetGuildRole(std::uint8_t value) override { guildRole = value; }
	std::int32_t SharedGuildExp() const override { return sharedGuildExp; }
	void SetSharedGuildExp(std::int32_t value) override { sharedGuildExp = value; }
	const std::string &CurrentMapName() const override { return currentMapName; }
	void SetCurrentMapName(std::string value) override { currentMapName = std::move(value); }
	Vector3 CurrentPosition() const override { return currentPosition; }
	void SetCurrentPosition(Vector3 value) override { currentPosition = value; }
	const std::string &RespawnMapName() const override { return respawnMapName; }
	void SetRespawnMapName(std::string value) override { respawnMapName = std::move(value); }
	Vector3 RespawnPosition() const override { return respawnPosition; }
	void SetRespawnPosition(Vector3 value) override { respawnPosition = value; }
	std::int32_t MountDataId() const override { return mountDataId; }
	void SetMountDataId(std::int32_t value) override { mountDataId = value; }
	std::int32_t LastUpdate() const override { return lastUpdate; }
	void SetLastUpdate(std::int32_t value) override { lastUpdate = value; }

	Records<CharacterHotkey> &Hotkeys() override { return hotkeys; }
	Records<CharacterQuest> &Quests() override { return quests; }

	// Serializes the whole character, including owner-only fields. Party, guild, guild role and shared guild experience
	// are omitted and read back as 0.
	void Serialize(NetWriter &writer);
	void Deserialize(NetReader &reader);

private:
	void CopyFrom(IPlayerCharacterData &character);
};

}
