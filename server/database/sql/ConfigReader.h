#pragma once

#include <cstdint>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/content/Json.h"

namespace Talvaro::MMO
{

// Thrown for a setting that can't be meant as it stands. A server ends then: with the default in its place it might
// open an empty world, or one without a key.
class ConfigError : public std::runtime_error
{
public:
	using std::runtime_error::runtime_error;
};

// Ends a message about an unknown name: `; did you mean "Bellbrook"?`, or nothing.
std::string Suggestion(std::string_view name, const std::vector<std::string_view> &known);

// Reads server settings. A command line option overrides the configuration file, which overrides the default.
//
//   if (!ConfigReader::ReadArgs(arguments, "-mapPort", port, 8000))
//       ConfigReader::ReadConfigs(config, "mapPort", port, 8000);
//
// Each function returns whether the setting was found, and always writes `result`, using the default if necessary.
class ConfigReader
{
public:
	// Parses a JSON object from a file. A missing file counts as empty. Throws ConfigError for an unreadable one.
	static Json ReadFile(const std::string &path);
	static Json ReadFile(const char *tag, const std::string &path); // the same, and logs it

	static void WarnOfUnknownKeys(const char *tag, const Json &config, const std::set<std::string_view> &known);
	// `kind` is "key" or "switch".
	static void WarnOfUnknownName(const char *tag, const char *kind, std::string_view name,
								  const std::set<std::string_view> &known);

	// Throws ConfigError for a value of the wrong type.
	static bool ReadConfigs(const Json &config, const std::string &configName, std::string &result,
							const std::string &defaultValue = {});
	static bool ReadConfigs(const Json &config, const std::string &configName, std::int32_t &result,
							std::int32_t defaultValue = -1);
	static bool ReadConfigs(const Json &config, const std::string &configName, bool &result, bool defaultValue = false);
	static bool ReadConfigs(const Json &config, const std::string &configName, std::vector<std::string> &result,
							const std::vector<std::string> &defaultValue = {});

	// Reads the argument after the first `argName`. An option without a value is treated as missing.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::string &result,
						 const std::string &defaultValue = {});
	// A non-numeric value yields 0 and returns false.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::int32_t &result,
						 std::int32_t defaultValue = -1);
	// Splits the value at "|" and keeps empty entries.
	static bool ReadArgs(const std::vector<std::string> &args, const std::string &argName,
						 std::vector<std::string> &result, const std::vector<std::string> &defaultValue = {});
	static bool IsArgsProvided(const std::vector<std::string> &args, const std::string &argName);
};

}
