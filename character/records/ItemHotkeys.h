#pragma once

#include <string>
#include <string_view>

#include "character/records/CharacterLookups.h"

// An item's hotkey keeps the kind and the id of its item, as "pet:<data id>:<item id>". It stands for that very item
// or, while the player doesn't have it, for the first of its kind, such as another stack of potions.

namespace Talvaro
{

// The CharacterHotkey::relateId for the player's item with this id. Anything else stays as it is.
std::string MakeItemHotkey(ICharacterData &character, const std::string &itemId);
ItemLocation LocateHotkeyItem(ICharacterData &character, std::string_view relateId);
}
