/*
 * Sends hotkey records over the network and provides the one shared empty record. Reading fills a
 * temporary in the order of writing and replaces this record only if nothing failed.
 */
#include "character/CharacterHotkey.h"

#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

const Shared<CharacterHotkey> &CharacterHotkey::Empty()
{
	static const auto empty = std::make_shared<CharacterHotkey>();
	return empty;
}

void CharacterHotkey::Serialize(NetWriter &writer) const
{
	writer.Value(hotkeyId);
	writer.Value(type);
	writer.Value(relateId);
}

void CharacterHotkey::Deserialize(NetReader &reader)
{
	CharacterHotkey read;
	reader.Value(read.hotkeyId);
	reader.Value(read.type);
	reader.Value(read.relateId);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
