#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/core/content/Json.h"

namespace Talvaro::MMO
{

// Reads the settings of servers: a switch of the command line, else a key of a configuration file, else a default.
//
//   if (!ConfigReader::ReadArgs(arguments, "-mapPort", port, 8000))
//       ConfigReader::ReadConfigs(config, "mapPort", port, 8000);
//
// Each reader returns whether the name was there, and always writes the result: the default at least.
class ConfigReader
{
public:
	// The object in a file. A broken one is logged and counts as empty, as one that is missing does. `tag` names the
	// reader in the log.
	static Json ReadFile(const char *tag, const std::string &path);

	// A value of another kind counts as not given and is logged.
	static bool ReadConfigs(const Json &config, const std::string &configName, std::string &result,
							const std::string &defaultValue = {});
	static bool ReadConfigs(const Json &config, const std::string &configName, std::int32_t &result,
							std::int32_t defaultValue = -1);
	static bool ReadConfigs(const Json &config, const std::string &configName, bool &result, bool defaultValue = false);
	static bool ReadConfigs(const Json &config, const std::string &configName, std::vector<std::string> &result,
							const std::vector<std::string> &defaultValue = {});

	// The argument behind the first one that is `argName`. A switch at the end has no value and counts as not given.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::string &result,
						 const std::string &defaultValue = {});
	// What is no number gives false and 0.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::int32_t &result,
						 std::int32_t defaultValue = -1);
	// Separated by "|"; empty entries included.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName,
						 std::vector<std::string> &result, const std::vector<std::string> &defaultValue = {});
	static bool IsArgsProvided(const std::vector<std::string> &args, const std::string &argName);
};

}
