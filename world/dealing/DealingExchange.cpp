#include "world/dealing/DealingExchange.h"

#include <algorithm>
#include <limits>

#include "character/inventory/Inventory.h"
#include "character/records/IPlayerCharacterData.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

namespace
{

bool HoldsOfferedItem(const Shared<CharacterItem> &slot, const CharacterItem &offered)
{
	if (IsEmptySlot(slot) || slot->id != offered.id || slot->amount < offered.amount)
		return false;
	CharacterItem current = *slot;
	current.amount = offered.amount;
	current.lockRemainsDuration = offered.lockRemainsDuration;
	return current == offered;
}

std::int64_t GoldAfterExchange(const DealingOffer &own, const DealingOffer &received)
{
	return std::int64_t{own.giver.Gold()} - own.gold + received.gold;
}

std::vector<Shared<CharacterItem>> TakeOfferedItems(const DealingOffer &offer)
{
	std::vector<Shared<CharacterItem>> taken;
	for (const DealingCharacterItem &offered : offer.items)
	{
		const int index = IndexOfOfferedItem(offer.giver, offered);
		const CharacterItem &stack = *offer.giver.NonEquipItems()[index];
		const std::int16_t amount = offered.characterItem->amount;
		// The rest of a split stack keeps the id.
		taken.push_back(stack.amount == amount ? stack.Clone() : stack.CloneWithNewId());
		taken.back()->amount = amount;
		DecreaseItemsByIndex(offer.giver, index, amount);
	}
	return taken;
}

}

int IndexOfOfferedItem(IPlayerCharacterData &giver, const DealingCharacterItem &offered)
{
	const ItemList &items = giver.NonEquipItems();
	for (int i = 0; i < items.Count(); ++i)
		if (HoldsOfferedItem(items[i], *offered.characterItem))
			return i;
	return -1;
}

bool IsOfferCovered(const DealingOffer &offer)
{
	return offer.gold <= std::max(offer.giver.Gold(), 0) &&
		   std::all_of(offer.items.begin(), offer.items.end(),
					   [&](const DealingCharacterItem &item) { return IndexOfOfferedItem(offer.giver, item) >= 0; });
}

bool OfferWillOverwhelm(const DealingOffer &offer, const DealingOffer &counteroffer)
{
	std::vector<ItemAmount> amounts;
	for (const DealingCharacterItem &offered : offer.items)
		amounts.push_back({offered.characterItem->GetItem(), offered.characterItem->amount});
	return GoldAfterExchange(counteroffer, offer) > std::numeric_limits<std::int32_t>::max() ||
		   (!amounts.empty() && IncreasingItemsWillOverwhelming(counteroffer.giver, amounts));
}

void ExchangeOffers(const DealingOffer &first, const DealingOffer &second)
{
	// Both offers are taken before either is given: a received item could merge into an offered stack.
	const auto fromFirst = TakeOfferedItems(first), fromSecond = TakeOfferedItems(second);
	for (const Shared<CharacterItem> &item : fromFirst)
		IncreaseItems(second.giver, item);
	for (const Shared<CharacterItem> &item : fromSecond)
		IncreaseItems(first.giver, item);
	first.giver.SetGold(static_cast<std::int32_t>(GoldAfterExchange(first, second)));
	second.giver.SetGold(static_cast<std::int32_t>(GoldAfterExchange(second, first)));
}

}
