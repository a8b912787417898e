#pragma once

#include <string>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/StorageId.h"

namespace Talvaro
{

// An item in a storage.
class StorageCharacterItem
{
public:
	StorageType storageType = StorageType::None;
	std::string storageOwnerId;
	Shared<CharacterItem> characterItem = std::make_shared<CharacterItem>();

	static const Shared<StorageCharacterItem> &Empty(); // sentinel; must not be modified

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

}
