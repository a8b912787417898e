/*
 * Looks up server settings in a parsed JSON object and in command line arguments, and loads that
 * object from disk. The ReadConfigs overloads share FindConfig, which tells a missing key,
 * answered with the default, from a value of the wrong type, which throws. The ReadArgs overloads
 * for numbers and lists build on the one for strings. Nothing is kept between calls, so the caller
 * passes in the same object or argument list each time and decides which source wins.
 */
#include "server/database/sql/ConfigReader.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <limits>

#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"

namespace Talvaro::MMO
{

namespace
{

// The value for a key, or null if it is missing.
const Json *FindConfig(const Json &config, const std::string &name, bool (*hasExpectedType)(const Json &),
					   const char *expectedType)
{
	const Json *value = config.Find(name);
	// A missing key passes through as null, so that the caller can fall back to its default.
	if (!value || hasExpectedType(*value))
		return value;
	// A number is quoted by value, because its kind alone wouldn't explain why 3000000000 fails as
	// a 32-bit integer.
	throw ConfigError(fmt::format("\"{}\" in line {} is {}, not {}", name, value->Line(),
								  value->IsNumber() ? value->ToString() : value->KindName(), expectedType));
}

bool IsInt32(const Json &value)
{
	// The range test is what lets ReadConfigs narrow the value without loss: 2147483647 passes,
	// 2147483648 doesn't.
	return value.IsInteger() && value.AsInteger() >= std::numeric_limits<std::int32_t>::min() &&
		   value.AsInteger() <= std::numeric_limits<std::int32_t>::max();
}

// Array elements of any type are converted to strings.
std::string ItemText(const Json &item)
{
	return item.IsString() ? item.AsString() : item.ToString();
}

}

std::string Suggestion(std::string_view name, const std::vector<std::string_view> &known)
{
	const std::string_view closest = ClosestMatch(name, known);
	// An empty ending lets callers append the result without a test.
	return closest.empty() ? "" : fmt::format("; did you mean \"{}\"?", closest);
}

Json ConfigReader::ReadFile(const char *tag, const std::string &path)
{
	LogInfo("[{}] Reading config file from {}", tag, path);
	// With an error code, exists() doesn't throw. A failed check only omits this log line; the
	// other overload decides what the file means.
	if (std::error_code error; std::filesystem::exists(path, error))
		LogInfo("[{}] Found config file", tag);
	return ReadFile(path);
}

Json ConfigReader::ReadFile(const std::string &path)
{
	std::ifstream file(path, std::ios::binary);
	if (!file)
	{
		// Opening fails for a missing file too, so only a path that exists is an error.
		if (std::error_code error; std::filesystem::exists(path, error))
			throw ConfigError(fmt::format("{} can't be opened", path));
		return {};
	}
	const std::string text{std::istreambuf_iterator<char>(file), {}};
	const auto config = Json::Parse(text);
	// Valid JSON with an array or a number at the top is refused too, since settings are looked up
	// by key.
	if (config && config->IsObject())
		return *config;
	throw ConfigError(fmt::format("{}: {}", path, config ? "there is no object in it" : config.Reason()));
}

void ConfigReader::WarnOfUnknownKeys(const char *tag, const Json &config, const std::set<std::string_view> &known)
{
	// Only the top level is checked, not keys inside nested objects.
	for (const auto &[key, value] : config.Members())
		if (!known.contains(key))
			WarnOfUnknownName(tag, "key", key, known);
}

void ConfigReader::WarnOfUnknownName(const char *tag, const char *kind, std::string_view name,
									 const std::set<std::string_view> &known)
{
	LogWarning("[{}] Ignored: there is no {} \"{}\"{}", tag, kind, name,
			   Suggestion(name, {known.begin(), known.end()}));
}

bool ConfigReader::ReadConfigs(const Json &config, const std::string &configName, std::string &result,
							   const std::string &defaultValue)
{
	// Unlike the other overloads, this one accepts a JSON null. It counts as found, so the default
	// isn't used.
	const Json *value = FindConfig(
		config, configName, [](const Json &json) { return json.IsString() || json.IsNull(); }, "a string");
	result = value ? value->AsString() : std::string(defaultValue);
	return value != nullptr;
}

bool ConfigReader::ReadConfigs(const Json &config, const std::string &configName, std::int32_t &result,
							   std::int32_t defaultValue)
{
	// FindConfig throws before `result` is written, so the caller's variable keeps its old value
	// after a ConfigError.
	const Json *value = FindConfig(config, configName, IsInt32, "a 32-bit integer");
	result = value ? static_cast<std::int32_t>(value->AsInteger()) : defaultValue;
	return value != nullptr;
}

bool ConfigReader::ReadConfigs(const Json &config, const std::string &configName, bool &result, bool defaultValue)
{
	const Json *value = FindConfig(
		config, configName, [](const Json &json) { return json.IsBool(); }, "true or false");
	result = value ? value->AsBool() : defaultValue;
	return value != nullptr;
}

bool ConfigReader::ReadConfigs(const Json &config, const std::string &configName, std::vector<std::string> &result,
							   const std::vector<std::string> &defaultValue)
{
	const Json *value = FindConfig(
		config, configName, [](const Json &json) { return json.IsArray(); }, "an array");
	// Built aside, so `defaultValue` may be the same object as `result`. An empty array in the
	// file replaces the default with an empty list and counts as found.
	std::vector<std::string> read = defaultValue;
	if (value)
	{
		read.clear();
		std::transform(value->Items().begin(), value->Items().end(), std::back_inserter(read), ItemText);
	}
	result = std::move(read);
	return value != nullptr;
}

bool ConfigReader::ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::string &result,
							const std::string &defaultValue)
{
	const auto found = std::find(args.begin(), args.end(), argName);
	// The end test comes first, because the end iterator must not be advanced.
	const bool hasValue = found != args.end() && found + 1 != args.end();
	result = hasValue ? *(found + 1) : std::string(defaultValue);
	return hasValue;
}

bool ConfigReader::ReadArgs(const std::vector<std::string> &args, const std::string &argName, std::int32_t &result,
							std::int32_t defaultValue)
{
	result = defaultValue;
	std::string text;
	if (!ReadArgs(args, argName, text))
		return false;
	std::string_view number = Trim(text);
	if (number.starts_with('+'))
		number.remove_prefix(1);
	int parsed = 0;
	const bool isNumber = ParseNumber(number, parsed);
	// Failure has two results: with a default of 8000, a missing option leaves 8000, but "abc"
	// leaves 0. A caller that goes on to ReadConfigs overwrites either.
	result = isNumber ? parsed : 0;
	return isNumber;
}

bool ConfigReader::ReadArgs(const std::vector<std::string> &args, const std::string &argName,
							std::vector<std::string> &result, const std::vector<std::string> &defaultValue)
{
	std::string text;
	const bool isGiven = ReadArgs(args, argName, text);
	result = isGiven ? Split(text, '|') : std::vector<std::string>(defaultValue);
	return isGiven;
}

bool ConfigReader::IsArgsProvided(const std::vector<std::string> &args, const std::string &argName)
{
	// Unlike ReadArgs, this also finds a name in last place, so it suits switches without a value.
	return std::find(args.begin(), args.end(), argName) != args.end();
}

}
