#include "server/database/sql/ConfigReader.h"

#include <gmock/gmock.h>

#include "tests/server/database/support/LogCapture.h"

namespace Talvaro::MMO
{

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ConfigReader, ReadsTheValueAfterAnOption)
{
	const std::vector<std::string> args = {"server",    "-mapPort", "7000",       "-mapPort",    "8",
										   "-chatPort", "many",     "-spawnMaps", "Town||Field", "-startMapServer"};
	const struct
	{
		const char *name;
		bool isGiven;
		int value;
	} cases[] = {
		{"-mapPort", true, 7000},
		{"-mapport", false, 5},
		{"-chatPort", false, 0},
		{"-startMapServer", false, 5}, // option without a value
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.name);
		int value = -2;
		EXPECT_EQ(ConfigReader::ReadArgs(args, c.name, value, 5), c.isGiven);
		EXPECT_EQ(value, c.value);
	}

	std::vector<std::string> maps;
	EXPECT_TRUE(ConfigReader::ReadArgs(args, "-spawnMaps", maps));
	EXPECT_THAT(maps, ElementsAre("Town", "", "Field"));
	EXPECT_TRUE(ConfigReader::IsArgsProvided(args, "-startMapServer"));
	EXPECT_FALSE(ConfigReader::IsArgsProvided(args, "-startChatServer"));
}

TEST(ConfigReader, UsesTheDefaultOnTypeMismatch)
{
	const Json config = *Json::Parse(R"({"port": 3306, "text": "3306", "fraction": 3.5, "huge": 4294967297,
		"flag": true, "list": ["Town", 5, "Field"]})");
	const struct
	{
		const char *name;
		bool isGiven;
		int value;
		const char *logged;
	} cases[] = {
		{"port", true, 3306, nullptr},     {"missing", false, 7, nullptr},
		{"text", false, 7, "is a string"}, {"fraction", false, 7, "\"fraction\" is"},
		{"huge", false, 7, "\"huge\" is"}, // its low 32 bits would be 1
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.name);
		LogCapture log;
		int value = -2;
		EXPECT_EQ(ConfigReader::ReadConfigs(config, c.name, value, 7), c.isGiven);
		EXPECT_EQ(value, c.value);
		if (c.logged)
			EXPECT_THAT(log.Problems(), ElementsAre(HasSubstr(c.logged)));
		else
			EXPECT_TRUE(log.Problems().empty());
	}

	bool flag = false;
	EXPECT_TRUE(ConfigReader::ReadConfigs(config, "flag", flag));
	EXPECT_TRUE(flag);
	std::vector<std::string> list;
	EXPECT_TRUE(ConfigReader::ReadConfigs(config, "list", list));
	EXPECT_THAT(list, ElementsAre("Town", "5", "Field"));
}

}
