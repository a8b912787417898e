#include "server/database/mysql/MySQLLocks.h"

#include <fmt/core.h>

#include "core/util/GenericUtils.h"
#include "engine/core/text/Log.h"
#include "server/database/mysql/MySQLConnection.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

bool GetUserLock(SqlConnection &connection, const std::string &userLock, int waitSeconds = 0)
{
	return connection.Scalar("SELECT GET_LOCK(@name, @wait)", {{"@name", userLock}, {"@wait", waitSeconds}}) == 1;
}

// The id of the connection that holds the lock.
std::optional<std::int64_t> HolderOf(SqlConnection &connection, const std::string &userLock)
{
	return connection.Scalar("SELECT IS_USED_LOCK(@name)", {{"@name", userLock}});
}

std::string LastTakerOf(SqlConnection &connection, const std::string &name)
{
	RowsReader reader = connection.Read("SELECT serverId FROM ownership WHERE name=@name", {{"@name", name}});
	return reader.Read() ? reader.GetString("serverId") : std::string();
}

}

MySQLLocks::MySQLLocks(ConnectionPool::Factory open, const std::string &dbName, const std::string &serverId)
	: open(std::move(open)), dbName(dbName), serverId(serverId)
{
}

bool MySQLLocks::TryLock(const std::string &name)
{
	const std::lock_guard lock(mutex);
	return Take(name);
}

void MySQLLocks::Unlock(const std::string &name)
{
	const std::lock_guard lock(mutex);
	if (held.erase(name))
		Release(name);
}

bool MySQLLocks::IsFree(const std::string &name)
{
	const std::lock_guard lock(mutex);
	if (LastTakerOf(Connection(), name).empty())
		return true;
	if (!Take(name)) // taking it fences off a holder that is only disconnected
		return false;
	held.erase(name);
	Release(name);
	return true;
}

void MySQLLocks::Close()
{
	const std::lock_guard lock(mutex);
	keepAlive.request_stop();
	isClosed = true;
	held.clear();
	connection = nullptr;
}

void MySQLLocks::Restore()
{
	const std::lock_guard lock(mutex);
	Connection();
}

void MySQLLocks::Verify(SqlConnection &saveConnection)
{
	// Without the mutex: its holder may be waiting for a save of another server, which may be waiting for this one.
	if (HolderOf(saveConnection, SessionLockName()))
		return;
	isConnectionStale = true;
	throw DatabaseError("The connection with the ownership locks has ended", DatabaseError::Kind::ConnectionLost);
}

SqlConnection &MySQLLocks::Connection()
{
	if (isClosed)
		throw DatabaseError("The database is closed");
	if (isConnectionStale.exchange(false) || (connection && !connection->IsAlive()))
		connection = nullptr;
	if (connection)
		return *connection;

	if (lostLock.empty())
	{
		std::unique_ptr<SqlConnection> fresh = open();
		// After a network failure the database may still keep the old connection, with the locks.
		if (const auto old = HolderOf(*fresh, SessionLockName()))
			fresh->Command(fmt::format("KILL {}", *old));

		for (const std::string &name : held)
		{
			const bool isTaken = GetUserLock(*fresh, UserLockName(name), 1);
			if (LastTakerOf(*fresh, name) != serverId)
			{
				lostLock = name;
				break;
			}
			if (!isTaken) // a takeover is under way, or the old connection is slow to end
				throw DatabaseError(fmt::format("The lock \"{}\" is not free yet", name),
									DatabaseError::Kind::Conflict);
		}
		if (lostLock.empty())
		{
			if (!GetUserLock(*fresh, SessionLockName(), 1))
				throw DatabaseError("The old connection has not ended yet", DatabaseError::Kind::Conflict);
			connection = std::move(fresh);
			if (!keepAlive.joinable())
				keepAlive = std::jthread([this](const std::stop_token &stop) { KeepAlive(stop); });
			return *connection;
		}
	}
	throw DatabaseError(fmt::format("Another server took the lock \"{}\" while the database was away", lostLock),
						DatabaseError::Kind::LockLost);
}

void MySQLLocks::KeepAlive(const std::stop_token &stop)
{
	std::unique_lock lock(mutex);
	while (!stopped.wait_for(lock, stop, MySQLConnection::IdleTimeout / 4, [&stop] { return stop.stop_requested(); }))
		try
		{
			Connection().Command("DO 1");
		}
		catch (const DatabaseError &error)
		{
			LogDevelopment("[MySQLLocks] The next save has to take the locks again: {}", error.what());
		}
}

bool MySQLLocks::Take(const std::string &name)
{
	if (held.contains(name) || !GetUserLock(Connection(), UserLockName(name)))
		return false;
	try
	{
		SqlConnection::Transaction transaction(*connection);
		if (const std::string last = LastTakerOf(*connection, name); !last.empty() && last != serverId)
			connection->Run("SELECT number FROM serversave WHERE serverId=@serverId FOR UPDATE", {{"@serverId", last}});
		connection->Run("INSERT INTO ownership (name, serverId) VALUES (@name, @serverId) "
						"ON DUPLICATE KEY UPDATE serverId=@serverId",
						{{"@name", name}, {"@serverId", serverId}});
		transaction.Commit();
	}
	catch (const DatabaseError &)
	{
		Release(name);
		throw;
	}
	held.insert(name);
	return true;
}

void MySQLLocks::Release(const std::string &name)
{
	if (!connection)
		return;
	try
	{
		connection->Run("DELETE FROM ownership WHERE name=@name AND serverId=@serverId;DO RELEASE_LOCK(@userLock)",
						{{"@name", name}, {"@serverId", serverId}, {"@userLock", UserLockName(name)}});
	}
	catch (const DatabaseError &error)
	{
		// Ending the connection frees the lock too; the others are taken again before the next save.
		LogDevelopment("[MySQLLocks] Reconnecting to return \"{}\": {}", name, error.what());
		connection = nullptr;
	}
}

// The names of user locks are shared by all databases of a server, ignore letter case and may be limited to 64
// characters, hence a hexadecimal digest.
std::string MySQLLocks::UserLockName(const std::string &name) const
{
	return "talvaro " + GenericUtils::GetMD5(dbName + "/" + name);
}

}
