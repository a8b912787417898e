#pragma once

#include <cstdint>
#include <string>

namespace Talvaro
{

class NetReader;
class NetWriter;

enum class ChatChannel : std::uint8_t
{
	Local = 0,
	Global = 1,
	Whisper = 2,
	Party = 3,
	Guild = 4,
	System = 5,
};

struct ChatMessage
{
	ChatChannel channel = ChatChannel::Local;
	std::string message;
	std::string sender;         // character name
	std::string receiver;       // whispers only
	std::int32_t channelId = 0; // party or guild id; serialized for those channels only

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const ChatMessage &) const = default;
};

}
