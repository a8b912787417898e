#pragma once

#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "server/database/sql/ConfigReader.h"

namespace Talvaro::MMO
{

// A server's command line and configuration file. Reading a setting that neither holds leaves `value` as it is. One
// that can't be read throws ConfigError.
class ServerSettings
{
public:
	ServerSettings(std::vector<std::string> commandLine, Json file)
		: arguments(std::move(commandLine)), config(std::move(file))
	{
	}

	// For a switch without a value.
	bool HasSwitch(const char *name) const
	{
		flags.insert(name);
		return ConfigReader::IsArgsProvided(arguments, name);
	}
	template <class T> bool ReadSwitch(const char *name, T &value) const
	{
		switches.insert(name);
		T read{};
		const bool isFound = ConfigReader::ReadArgs(arguments, name, read);
		if (isFound)
			value = std::move(read);
		else if (ConfigReader::IsArgsProvided(arguments, name))
			ThrowWrongValue(name);
		return isFound;
	}
	template <class T> bool ReadKey(const char *key, T &value) const
	{
		keys.insert(key);
		T read{};
		const bool isFound = ConfigReader::ReadConfigs(config, key, read);
		if (isFound)
			value = std::move(read);
		return isFound;
	}
	template <class T> bool Read(const char *switchName, const char *key, T &value) const
	{
		keys.insert(key);
		return ReadSwitch(switchName, value) || ReadKey(key, value);
	}
	// The switch of a flag takes no value.
	void ReadFlag(const char *switchName, const char *key, bool &value) const
	{
		ReadKey(key, value);
		value |= HasSwitch(switchName);
	}

	// Call once all settings have been read: what nobody has asked for is a mistake in writing.
	void WarnOfUnknownNames() const;

private:
	[[noreturn]] void ThrowWrongValue(std::string_view switchName) const;

	std::vector<std::string> arguments;
	Json config;
	mutable std::set<std::string_view> flags, switches, keys; // that were asked for
};

}
