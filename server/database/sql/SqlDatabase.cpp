#include "server/database/sql/SqlDatabase.h"

#include "engine/core/object/Describe.h"

namespace Talvaro::MMO
{

SqlDatabase::SqlDatabase(const char *tag, int maxConnections, int maxThreads)
	: BaseDatabase(maxThreads), tag(tag), connections([this] { return OpenConnection(); }, maxConnections)
{
}

void SqlDatabase::Describe(ClassInfo<SqlDatabase> &c)
{
	c.Base<BaseDatabase>();
}

void SqlDatabase::Close()
{
	BaseDatabase::Close();
	connections.Close();
}

}
