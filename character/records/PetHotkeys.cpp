/*
 * Keeps a pet's hotkeys alive while the pet is summoned and its item is gone. Reserving rewrites
 * the item's id in them to a text with the pet's kind, and restoring rewrites that text to the new
 * item's id.
 */
#include "character/records/PetHotkeys.h"

#include <fmt/format.h>

#include "character/inventory/CharacterItem.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/IPlayerCharacterData.h"

namespace Talvaro
{

namespace
{

std::string ReservationPrefix(const CharacterItem &petItem)
{
	// The closing colon keeps kind 1 from matching the hotkeys of kind 12.
	return fmt::format("pet:{}:", petItem.dataId);
}

void RebindItemHotkeys(Records<CharacterHotkey> &hotkeys, const std::string &from, const std::string &to)
{
	for (int i = 0; i < hotkeys.Count(); ++i)
		if (hotkeys[i]->type == HotkeyType::Item && hotkeys[i]->relateId == from)
			hotkeys.Set(i,
						std::make_shared<CharacterHotkey>(CharacterHotkey{hotkeys[i]->hotkeyId, HotkeyType::Item, to}));
}

}

void ReservePetHotkeys(ICharacterData &character, const CharacterItem &petItem)
{
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	if (player && petItem.amount == 1 && !petItem.id.empty())
		RebindItemHotkeys(player->Hotkeys(), petItem.id, ReservationPrefix(petItem) + petItem.id);
}

void RestorePetHotkeys(ICharacterData &character, const CharacterItem &petItem)
{
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	if (!player)
		return;
	const std::string prefix = ReservationPrefix(petItem);
	for (const Shared<CharacterHotkey> &hotkey : player->Hotkeys())
		if (hotkey->type == HotkeyType::Item && hotkey->relateId.starts_with(prefix))
		{
			const std::string reserved = hotkey->relateId; // rebinding replaces the record
			// Rebinds all hotkeys with this exact text: for a new item "xyz", each "pet:7:abc"
			// becomes "xyz", while "pet:7:def" stays for another pet. Returning at once also ends
			// the loop over the list that was just changed.
			return RebindItemHotkeys(player->Hotkeys(), reserved, petItem.id);
		}
}

}
