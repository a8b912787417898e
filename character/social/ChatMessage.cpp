/*
 * Writes and reads a chat message through one shared field list, so both directions keep the same
 * order.
 */
#include "character/social/ChatMessage.h"

#include "character/records/RecordSerialization.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<ChatMessage> Record> void Fields(Stream &stream, Record &record)
{
	stream.Value(record.channel);
	stream.Value(record.message);
	stream.Value(record.sender);
	stream.Value(record.receiver);
	// The channel has already been read here; a Whisper message carries no channelId, and the
	// reader keeps its previous value.
	if (record.channel == ChatChannel::Party || record.channel == ChatChannel::Guild)
		stream.Value(record.channelId);
}

}

void ChatMessage::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void ChatMessage::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
