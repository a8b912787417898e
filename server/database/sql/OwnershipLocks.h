#pragma once

#include <string>

namespace Talvaro::MMO
{

// Named locks with one holder among all servers of a database. They end with their process, so a dead server blocks
// nobody. Thread-safe; failures throw DatabaseError.
class OwnershipLocks
{
public:
	virtual ~OwnershipLocks() = default;

	// Returns false if the lock is held, even by this server.
	virtual bool TryLock(const std::string &name) = 0;
	// Never fails. Does nothing unless this server holds the lock.
	virtual void Unlock(const std::string &name) = 0;
	// True if nobody holds the lock and no earlier holder can write under it any more.
	virtual bool IsFree(const std::string &name) = 0;
	// Returns all locks. TryLock fails afterwards.
	virtual void Close() = 0;
};

}
