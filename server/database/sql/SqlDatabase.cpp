/*
 * Sets up the connection pools and adapts work with a yes-or-no result to RunInTransaction, which
 * saves go through as well.
 */
#include "server/database/sql/SqlDatabase.h"

#include "engine/core/object/Describe.h"

namespace Talvaro::MMO
{

SqlDatabase::SqlDatabase(const char *tag, int maxConnections, int maxThreads)
	: BaseDatabase(maxThreads), tag(tag), connections([this] { return OpenConnection(); }, maxConnections),
	  searchConnections([this] { return OpenConnection(); }, 1)
{
}

void SqlDatabase::Describe(ClassInfo<SqlDatabase> &c)
{
	c.Base<BaseDatabase>();
}

void SqlDatabase::Close()
{
	BeginShutdown();
	BaseDatabase::Close();
	connections.Close();
	searchConnections.Close();
	Locks().Close();
}

bool SqlDatabase::Transact(const std::function<bool()> &work)
{
	// Thrown when `work` returns false, to leave RunInTransaction before it commits. It is no
	// DatabaseError, so the retry loop lets it pass.
	struct RollBack
	{
	};
	try
	{
		RunInTransaction(
			[&](SqlConnection &)
			{
				if (!work())
					throw RollBack();
			});
		return true;
	}
	catch (const RollBack &)
	{
		return false;
	}
}

bool SqlDatabase::CommitSave(const SaveWork &work)
{
	return Transact([&] { return work(*this); });
}
}
