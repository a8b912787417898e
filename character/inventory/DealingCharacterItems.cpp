/*
 * Writes and reads one player's trade offer as a count followed by the entries, each an inventory
 * slot and an item record. Reading fills a temporary and moves it over the target only on success,
 * so a failed reader leaves the previous offer intact.
 */
#include "character/inventory/DealingCharacterItems.h"

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// Index, owner flag, three packed integers and the slot index.
constexpr std::size_t minEntrySize = 9;

}

void DealingCharacterItem::Serialize(NetWriter &writer) const
{
	writer.Value(nonEquipIndex);
	characterItem->Serialize(writer);
}

void DealingCharacterItem::Deserialize(NetReader &reader)
{
	DealingCharacterItem read;
	reader.Value(read.nonEquipIndex);
	read.characterItem->Deserialize(reader);
	if (!reader.HasFailed())
		*this = std::move(read);
}

void DealingCharacterItems::Serialize(NetWriter &writer) const
{
	writer.Value(static_cast<std::int32_t>(size()));
	for (const DealingCharacterItem &item : *this)
		item.Serialize(writer);
}

void DealingCharacterItems::Deserialize(NetReader &reader)
{
	DealingCharacterItems read;
	// The failure check ends the loop at the first broken entry instead of appending blank ones
	// for the rest of the count.
	for (int remaining = reader.ReadCount(minEntrySize); remaining > 0 && !reader.HasFailed(); --remaining)
		read.emplace_back().Deserialize(reader);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
