/*
 * Checks instance ids and serializes the character list, which needs the full PlayerCharacterData
 * that the header only declares.
 */
#include "server/mmo/protocol/ClusterMessages.h"

#include <algorithm>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro::MMO
{

bool IsValidInstanceId(std::string_view instanceId)
{
	constexpr std::size_t maxLength = 64;
	// Spelled out, since std::isalnum depends on the locale and is undefined for negative chars.
	const auto isLetterOrDigit = [](char c)
	{ return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); };
	return !instanceId.empty() && instanceId.size() <= maxLength && std::ranges::all_of(instanceId, isLetterOrDigit);
}

void ResponseCharactersMessage::Serialize(NetWriter &writer) const
{
	writer.Value(error);
	writer.Value(characters);
}

void ResponseCharactersMessage::Deserialize(NetReader &reader)
{
	reader.Value(error);
	reader.Value(characters);
}

}
