#pragma once

#include <cstdint>
#include <vector>

#include "character/inventory/CharacterItem.h"

namespace Talvaro
{

// An item that a player offers in a trade.
struct DealingCharacterItem
{
	std::int32_t nonEquipIndex = 0;                                          // slot in that player's inventory
	Shared<CharacterItem> characterItem = std::make_shared<CharacterItem>(); // a copy with the offered amount

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

// Everything that one player offers.
class DealingCharacterItems : public std::vector<DealingCharacterItem>
{
public:
	using std::vector<DealingCharacterItem>::vector;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

}
