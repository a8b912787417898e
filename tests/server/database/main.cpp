/*
 * Starts GoogleTest, calls WorkFolder up front, then runs the tests.
 */
#include <gtest/gtest.h>

#include "tests/server/database/TestServer.h"

int main(int count, char **arguments)
{
	testing::InitGoogleTest(&count, arguments);
	Talvaro::MMO::WorkFolder();
	return RUN_ALL_TESTS();
}
