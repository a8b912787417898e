/*
 * Checks how settings are read from command line arguments and from JSON. Arguments are read
 * leniently, with a false return for a missing or unreadable value. In JSON a missing entry gives
 * the default, but a number of the wrong type throws.
 */
#include "server/database/sql/ConfigReader.h"

#include <gmock/gmock.h>

namespace Talvaro::MMO
{

using testing::ElementsAre;

TEST(ConfigReader, ReadsTheValueAfterAnOption)
{
	// "-mapPort" appears twice and the first value, 7000, wins.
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
		// -2 is none of the expected results, so it shows that the reader writes the value even
		// when it returns false. An absent option gives the default 5, but the unreadable "many"
		// gives 0.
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

TEST(ConfigReader, EndsOnAValueOfTheWrongType)
{
	const Json config = *Json::Parse(R"({"port": 3306, "text": "3306", "fraction": 3.5, "huge": 4294967297,
		"flag": true, "list": ["Town", 5, "Field"]})");
	int value = -2;
	EXPECT_TRUE(ConfigReader::ReadConfigs(config, "port", value, 7));
	EXPECT_EQ(value, 3306);
	EXPECT_FALSE(ConfigReader::ReadConfigs(config, "missing", value, 7));
	EXPECT_EQ(value, 7);
	for (const char *name : {"text", "fraction", "huge"}) // the low 32 bits of "huge" would be 1
		EXPECT_THROW(ConfigReader::ReadConfigs(config, name, value, 7), ConfigError) << name;

	bool flag = false;
	EXPECT_TRUE(ConfigReader::ReadConfigs(config, "flag", flag));
	EXPECT_TRUE(flag);
	// Lists are less strict than single numbers: the 5 between the names is read as the text "5".
	std::vector<std::string> list;
	EXPECT_TRUE(ConfigReader::ReadConfigs(config, "list", list));
	EXPECT_THAT(list, ElementsAre("Town", "5", "Field"));
}

}
