#pragma once

#include <cstdint>

// Hotkeys name one item by its id. When its last unit is used up, they name the kind of item and the old id instead, as
// "pet:<data id>:<item id>", and are saved like that. The next item of this kind gets them back: a summoned pet's that
// returns, or potions that the player buys. All functions ignore characters that are not players.

namespace Talvaro
{

class CharacterItem;
class ICharacterData;

// Call it before one unit of the stack is used up. The hotkeys of a stack that remains are left alone.
void ReserveItemHotkeys(ICharacterData &character, const CharacterItem &item);
// Gives the item, or the first of this kind in the bag, the hotkeys of one that was used up.
void RestoreItemHotkeys(ICharacterData &character, const CharacterItem &item);
void RestoreItemHotkeys(ICharacterData &character, std::int32_t dataId);

}
