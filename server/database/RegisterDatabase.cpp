#include "server/database/RegisterDatabase.h"

#include "engine/core/Describe.h"
#include "server/database/MySQLDatabase.h"
#include "server/database/SQLiteDatabase.h"

namespace Talvaro::MMO
{

void RegisterDatabase()
{
	RegisterClasses<MySQLDatabase, SQLiteDatabase>();
}

}
