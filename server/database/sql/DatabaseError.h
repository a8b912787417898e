#pragma once

#include <stdexcept>
#include <string>

namespace Talvaro::MMO
{

// Thrown when a database operation fails.
class DatabaseError : public std::runtime_error
{
public:
	enum class Kind
	{
		Other,
		Duplicate,      // unique key violation
		Conflict,       // deadlock or lock timeout: the transaction is aborted and may be retried
		ConnectionLost, // the database is unreachable, closed the connection or can't write, as with a full disk
		LockLost,       // another server took one of this server's ownership locks; it must end without writing
		CommitUnknown,  // the server is shutting down and could not find out whether a save landed
	};

	explicit DatabaseError(const std::string &message, Kind kind = Kind::Other)
		: std::runtime_error(message), kind(kind)
	{
	}

	// If not, only the statement has failed, and a savepoint can roll back alone.
	bool AbortsTransaction() const { return AbortsTransaction(kind); }
	static bool AbortsTransaction(Kind kind) { return kind != Kind::Other && kind != Kind::Duplicate; }

	const Kind kind;
};

}
