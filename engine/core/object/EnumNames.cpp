/*
 * Recovers enumerator names from the text the compiler prints for a list of template values. The
 * constructor keeps the named candidates in two parallel vectors, which NameOf searches by value
 * and Parse by name. The names are views into the signature, not copies.
 */
#include "engine/core/object/EnumNames.h"

#include <algorithm>
#include <cctype>

namespace Talvaro
{

// The signature ends in "[Values = <(Taste)-1, Taste::Sweet, ...>]".
std::vector<std::string_view> Detail::ValueNames(std::string_view signature)
{
	constexpr std::string_view listStart = "Values = <";
	signature.remove_prefix(signature.find(listStart) + listStart.size());
	std::vector<std::string_view> names;
	// Each round removes one value and the separator after it, so only the bracket is left after
	// the last.
	while (signature != "]")
	{
		std::size_t end = 0;
		for (int depth = 0; depth > 0 || (signature[end] != ',' && signature[end] != '>'); ++end)
			depth += (signature[end] == '<') - (signature[end] == '>'); // the value may be nested in a template
		std::string_view name = signature.substr(0, end);
		signature.remove_prefix(end + 1);
		// " Taste::Sweet" becomes "Sweet" and "(Taste)7" becomes "7". Without a match, npos + 1
		// wraps to 0 and nothing is cut.
		name.remove_prefix(name.find_last_of(":) ") + 1);
		names.push_back(name);
	}
	return names;
}

EnumTable::EnumTable(std::string_view signature, std::span<const long long> candidates)
{
	const auto candidateNames = Detail::ValueNames(signature);
	for (std::size_t i = 0; i < candidates.size(); ++i)
	{
		const std::string_view name = candidateNames[i];
		// An identifier cannot start with a digit or minus, so this candidate has no enumerator.
		if (name[0] == '-' || std::isdigit(static_cast<unsigned char>(name[0])))
			continue;
		names.push_back(name);
		values.push_back(candidates[i]);
	}
}

std::string_view EnumTable::NameOf(long long value) const
{
	const auto found = std::find(values.begin(), values.end(), value);
	return found == values.end() ? std::string_view() : names[static_cast<std::size_t>(found - values.begin())];
}

bool EnumTable::Parse(std::string_view name, long long &value) const
{
	const auto found = std::find(names.begin(), names.end(), name);
	if (found == names.end())
		return false;
	value = values[static_cast<std::size_t>(found - names.begin())];
	return true;
}

}
