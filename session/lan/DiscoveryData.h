#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Talvaro
{

// A LAN host's discovery answer: its character at the start of the session.
struct DiscoveryData
{
	std::string id;
	std::string characterName;
	std::int16_t level = 0;

	// {"id":"...","characterName":"...","level":1}
	std::string ToJson() const;
	// Empty if the text is not such an object. Tolerates malformed input.
	static std::optional<DiscoveryData> FromJson(std::string_view text);

	bool operator==(const DiscoveryData &) const = default;
};

}
