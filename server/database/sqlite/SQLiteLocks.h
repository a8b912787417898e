#pragma once

#include <cstdint>
#include <mutex>
#include <unordered_set>

#include "server/database/sql/OwnershipLocks.h"

namespace Talvaro::MMO
{

// Each lock is one byte of an empty file beside the database, at an offset hashed from its name. They are open file
// description locks: these separate two servers in one process too, and the kernel frees them when the process dies.
class SQLiteLocks final : public OwnershipLocks
{
public:
	~SQLiteLocks() override { Close(); }

	void Open(const std::string &databasePath);

	bool TryLock(const std::string &name) override;
	void Unlock(const std::string &name) override;
	bool IsFree(const std::string &name) override;
	void Close() override;

private:
	std::mutex mutex;
	int file = -1;
	std::unordered_set<std::int64_t> held; // offsets
};

}
