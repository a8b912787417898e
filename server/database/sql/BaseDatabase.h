#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "character/records/Shared.h"
#include "character/social/SocialCharacterData.h"
#include "engine/core/scene/Component.h"
#include "server/database/jobs/JobQueue.h"

namespace Talvaro
{

class BuildingSaveData;
class CharacterItem;
class GuildData;
class IBuildingSaveData;
class IPlayerCharacterData;
class PartyData;
class PlayerCharacterData;
enum class StorageType : std::uint8_t;
struct GuildRoleData;

}

namespace Talvaro::MMO
{

struct StoredGuild;

// Selects the record lists that ReadCharacter loads. The others stay empty.
struct CharacterReadFlags
{
	bool withEquipWeapons = true;
	bool withAttributes = true;
	bool withSkills = true;
	bool withSkillUsages = true;
	bool withBuffs = true;
	bool withEquipItems = true;
	bool withNonEquipItems = true;
	bool withSummons = true;
	bool withHotkeys = true;
	bool withQuests = true;
};

// The result of a gold or cash transaction.
struct BalanceChange
{
	std::int32_t balance = 0; // after the change
	bool isApplied = false;   // false if the balance would have left the range 0 to 2147483647
};

// A guild's state after gaining experience.
struct GuildExpChange
{
	bool isFound = false;
	std::int16_t resultLevel = 1;
	std::int32_t resultExp = 0;
	std::int16_t resultSkillPoint = 0;
};

// The MMO servers' persistent store for accounts, characters, buildings, storages, parties, guilds and friends. Each
// server has one, as a component.
//
// Operations block, are thread-safe and throw DatabaseError on failure. During play the main thread runs them as jobs;
// see DatabaseJobs.h. Name searches use SQL LIKE, with the wildcards "%" and "_". Ids are case-sensitive.
class BaseDatabase : public Component
{
public:
	static constexpr std::uint8_t AUTH_TYPE_NORMAL = 1; // accounts with a name and a password

	static void Describe(ClassInfo<BaseDatabase> &c);

	// Reads the settings and opens the database. Throws DatabaseError if it is unusable.
	virtual void Initialize() {}
	// Waits for all jobs, then closes the connections. Later operations fail.
	virtual void Close() { jobs.Wait(); }

	// The job queue. The main thread must drain it before calling an operation directly, or earlier jobs could
	// overwrite newer values.
	JobQueue &Jobs() { return jobs; }

	// --- Accounts. An unknown account has a balance and a level of 0.
	// Returns the user id, or an empty string for a wrong name or password.
	virtual std::string ValidateUserLogin(const std::string &username, const std::string &password) = 0;
	virtual bool ValidateAccessToken(const std::string &userId, const std::string &accessToken) = 0;
	virtual std::uint8_t GetUserLevel(const std::string &userId) = 0;
	virtual std::int32_t GetGold(const std::string &userId) = 0;
	virtual BalanceChange IncreaseGold(const std::string &userId, std::int32_t amount) = 0;
	virtual BalanceChange DecreaseGold(const std::string &userId, std::int32_t amount) = 0;
	virtual std::int32_t GetCash(const std::string &userId) = 0;
	virtual BalanceChange IncreaseCash(const std::string &userId, std::int32_t amount) = 0;
	virtual BalanceChange DecreaseCash(const std::string &userId, std::int32_t amount) = 0;
	virtual void UpdateAccessToken(const std::string &userId, const std::string &accessToken) = 0; // empty clears it
	virtual void CreateUserLogin(const std::string &username, const std::string &password) = 0;
	virtual std::int64_t FindUsername(const std::string &username) = 0; // number of matches

	// --- Characters. ReadCharacter returns null if the user has no such character.
	virtual void CreateCharacter(const std::string &userId, IPlayerCharacterData &characterData) = 0;
	virtual Shared<PlayerCharacterData> ReadCharacter(const std::string &userId, const std::string &id,
													  const CharacterReadFlags &flags = {}) = 0;
	// Most recent first, with only what the character list shows: weapons, attributes, skills and equipment.
	virtual std::vector<Shared<PlayerCharacterData>> ReadCharacters(const std::string &userId) = 0;
	virtual void UpdateCharacter(IPlayerCharacterData &character) = 0;
	virtual void DeleteCharacter(const std::string &userId, const std::string &id) = 0;
	virtual std::int64_t FindCharacterName(const std::string &characterName) = 0;
	virtual std::vector<SocialCharacterData> FindCharacters(const std::string &characterName) = 0; // 20 at most

	// --- Friends. The relation is one-way: id2 is on the list of id1.
	virtual void CreateFriend(const std::string &id1, const std::string &id2) = 0;
	virtual void DeleteFriend(const std::string &id1, const std::string &id2) = 0;
	virtual std::vector<SocialCharacterData> ReadFriends(const std::string &id1) = 0;

	// --- Buildings, keyed by scene name.
	virtual void CreateBuilding(const std::string &mapName, const IBuildingSaveData &saveData) = 0; // unlocked
	virtual std::vector<BuildingSaveData> ReadBuildings(const std::string &mapName) = 0;
	virtual void UpdateBuilding(const std::string &mapName, const IBuildingSaveData &building) = 0;
	virtual void DeleteBuilding(const std::string &mapName, const std::string &id) = 0;

	// --- Parties.
	virtual std::int32_t CreateParty(bool shareExp, bool shareItem, const std::string &leaderId) = 0; // returns the id
	virtual Shared<PartyData> ReadParty(std::int32_t id) = 0;
	virtual void UpdatePartyLeader(std::int32_t id, const std::string &leaderId) = 0;
	virtual void UpdateParty(std::int32_t id, bool shareExp, bool shareItem) = 0;
	virtual void DeleteParty(std::int32_t id) = 0;
	virtual void UpdateCharacterParty(const std::string &characterId, std::int32_t partyId) = 0; // 0: none

	// --- Guilds.
	virtual std::int32_t CreateGuild(const std::string &guildName, const std::string &leaderId) = 0; // returns the id
	// Main thread only.
	Shared<GuildData> ReadGuild(std::int32_t id, const std::vector<GuildRoleData> &defaultGuildRoles);
	virtual Shared<StoredGuild> ReadStoredGuild(std::int32_t id) = 0;
	// `expTree`: experience needed for the next level, from level 1 on.
	virtual GuildExpChange IncreaseGuildExp(std::int32_t id, std::int32_t increaseExp,
											const std::vector<std::int32_t> &expTree) = 0;
	virtual void UpdateGuildLeader(std::int32_t id, const std::string &leaderId) = 0;
	virtual void UpdateGuildMessage(std::int32_t id, const std::string &guildMessage) = 0;
	virtual void UpdateGuildRole(std::int32_t id, std::uint8_t guildRole, const std::string &name, bool canInvite,
								 bool canKick, std::uint8_t shareExpPercentage) = 0;
	virtual void UpdateGuildMemberRole(const std::string &characterId, std::uint8_t guildRole) = 0;
	virtual void UpdateGuildSkillLevel(std::int32_t id, std::int32_t dataId, std::int16_t level,
									   std::int16_t skillPoint) = 0; // skillPoint: the guild's remaining points
	virtual void DeleteGuild(std::int32_t id) = 0;
	virtual std::int64_t FindGuildName(const std::string &guildName) = 0;
	virtual void UpdateCharacterGuild(const std::string &characterId, std::int32_t guildId, std::uint8_t guildRole) = 0;
	virtual std::int32_t GetGuildGold(std::int32_t guildId) = 0;
	virtual BalanceChange IncreaseGuildGold(std::int32_t guildId, std::int32_t amount) = 0;
	virtual BalanceChange DecreaseGuildGold(std::int32_t guildId, std::int32_t amount) = 0;

	// --- Storages. A write replaces the whole storage.
	virtual void UpdateStorageItems(StorageType storageType, const std::string &storageOwnerId,
									const std::vector<Shared<CharacterItem>> &characterItems) = 0;
	virtual std::vector<Shared<CharacterItem>> ReadStorageItems(StorageType storageType,
																const std::string &storageOwnerId) = 0;

protected:
	// A backend's destructor must call Close: jobs may still be calling its operations.
	explicit BaseDatabase(int maxThreads) : jobs(maxThreads) {}

private:
	JobQueue jobs;
};

}
