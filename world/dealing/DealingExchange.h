#pragma once

#include <cstdint>

#include "character/inventory/DealingCharacterItems.h"

// The exchange at the end of a trade. Offers name items by id, since the inventory may change while they lie on the
// table.
namespace Talvaro
{

class IPlayerCharacterData;

struct DealingOffer
{
	IPlayerCharacterData &giver;
	const DealingCharacterItems &items; // at most one entry per item id
	std::int32_t gold;
};

// The slot that holds the offered item, unchanged but for its lock timer and with at least the offered amount, or -1.
int IndexOfOfferedItem(IPlayerCharacterData &giver, const DealingCharacterItem &offered);
// Whether the giver still has all of the items and the gold.
bool IsOfferCovered(const DealingOffer &offer);
// Whether the giver of `counteroffer` cannot take the offer. The slots that their own offer frees do not count.
bool OfferWillOverwhelm(const DealingOffer &offer, const DealingOffer &counteroffer);
// Both offers must be covered and must fit.
void ExchangeOffers(const DealingOffer &first, const DealingOffer &second);

}
