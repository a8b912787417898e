/*
 * Carries the game's database operations over to pooled SQL connections, while a backend supplies
 * OpenConnection and Locks. RunInTransaction is the core: it leases a connection, runs the given
 * work in a Transaction and commits, starting over after a conflict. Transact and CommitSave are
 * built on it. Work that calls RunInTransaction again gets the same connection, so the inner
 * transaction is a savepoint and a conflict travels out to the outermost call, which repeats the
 * whole.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "core/util/DevExtUtils.h"
#include "server/database/sql/BaseDatabase.h"
#include "server/database/sql/ConnectionPool.h"
#include "server/database/sql/DatabaseError.h"
#include "server/database/sql/OwnershipLocks.h"
#include "server/database/sql/SqlConnection.h"

namespace Talvaro::MMO
{

// The SQL implementation of all database operations. Backends provide the connections.
class SqlDatabase : public BaseDatabase
{
public:
	static void Describe(ClassInfo<SqlDatabase> &c);

	void Close() override;

	// Extension hooks, called on worker threads. All except readCharacterHook run inside the operation's transaction.
	static inline constinit DevExtHook<SqlDatabase, const std::string &, IPlayerCharacterData &> createCharacterHook{
		"SqlDatabase", "CreateCharacter"};
	// `constinit` rules out dynamic initialisation, so the hooks are ready even for code that runs
	// during static initialisation. As static members they are shared by all databases in the
	// process.
	static inline constinit DevExtHook<SqlDatabase, IPlayerCharacterData &> updateCharacterHook{"SqlDatabase",
																								"UpdateCharacter"};
	static inline constinit DevExtHook<SqlDatabase, const std::string &, const std::string &> deleteCharacterHook{
		"SqlDatabase", "DeleteCharacter"};
	static inline constinit DevExtHook<SqlDatabase, PlayerCharacterData &, const CharacterReadFlags &>
		readCharacterHook{"SqlDatabase", "ReadCharacter"};

	// Inside an operation, returns that operation's connection; otherwise any free one.
	ConnectionPool::Lease AcquireConnection() { return connections.Acquire(); }

	// Runs `work(connection)` in a transaction, with up to ten retries after a deadlock or lock timeout.
	template <class Work> auto RunInTransaction(Work &&work) -> std::invoke_result_t<Work, SqlConnection &>;

	// Commits if `work` returns true and rolls back if it returns false. A conflict runs `work`
	// again unless a transaction is already open, so it must give the right result when repeated.
	bool Transact(const std::function<bool()> &work) override;
	// Follows the same rules as Transact; the work receives this object and makes its changes
	// through it.
	bool CommitSave(const SaveWork &work) override;
	bool TryLock(const std::string &name) override { return Locks().TryLock(name); }
	void Unlock(const std::string &name) override { Locks().Unlock(name); }

	std::string ValidateUserLogin(const std::string &username, const std::string &password) override;
	bool ValidateAccessToken(const std::string &userId, const std::string &accessToken) override;
	std::uint8_t GetUserLevel(const std::string &userId) override;
	std::int32_t GetGold(const std::string &userId) override;
	BalanceChange IncreaseGold(const std::string &userId, std::int32_t amount) override;
	BalanceChange DecreaseGold(const std::string &userId, std::int32_t amount) override;
	std::int32_t GetCash(const std::string &userId) override;
	BalanceChange IncreaseCash(const std::string &userId, std::int32_t amount) override;
	BalanceChange DecreaseCash(const std::string &userId, std::int32_t amount) override;
	void UpdateAccessToken(const std::string &userId, const std::string &accessToken) override;
	void CreateUserLogin(const std::string &username, const std::string &password) override;
	std::int64_t FindUsername(const std::string &username) override;

	void CreateCharacter(const std::string &userId, IPlayerCharacterData &characterData) override;
	// Default arguments follow the static type of the call, so a call through BaseDatabase takes
	// the default declared there, not this one.
	Shared<PlayerCharacterData> ReadCharacter(const std::string &userId, const std::string &id,
											  const CharacterReadFlags &flags = {}) override;
	std::vector<Shared<PlayerCharacterData>> ReadCharacters(const std::string &userId) override;
	void UpdateCharacter(IPlayerCharacterData &character) override;
	void UpdateCharacters(const std::vector<CharacterUpdate> &updates) override;
	void DeleteCharacter(const std::string &userId, const std::string &id) override;
	std::int64_t FindCharacterName(const std::string &characterName) override;
	std::vector<SocialCharacterData> FindCharacters(const std::string &characterName) override;
	std::string ReadCharacterInstance(const std::string &characterId) override;
	void UpdateCharacterInstance(const std::string &characterId, const std::string &instanceId) override;

	bool CreateFriend(const std::string &id1, const std::string &id2) override;
	void DeleteFriend(const std::string &id1, const std::string &id2) override;
	std::vector<SocialCharacterData> ReadFriends(const std::string &id1) override;

	void CreateBuilding(const std::string &mapName, const IBuildingSaveData &saveData) override;
	std::vector<BuildingSaveData> ReadBuildings(const std::string &mapName) override;
	std::vector<BuildingSaveData> ReadUnownedBuildings(const std::string &mapName) override;
	void UpdateBuilding(const std::string &mapName, const IBuildingSaveData &building) override;
	void DeleteBuilding(const std::string &mapName, const std::string &id) override;

	std::optional<std::string> LockGroup(GroupKind kind, std::int32_t id) override;
	std::int32_t ReadGroupOf(GroupKind kind, const std::string &characterId) override;
	std::int64_t CountGroupMembers(GroupKind kind, std::int32_t id) override;

	std::int32_t CreateParty(bool shareExp, bool shareItem, const std::string &leaderId) override;
	Shared<PartyData> ReadParty(std::int32_t id) override;
	void UpdatePartyLeader(std::int32_t id, const std::string &leaderId) override;
	void UpdateParty(std::int32_t id, bool shareExp, bool shareItem) override;
	void DeleteParty(std::int32_t id) override;
	void UpdateCharacterParty(const std::string &characterId, std::int32_t partyId) override;

	std::int32_t CreateGuild(const std::string &guildName, const std::string &leaderId) override;
	Shared<StoredGuild> ReadStoredGuild(std::int32_t id) override;
	GuildExpChange IncreaseGuildExp(std::int32_t id, std::int32_t increaseExp,
									const std::vector<std::int32_t> &expTree) override;
	void UpdateGuildLeader(std::int32_t id, const std::string &leaderId) override;
	void UpdateGuildMessage(std::int32_t id, const std::string &guildMessage) override;
	void UpdateGuildRole(std::int32_t id, std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
						 std::uint8_t shareExpPercentage) override;
	void UpdateGuildMemberRole(const std::string &characterId, std::uint8_t guildRole) override;
	void UpdateGuildSkillLevel(std::int32_t id, std::int32_t dataId, std::int16_t level,
							   std::int16_t skillPoint) override;
	void DeleteGuild(std::int32_t id) override;
	std::int64_t FindGuildName(const std::string &guildName) override;
	void UpdateCharacterGuild(const std::string &characterId, std::int32_t guildId, std::uint8_t guildRole) override;
	std::int32_t GetGuildGold(std::int32_t guildId) override;
	BalanceChange IncreaseGuildGold(std::int32_t guildId, std::int32_t amount) override;
	BalanceChange DecreaseGuildGold(std::int32_t guildId, std::int32_t amount) override;

	void UpdateStorageItems(StorageType storageType, const std::string &storageOwnerId,
							const std::vector<Shared<CharacterItem>> &characterItems) override;
	bool ReplaceGuildStorageItems(std::int32_t guildId, const std::vector<Shared<CharacterItem>> &expected,
								  const std::vector<Shared<CharacterItem>> &characterItems) override;
	std::vector<Shared<CharacterItem>> ReadStorageItems(StorageType storageType,
														const std::string &storageOwnerId) override;

protected:
	// `tag` prefixes log lines.
	SqlDatabase(const char *tag, int maxConnections, int maxThreads);

	// Called by both pools through a lambda that captures `this`. It has no implementation until
	// the derived class is under construction, so the base constructor must not cause a connection
	// to be opened.
	virtual std::unique_ptr<SqlConnection> OpenConnection() = 0;
	// Used by TryLock and Unlock and, last of all, by Close, so the returned object must still
	// exist after the pools have closed.
	virtual OwnershipLocks &Locks() = 0;

	// Only the pointer is kept, so the text must outlive this object; a string literal does.
	const char *const tag;

private:
	static std::vector<SocialCharacterData> ReadMembers(SqlConnection &connection, std::string_view sql,
														SqlConnection::Parameters parameters);
	std::int64_t Count(std::string_view sql, SqlConnection::Parameters parameters);
	// Naming `struct BalanceQueries` in the parameter list is enough to declare it, so its
	// definition can stay out of this header.
	std::int32_t ReadBalance(const struct BalanceQueries &queries, SqlParameter id);
	// `amount` is 64-bit although balances are 32-bit, so even the smallest 32-bit amount,
	// -2147483648, can be negated without overflow.
	BalanceChange ChangeBalance(const BalanceQueries &queries, SqlParameter id, std::int64_t amount);

	ConnectionPool connections;
	ConnectionPool searchConnections; // a search reads every name, which must not hold up a save
};

template <class Work> auto SqlDatabase::RunInTransaction(Work &&work) -> std::invoke_result_t<Work, SqlConnection &>
{
	const auto connection = AcquireConnection();
	// With a transaction already open, a retry here would be pointless: the conflict has undone
	// the outer work too, so only the outermost call can repeat it. That call makes up to eleven
	// attempts, all on the connection leased above.
	for (int retriesLeft = connection->IsInTransaction() ? 0 : 10;; --retriesLeft)
	{
		try
		{
			// Built anew for each attempt. When `work` or Commit throws, the destructor of an
			// outermost transaction rolls back and clears the abort flag before the catch block
			// runs, so the next attempt starts clean.
			SqlConnection::Transaction transaction(*connection);
			if constexpr (std::is_void_v<std::invoke_result_t<Work, SqlConnection &>>)
			{
				work(*connection);
				transaction.Commit();
				return;
			}
			else
			{
				// Returned only after the commit; if Commit hits a conflict, this result is
				// dropped and `work` runs again.
				auto result = work(*connection);
				transaction.Commit();
				return result;
			}
		}
		catch (const DatabaseError &error)
		{
			// Duplicates, lost connections and other errors go straight to the caller, as do
			// exceptions that are not a DatabaseError, such as the one Transact throws to roll
			// back.
			if (error.kind != DatabaseError::Kind::Conflict || retriesLeft <= 0)
				throw;
		}
	}
}

}
