/*
 * Sends chat messages, with a channel id on the wire for party and guild messages alone. The
 * reader decides from the channel it has just read, so the channel must stay ahead of the id.
 */
#include "character/ChatMessage.h"

#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

namespace
{

bool HasChannelId(ChatChannel channel)
{
	return channel == ChatChannel::Party || channel == ChatChannel::Guild;
}

}

void ChatMessage::Serialize(NetWriter &writer) const
{
	writer.Value(channel);
	writer.Value(message);
	writer.Value(sender);
	writer.Value(receiver);
	if (HasChannelId(channel))
		writer.Value(channelId);
}

void ChatMessage::Deserialize(NetReader &reader)
{
	ChatMessage read;
	// Other channels bring no id, so the present one is kept when the record is replaced.
	read.channelId = channelId;
	reader.Value(read.channel);
	reader.Value(read.message);
	reader.Value(read.sender);
	reader.Value(read.receiver);
	if (HasChannelId(read.channel))
		reader.Value(read.channelId);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
