#pragma once

#include <memory>
#include <string>

#include <gtest/gtest.h>

#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

// An empty database on one of the back ends.
std::unique_ptr<SqlDatabase> MakeDatabase(const std::string &backEnd);

// A test that both back ends must pass.
class DatabaseTest : public testing::TestWithParam<const char *>
{
protected:
	const std::unique_ptr<SqlDatabase> owned = MakeDatabase(GetParam());
	SqlDatabase &database = *owned;

	// In any table.
	std::int64_t Count(const std::string &condition)
	{
		return *database.TakeConnection()->Scalar("SELECT COUNT(*) FROM " + condition);
	}
};

}

#define TEST_ON_EACH_DATABASE(Suite)                                                                                   \
	INSTANTIATE_TEST_SUITE_P(Each, Suite, testing::Values("SQLite", "MariaDB"),                                        \
							 [](const auto &info) { return std::string(info.param); })
