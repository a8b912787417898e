#include "server/mmo/instance/ServerSettings.h"

#include <algorithm>

#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"

namespace Talvaro::MMO
{

std::string Suggestion(std::string_view name, const std::vector<std::string_view> &known)
{
	const std::string_view closest = ClosestMatch(name, known);
	return closest.empty() ? "" : fmt::format("; did you mean \"{}\"?", closest);
}

void ServerSettings::WarnOfUnknownNames() const
{
	const auto warn = [](const char *kind, std::string_view name, const std::set<std::string_view> &known)
	{
		LogWarning("[MMOServerInstance] Ignored: there is no {} \"{}\"{}", kind, name,
				   Suggestion(name, {known.begin(), known.end()}));
	};
	std::set<std::string_view> known = flags;
	known.insert(switches.begin(), switches.end());
	const auto isValue = [this](std::size_t index) { return index < arguments.size() && arguments[index][0] != '-'; };
	for (std::size_t i = 1; i < arguments.size(); ++i)
		if (switches.contains(arguments[i]))
			++i; // its value
		else if (!flags.contains(arguments[i]))
		{
			warn("switch", arguments[i], known);
			i += arguments[i].starts_with('-') && isValue(i + 1);
		}
	for (const auto &[key, value] : config.Members())
		if (!keys.contains(key))
			warn("key", key, keys);
}

void ServerSettings::ThrowWrongValue(std::string_view switchName) const
{
	const auto value = std::ranges::find(arguments, switchName) + 1;
	if (value == arguments.end())
		throw ConfigError(fmt::format("{} needs a value", switchName));
	throw ConfigError(fmt::format("{} needs a number, not \"{}\"", switchName, *value));
}

}
