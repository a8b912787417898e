#pragma once

namespace Talvaro::MMO
{

class SqlConnection;

// Brings an SQLite file to today's form: makes the tables that are missing and adds the columns and indexes that files
// of older versions lack. Several processes may do so at once.
void UpdateSchema(SqlConnection &connection);

}
