#pragma once

namespace Talvaro::MMO
{

class SqlConnection;

// Migrates an SQLite file to the current schema by adding missing tables, columns and indexes. Safe to run from several
// processes at once.
void UpdateSchema(SqlConnection &connection);

}
