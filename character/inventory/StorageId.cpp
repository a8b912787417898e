/*
 * Builds the text keys that identify and hash storages and their slots: guild 12 gives "2_12", and
 * slot 5 in it gives "2_12_5".
 */
#include "character/inventory/StorageId.h"

#include <fmt/format.h>

namespace Talvaro
{

const StorageId &StorageId::Empty()
{
	static const StorageId empty;
	return empty;
}

std::string StorageId::GetId() const
{
	return fmt::format("{}_{}", static_cast<int>(storageType), storageOwnerId);
}

const StorageItemId &StorageItemId::Empty()
{
	static const StorageItemId empty;
	return empty;
}

std::string StorageItemId::GetId() const
{
	return fmt::format("{}_{}_{}", static_cast<int>(storageType), storageOwnerId, indexOfData);
}

}
