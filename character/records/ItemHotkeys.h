#pragma once

#include <cstdint>

// Hotkeys name one item by its id. When it has left the bag, they name the next stack of its kind. Without one, they
// name the kind and the old id, as "pet:<data id>:<item id>", and are saved like that. The next item of this kind gets
// them back: a summoned pet's that returns, or potions that the player buys or takes from a chest. All functions ignore
// characters that are not players.

namespace Talvaro
{

class CharacterItem;
class ICharacterData;

// Call it when the whole stack has left the bag. Items that don't stack differ, so none takes the place of another.
void ReleaseItemHotkeys(ICharacterData &character, const CharacterItem &item);
// Gives the item, or the first of this kind in the bag, the hotkeys of one that has left.
void RestoreItemHotkeys(ICharacterData &character, const CharacterItem &item);
void RestoreItemHotkeys(ICharacterData &character, std::int32_t dataId);

}
