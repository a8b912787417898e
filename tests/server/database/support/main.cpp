#include <cstring>
#include <filesystem>

#include <gtest/gtest.h>

#include "tests/server/database/support/Workers.h"
#include "tests/support/MariaDbServer.h"

// In addition to GoogleTest's arguments, --long runs more iterations of the randomized tests.
int main(int count, char **arguments)
{
	using namespace Talvaro::MMO;
	int status = 0;
	if (IsWorker(count, arguments, status))
		return status;
	testing::InitGoogleTest(&count, arguments);
	for (int i = 1; i < count; ++i)
		isLong |= std::strcmp(arguments[i], "--long") == 0;
	std::filesystem::current_path(WorkFolder());
	return RUN_ALL_TESTS();
}
