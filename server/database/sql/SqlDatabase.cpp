#include "server/database/sql/SqlDatabase.h"

#include "engine/core/object/Describe.h"

namespace Talvaro::MMO
{

SqlDatabase::SqlDatabase(const char *tag, int mostConnections, int mostThreads)
	: BaseDatabase(mostThreads), tag(tag), connections([this] { return OpenConnection(); }, mostConnections)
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
