#pragma once

#include <string>
#include <utility>
#include <vector>

#include "server/database/sql/ConfigReader.h"

namespace Talvaro::MMO
{

// A server's command line and configuration file. Reading a setting that neither holds leaves `value` as it is.
class ServerSettings
{
public:
	ServerSettings(std::vector<std::string> commandLine, Json file)
		: arguments(std::move(commandLine)), config(std::move(file))
	{
	}

	bool HasSwitch(const char *name) const { return ConfigReader::IsArgsProvided(arguments, name); }

	template <class T> bool ReadSwitch(const char *name, T &value) const
	{
		T read{};
		const bool isFound = ConfigReader::ReadArgs(arguments, name, read);
		if (isFound)
			value = std::move(read);
		return isFound;
	}
	template <class T> bool ReadKey(const char *key, T &value) const
	{
		T read{};
		const bool isFound = ConfigReader::ReadConfigs(config, key, read);
		if (isFound)
			value = std::move(read);
		return isFound;
	}
	template <class T> bool Read(const char *switchName, const char *key, T &value) const
	{
		return ReadSwitch(switchName, value) || ReadKey(key, value);
	}
	// The switch of a flag takes no value.
	void ReadFlag(const char *switchName, const char *key, bool &value) const
	{
		if (HasSwitch(switchName))
			value = true;
		else
			ReadKey(key, value);
	}

private:
	std::vector<std::string> arguments;
	Json config;
};

}
