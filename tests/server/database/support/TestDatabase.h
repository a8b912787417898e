#pragma once

#include <memory>
#include <string>

#include <gtest/gtest.h>

#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

// An empty database on the named backend.
std::unique_ptr<SqlDatabase> MakeDatabase(const std::string &backEnd);

// A test that runs against both backends.
class DatabaseTest : public testing::TestWithParam<const char *>
{
protected:
	const std::unique_ptr<SqlDatabase> owned = MakeDatabase(GetParam());
	SqlDatabase &database = *owned;

	// Counts rows; `condition` is a table name with an optional WHERE clause.
	std::int64_t Count(const std::string &condition)
	{
		return *database.AcquireConnection()->Scalar("SELECT COUNT(*) FROM " + condition);
	}
};

}

#define TEST_ON_EACH_DATABASE(Suite)                                                                                   \
	INSTANTIATE_TEST_SUITE_P(Each, Suite, testing::Values("SQLite", "MariaDB"),                                        \
							 [](const auto &info) { return std::string(info.param); })
