#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <unordered_set>

#include "server/database/sql/ConnectionPool.h"
#include "server/database/sql/OwnershipLocks.h"

namespace Talvaro::MMO
{

// User locks (GET_LOCK) on a connection of their own. They end with that connection, also while this server lives on,
// so two tables fence it off:
// - `ownership` names the last taker of each lock. After a reconnect the locks are taken again only if it still names
//   this server: a lock that is merely free may have been taken and returned meanwhile.
// - A save locks its server's row in `serversave`. Whoever takes over from that server waits for the row, and so reads
//   only after the last commit.
class MySQLLocks final : public OwnershipLocks
{
public:
	// The strings must outlive this object.
	MySQLLocks(ConnectionPool::Factory open, const std::string &dbName, const std::string &serverId);

	bool TryLock(const std::string &name) override;
	void Unlock(const std::string &name) override;
	bool IsFree(const std::string &name) override;
	void Close() override;

	// Before a save: takes the locks again if their connection broke. Throws LockLost, from then on, if one has gone to
	// another server.
	void Restore();
	// Inside a save, on its connection: throws ConnectionLost unless the database still sees the locks held.
	void Verify(SqlConnection &saveConnection);

private:
	SqlConnection &Connection();
	void KeepAlive(const std::stop_token &stop);
	bool Take(const std::string &name);
	void Release(const std::string &name);
	std::string UserLockName(const std::string &name) const;
	std::string SessionLockName() const { return UserLockName("server " + serverId); }

	const ConnectionPool::Factory open;
	const std::string &dbName, &serverId;
	std::atomic<bool> isConnectionStale = false; // the database has dropped it, though the socket may look open

	std::mutex mutex;
	std::unique_ptr<SqlConnection> connection; // holds the session lock only while it holds all of `held`
	std::unordered_set<std::string> held;
	std::string lostLock; // the first that went to another server
	bool isClosed = false;

	std::condition_variable_any stopped;
	std::jthread keepAlive; // started with the first connection
};

}
