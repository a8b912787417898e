/*
 * Turns item ids into hotkey texts and finds the item for such a text, trying the exact item
 * before its kind. Item "abc" with data id 77 becomes "pet:77:abc".
 */
#include "character/records/ItemHotkeys.h"

#include <charconv>

#include <fmt/format.h>

#include "character/records/ICharacterData.h"

namespace Talvaro
{

namespace
{

constexpr std::string_view kindPrefix = "pet:"; // pets were the first to need the kind
}

std::string MakeItemHotkey(ICharacterData &character, const std::string &itemId)
{
	const Shared<CharacterItem> item = LocateItem(character, itemId).item;
	return IsEmptySlot(item) ? itemId : fmt::format("{}{}:{}", kindPrefix, item->dataId, itemId);
}

ItemLocation LocateHotkeyItem(ICharacterData &character, std::string_view relateId)
{
	// Without a colon, rfind gives npos, and adding 1 wraps to 0, so a plain id is used whole.
	const ItemLocation own = LocateItem(character, relateId.substr(relateId.rfind(':') + 1));
	if (!IsEmptySlot(own.item) || !relateId.starts_with(kindPrefix))
		return own;
	std::int32_t dataId = 0;
	// Parsing stops at the next colon, which leaves 77 for "pet:77:abc".
	std::from_chars(relateId.data() + kindPrefix.size(), relateId.data() + relateId.size(), dataId);
	return LocateItem(character, dataId);
}

}
