/*
 * Serializes hotkey bindings through one field template for both writing and reading, so slot,
 * type and target keep the same order in both directions, and supplies a shared empty record.
 */
#include "character/records/CharacterHotkey.h"

#include "character/records/RecordSerialization.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterHotkey> Record> void Fields(Stream &stream, Record &record)
{
	stream.Value(record.hotkeyId);
	stream.Value(record.type);
	stream.Value(record.relateId);
}

}

const Shared<CharacterHotkey> &CharacterHotkey::Empty()
{
	static const auto empty = std::make_shared<CharacterHotkey>();
	return empty;
}

void CharacterHotkey::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterHotkey::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
