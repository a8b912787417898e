#pragma once

// A summoned pet has no item, and comes back as a new one. Meanwhile the hotkeys of the old item name the kind of pet
// and the old id, as "pet:<data id>:<item id>", and are saved like that. Both functions ignore characters that are not
// players.

namespace Talvaro
{

class CharacterItem;
class ICharacterData;

// Call it before one unit of the stack is used up. The hotkeys of a stack that remains are left alone.
void ReservePetHotkeys(ICharacterData &character, const CharacterItem &petItem);
// Gives the item the hotkeys of one summoned pet of its kind.
void RestorePetHotkeys(ICharacterData &character, const CharacterItem &petItem);

}
