/*
 * Makes the MySQL and SQLite database classes known to the class registry together.
 */
#include "server/database/RegisterDatabase.h"

#include "engine/core/object/Describe.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteDatabase.h"

namespace Talvaro::MMO
{

void RegisterDatabase()
{
	RegisterClasses<MySQLDatabase, SQLiteDatabase>();
}

}
