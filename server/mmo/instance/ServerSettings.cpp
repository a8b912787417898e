/*
 * Finds mistakes in the settings by comparing the command line and the file with the names that
 * earlier reads have recorded, and words the errors for unreadable switch values.
 */
#include "server/mmo/instance/ServerSettings.h"

#include <algorithm>

namespace Talvaro::MMO
{

void ServerSettings::WarnOfUnknownNames() const
{
	std::set<std::string_view> known = flags;
	known.insert(switches.begin(), switches.end());
	const auto isValue = [this](std::size_t index) { return index < arguments.size() && arguments[index][0] != '-'; };
	for (std::size_t i = 1; i < arguments.size(); ++i)
		if (switches.contains(arguments[i]))
			++i; // its value
		else if (!flags.contains(arguments[i]))
		{
			ConfigReader::WarnOfUnknownName("MMOServerInstance", "switch", arguments[i], known);
			// In "-foo 5" the 5 is skipped too, but in "-foo -bar" the second word is checked by
			// itself.
			i += arguments[i].starts_with('-') && isValue(i + 1);
		}
	ConfigReader::WarnOfUnknownKeys("MMOServerInstance", config, keys);
}

void ServerSettings::ThrowWrongValue(std::string_view switchName) const
{
	// The switch must be present, or this steps past the end.
	const auto value = std::ranges::find(arguments, switchName) + 1;
	if (value == arguments.end())
		throw ConfigError(fmt::format("{} needs a value", switchName));
	throw ConfigError(fmt::format("{} needs a number, not \"{}\"", switchName, *value));
}

}
