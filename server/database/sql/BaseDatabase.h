#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "character/records/Shared.h"
#include "character/social/SocialCharacterData.h"
#include "engine/core/scene/Component.h"
#include "server/database/jobs/JobQueue.h"
#include "server/database/jobs/OutageLog.h"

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

// A set of the tables that hold a character.
using CharacterTables = std::uint16_t;
namespace CharacterTable
{
constexpr CharacterTables Row = 1, Attributes = 2, Buffs = 4, Hotkeys = 8, Items = 16, Quests = 32, Skills = 64,
						  SkillUsages = 128, Summons = 256, All = 511;
}

// A character, and the tables in which it differs from the database.
struct CharacterUpdate
{
	Shared<PlayerCharacterData> character;
	CharacterTables tables = CharacterTable::All;
};

// What a map server needs of a player who enters.
struct TakenAccount
{
	bool isTokenValid = false;
	bool isLocked = false; // by this server, which owns the account from now on; only then is the rest read
	Shared<PlayerCharacterData> character = nullptr; // null if the user has no such character
	std::string instanceId = {};                     // see ReadCharacterInstance
	std::int32_t gold = 0, cash = 0;
	std::uint8_t userLevel = 0;
	std::vector<Shared<CharacterItem>> storage = {};
};

// The result of a gold or cash transaction.
struct BalanceChange
{
	std::int32_t balance = 0; // after the change
	bool isApplied = false;   // false if the balance would have left the range 0 to 2147483647
};

enum class GroupKind
{
	Party,
	Guild,
};

// A character's groups; 0: none.
struct CharacterGroups
{
	std::int32_t partyId = 0, guildId = 0;
};

// A guild's state after gaining experience.
struct GuildExpChange
{
	bool isFound = false;
	std::int16_t resultLevel = 1;
	std::int32_t resultExp = 0;
	std::int16_t resultSkillPoint = 0;
};

// The names of the ownership locks.
inline std::string AccountLock(const std::string &userId) // all its characters and its storage
{
	return "account " + userId;
}
inline std::string MapLock(const std::string &sceneName) // the buildings of an ordinary map
{
	return "map " + sceneName;
}
inline std::string BuildingLock(const std::string &id) // a building made in an instance; take it before writing the row
{
	return "building " + id;
}

// The MMO servers' persistent store for accounts, characters, buildings, storages, parties, guilds and friends. Each
// server has one, as a component.
//
// Operations block, are thread-safe and throw DatabaseError on failure. During play the main thread runs them as jobs;
// see DatabaseJobs.h. Name searches ignore the case of letters. Ids are case-sensitive.
class BaseDatabase : public Component
{
public:
	static constexpr std::uint8_t AUTH_TYPE_NORMAL = 1; // accounts with a name and a password

	static void Describe(ClassInfo<BaseDatabase> &c);

	// Reads the settings and opens the database. Throws DatabaseError if it is unusable.
	virtual void Initialize() {}
	// From now on a save doesn't wait for an unreachable database for ever, so that draining the jobs ends.
	virtual void BeginShutdown() {}
	// Waits for all jobs, then closes the connections. Later operations fail.
	virtual void Close() { jobs.Wait(); }

	// The job queue. The main thread must drain it before calling an operation directly, or earlier jobs could
	// overwrite newer values.
	JobQueue &Jobs() { return jobs; }
	OutageLog outages;

	// --- Transactions. `work` calls operations of this database and returns true to commit or false to roll back,
	// which is also the result. After a deadlock it runs again, so it must leave its inputs unchanged and overwrite its
	// outputs.
	using SaveWork = std::function<bool(BaseDatabase &database)>;
	// Inside another transaction this is a savepoint, which can roll back alone.
	virtual bool Transact(const std::function<bool()> &work) = 0;
	// A transaction that commits only while this server holds all its ownership locks (else LockLost) and whose outcome
	// is certain: if the connection breaks during the commit, it waits for the database and looks whether it landed.
	// An error therefore means that nothing was written, except for CommitUnknown after BeginShutdown.
	virtual bool CommitSave(const SaveWork &work) = 0;
	// The same, and returns these ownership locks once it has landed.
	bool CommitSaveAndUnlock(const SaveWork &work, const std::vector<std::string> &lockNames);

	// --- Ownership. A lock has one holder in the whole cluster and ends with its process.
	// Returns false at once if the lock is held, even by this server.
	virtual bool TryLock(const std::string &name) = 0;
	virtual void Unlock(const std::string &name) = 0; // never fails; does nothing unless this server holds the lock
	// Locks and reads an account for whoever shows its token. After an error it is not locked.
	TakenAccount TakeAccount(const std::string &userId, const std::string &accessToken, const std::string &characterId);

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
	// The newest character first, with only what the character list shows: weapons, attributes, skills and equipment.
	virtual std::vector<Shared<PlayerCharacterData>> ReadCharacters(const std::string &userId) = 0;
	virtual void UpdateCharacter(IPlayerCharacterData &character) = 0;
	// All or nothing. Deletes the old rows of all characters first, so an item that changed hands keeps its id. Skips
	// characters that have been deleted.
	virtual void UpdateCharacters(const std::vector<CharacterUpdate> &updates) = 0;
	virtual void DeleteCharacter(const std::string &userId, const std::string &id) = 0;
	// The same under the account's lock, with the party and the guild that the character leads. Returns the groups that
	// the character was in. While the lock is held, it deletes and returns nothing.
	std::optional<CharacterGroups> DeleteUnownedCharacter(const std::string &userId, const std::string &id);
	virtual std::int64_t FindCharacterName(const std::string &characterName) = 0;
	virtual std::vector<SocialCharacterData> FindCharacters(const std::string &characterName) = 0; // 20 at most
	// The instance that the character was last sent to, or empty.
	virtual std::string ReadCharacterInstance(const std::string &characterId) = 0;
	virtual void UpdateCharacterInstance(const std::string &characterId, const std::string &instanceId) = 0;

	// --- Friends. The relation is one-way: id2 is on the list of id1. An id of nobody is not added.
	// Returns false, and changes nothing, if the list is full.
	virtual bool CreateFriend(const std::string &id1, const std::string &id2) = 0;
	virtual void DeleteFriend(const std::string &id1, const std::string &id2) = 0;
	virtual std::vector<SocialCharacterData> ReadFriends(const std::string &id1) = 0;

	// --- Buildings, keyed by scene name.
	virtual void CreateBuilding(const std::string &mapName, const IBuildingSaveData &saveData) = 0; // unlocked
	virtual std::vector<BuildingSaveData> ReadBuildings(const std::string &mapName) = 0;
	// Leaves out those whose BuildingLock is held.
	virtual std::vector<BuildingSaveData> ReadUnownedBuildings(const std::string &mapName) = 0;
	virtual void UpdateBuilding(const std::string &mapName, const IBuildingSaveData &building) = 0;
	virtual void DeleteBuilding(const std::string &mapName, const std::string &id) = 0;

	// --- Parties and guilds: what a transaction checks before it changes one.
	// Locks the group's row: other servers that do the same wait until the transaction ends. Returns the id of its
	// leader, or nothing if there is no such group.
	virtual std::optional<std::string> LockGroup(GroupKind kind, std::int32_t id) = 0;
	// 0 if the character has no group, or if its row is missing.
	virtual std::int32_t ReadGroupOf(GroupKind kind, const std::string &characterId) = 0;
	virtual std::int64_t CountGroupMembers(GroupKind kind, std::int32_t id) = 0;

	// --- Parties.
	virtual std::int32_t CreateParty(bool shareExp, bool shareItem, const std::string &leaderId) = 0; // returns the id
	virtual Shared<PartyData> ReadParty(std::int32_t id) = 0;
	virtual void UpdatePartyLeader(std::int32_t id, const std::string &leaderId) = 0;
	virtual void UpdateParty(std::int32_t id, bool shareExp, bool shareItem) = 0;
	virtual void DeleteParty(std::int32_t id) = 0;
	virtual void UpdateCharacterParty(const std::string &characterId, std::int32_t partyId) = 0; // 0: none

	// --- Guilds.
	virtual std::int32_t CreateGuild(const std::string &guildName, const std::string &leaderId) = 0; // returns the id
	// Inside a transaction, from FindGuildName to CreateGuild: other servers that do the same wait until it ends.
	virtual void LockGuildNames() = 0;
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
	// Compare-and-swap: returns false and changes nothing if the guild is gone or its storage differs from `expected`,
	// which is what ReadStorageItems returned.
	virtual bool ReplaceGuildStorageItems(std::int32_t guildId, const std::vector<Shared<CharacterItem>> &expected,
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
