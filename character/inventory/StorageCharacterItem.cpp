/*
 * Sends a stored item together with the type and owner of its storage. Reading uses a temporary,
 * so a failed reader leaves the target unchanged.
 */
#include "character/inventory/StorageCharacterItem.h"

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

const Shared<StorageCharacterItem> &StorageCharacterItem::Empty()
{
	// Built on the first call and then shared by all callers.
	static const auto empty = std::make_shared<StorageCharacterItem>();
	return empty;
}

void StorageCharacterItem::Serialize(NetWriter &writer) const
{
	writer.Value(storageType);
	writer.Value(storageOwnerId);
	characterItem->Serialize(writer);
}

void StorageCharacterItem::Deserialize(NetReader &reader)
{
	StorageCharacterItem read;
	reader.Value(read.storageType);
	reader.Value(read.storageOwnerId);
	read.characterItem->Deserialize(reader);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
