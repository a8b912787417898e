/*
 * Writes a discovery answer as JSON and reads it back with checks.
 */
#include "session/lan/DiscoveryData.h"

#include <limits>

#include <nlohmann/json.hpp>

namespace Talvaro
{

std::string DiscoveryData::ToJson() const
{
	const nlohmann::ordered_json json = {{"id", id}, {"characterName", characterName}, {"level", level}};
	return json.dump(-1, ' ', false, nlohmann::ordered_json::error_handler_t::replace);
}

std::optional<DiscoveryData> DiscoveryData::FromJson(std::string_view text)
{
	auto json = nlohmann::ordered_json::parse(text, nullptr, false);
	// Indexing a mutable object adds null for an absent key, which then fails its type test.
	if (!json.is_object() || !json["id"].is_string() || !json["characterName"].is_string() ||
		!json["level"].is_number_integer())
		return {};
	// Compared before narrowing, so 70000 is refused instead of wrapping to 4464.
	const auto level = json["level"].get<double>();
	if (level < 0 || level > std::numeric_limits<std::int16_t>::max())
		return {};
	return DiscoveryData{json["id"], json["characterName"], static_cast<std::int16_t>(level)};
}

}
