#include "server/database/sqlite/SQLiteLocks.h"

#include <cerrno>
#include <filesystem>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <fmt/core.h>
#include <sys/mman.h>
#include <unistd.h>

#include "core/util/GenericUtils.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

// 60 bits of a hash that is the same in every build.
std::int64_t OffsetOfLock(const std::string &name)
{
	return std::stoll(GenericUtils::GetMD5(name).substr(0, 15), nullptr, 16);
}

flock ByteRange(short type, std::int64_t offset)
{
	return {.l_type = type, .l_whence = SEEK_SET, .l_start = offset, .l_len = 1, .l_pid = 0};
}

[[noreturn]] void FailWithErrno(const char *action, const std::string &name)
{
	throw DatabaseError(fmt::format("Can't {} \"{}\": {}", action, name, std::generic_category().message(errno)));
}

}

void SQLiteLocks::Open(const std::string &databasePath)
{
	Close();
	// Servers that reach the database through different links must meet at one file.
	std::error_code error;
	const std::filesystem::path resolved = std::filesystem::canonical(databasePath, error);
	const std::string path = resolved.string() + "-locks";

	const std::lock_guard lock(mutex);
	// Close on exec: a child process would keep the locks alive. A database without a file is private, like its locks.
	file = error ? memfd_create("locks", MFD_CLOEXEC) : open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0660);
	if (file < 0)
		FailWithErrno("open", path);
}

bool SQLiteLocks::TryLock(const std::string &name)
{
	const std::int64_t offset = OffsetOfLock(name);
	const std::lock_guard lock(mutex);
	if (held.contains(offset))
		return false;
	flock range = ByteRange(F_WRLCK, offset);
	if (fcntl(file, F_OFD_SETLK, &range) == 0)
		return held.insert(offset).second;
	if (errno != EAGAIN && errno != EACCES)
		FailWithErrno("lock", name);
	return false;
}

void SQLiteLocks::Unlock(const std::string &name)
{
	const std::int64_t offset = OffsetOfLock(name);
	const std::lock_guard lock(mutex);
	flock range = ByteRange(F_UNLCK, offset);
	if (held.erase(offset))
		fcntl(file, F_OFD_SETLK, &range);
}

bool SQLiteLocks::IsFree(const std::string &name)
{
	const std::int64_t offset = OffsetOfLock(name);
	const std::lock_guard lock(mutex);
	flock range = ByteRange(F_WRLCK, offset);
	if (fcntl(file, F_OFD_GETLK, &range) != 0)
		FailWithErrno("test the lock", name);
	return range.l_type == F_UNLCK && !held.contains(offset);
}

void SQLiteLocks::Close()
{
	const std::lock_guard lock(mutex);
	held.clear();
	if (file >= 0)
		close(std::exchange(file, -1));
}

}
