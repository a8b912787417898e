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

// Which records ReadCharacter brings. The lists of the others stay empty.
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

// What a change of gold or cash has come to.
struct BalanceChange
{
	std::int32_t balance = 0; // afterwards
	bool isMoved = false;     // false: nothing was changed, since the balance would have left 0 to 2147483647
};

// What experience has made of a guild.
struct GuildExpChange
{
	bool isFound = false;
	std::int16_t resultLevel = 1;
	std::int32_t resultExp = 0;
	std::int16_t resultSkillPoint = 0;
};

// Where the MMO servers keep accounts, characters, buildings, storages, parties, guilds and friends. A server has one,
// as a component.
//
// The operations block, for milliseconds or until the database answers, and may be called from any thread. During play
// the main loop leaves them to jobs: see DatabaseJobs.h. What fails throws a DatabaseError. In names to look for, "%"
// stands for any letters and "_" for any one. Ids are compared to the letter.
class BaseDatabase : public Component
{
public:
	static constexpr std::uint8_t AUTH_TYPE_NORMAL = 1; // accounts with a name and a password

	static void Describe(ClassInfo<BaseDatabase> &c);

	// Reads the settings and opens the database. Throws a DatabaseError when a server can't work with it.
	virtual void Initialize() {}
	// Waits for all jobs, then ends the connections: operations that come later fail.
	virtual void Close() { jobs.Wait(); }

	// What the jobs run on. Before calling an operation itself, the main loop waits here: jobs that were started
	// earlier would otherwise bring back older values.
	JobQueue &Jobs() { return jobs; }

	// --- Accounts. Unknown ones have a balance and a level of 0.
	// Gives the user's id, or nothing for a wrong name or password.
	virtual std::string ValidateUserLogin(const std::string &username, const std::string &password) = 0;
	virtual bool ValidateAccessToken(const std::string &userId, const std::string &accessToken) = 0;
	virtual std::uint8_t GetUserLevel(const std::string &userId) = 0;
	virtual std::int32_t GetGold(const std::string &userId) = 0;
	virtual BalanceChange IncreaseGold(const std::string &userId, std::int32_t amount) = 0;
	virtual BalanceChange DecreaseGold(const std::string &userId, std::int32_t amount) = 0;
	virtual std::int32_t GetCash(const std::string &userId) = 0;
	virtual BalanceChange IncreaseCash(const std::string &userId, std::int32_t amount) = 0;
	virtual BalanceChange DecreaseCash(const std::string &userId, std::int32_t amount) = 0;
	virtual void UpdateAccessToken(const std::string &userId, const std::string &accessToken) = 0; // empty: none
	virtual void CreateUserLogin(const std::string &username, const std::string &password) = 0;
	virtual std::int64_t FindUsername(const std::string &username) = 0; // how many match

	// --- Characters. None when the user has no such character.
	virtual void CreateCharacter(const std::string &userId, IPlayerCharacterData &characterData) = 0;
	virtual Shared<PlayerCharacterData> ReadCharacter(const std::string &userId, const std::string &id,
													  const CharacterReadFlags &flags = {}) = 0;
	// The newest first, with what a character list shows: weapons, attributes, skills and what is worn.
	virtual std::vector<Shared<PlayerCharacterData>> ReadCharacters(const std::string &userId) = 0;
	virtual void UpdateCharacter(IPlayerCharacterData &character) = 0;
	virtual void DeleteCharacter(const std::string &userId, const std::string &id) = 0;
	virtual std::int64_t FindCharacterName(const std::string &characterName) = 0;
	virtual std::vector<SocialCharacterData> FindCharacters(const std::string &characterName) = 0; // 20 at most

	// --- Friends: those whom id1 has on his list.
	virtual void CreateFriend(const std::string &id1, const std::string &id2) = 0;
	virtual void DeleteFriend(const std::string &id1, const std::string &id2) = 0;
	virtual std::vector<SocialCharacterData> ReadFriends(const std::string &id1) = 0;

	// --- Buildings, by the name of the scene in which they stand.
	virtual void CreateBuilding(const std::string &mapName, const IBuildingSaveData &saveData) = 0; // unlocked
	virtual std::vector<BuildingSaveData> ReadBuildings(const std::string &mapName) = 0;
	virtual void UpdateBuilding(const std::string &mapName, const IBuildingSaveData &building) = 0;
	virtual void DeleteBuilding(const std::string &mapName, const std::string &id) = 0;

	// --- Parties.
	virtual std::int32_t CreateParty(bool shareExp, bool shareItem, const std::string &leaderId) = 0; // gives its id
	virtual Shared<PartyData> ReadParty(std::int32_t id) = 0;
	virtual void UpdatePartyLeader(std::int32_t id, const std::string &leaderId) = 0;
	virtual void UpdateParty(std::int32_t id, bool shareExp, bool shareItem) = 0;
	virtual void DeleteParty(std::int32_t id) = 0;
	virtual void UpdateCharacterParty(const std::string &characterId, std::int32_t partyId) = 0; // 0: none

	// --- Guilds.
	virtual std::int32_t CreateGuild(const std::string &guildName, const std::string &leaderId) = 0; // gives its id
	// On the main loop only.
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
									   std::int16_t skillPoint) = 0; // skillPoint: what the guild has left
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
	// A back end's destructor closes it first: jobs may still be calling its operations.
	explicit BaseDatabase(int mostThreads) : jobs(mostThreads) {}

private:
	JobQueue jobs;
};

}
