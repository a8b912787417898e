#include "character/records/ItemHotkeys.h"

#include <algorithm>

#include <fmt/format.h>

#include "character/inventory/CharacterItem.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/IPlayerCharacterData.h"

namespace Talvaro
{

namespace
{

std::string ReservationPrefix(const CharacterItem &item)
{
	return fmt::format("pet:{}:", item.dataId);
}

void RebindItemHotkeys(Records<CharacterHotkey> &hotkeys, const std::string &from, const std::string &to)
{
	for (int i = 0; i < hotkeys.Count(); ++i)
		if (hotkeys[i]->type == HotkeyType::Item && hotkeys[i]->relateId == from)
			hotkeys.Set(i,
						std::make_shared<CharacterHotkey>(CharacterHotkey{hotkeys[i]->hotkeyId, HotkeyType::Item, to}));
}

}

void ReleaseItemHotkeys(ICharacterData &character, const CharacterItem &item)
{
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	if (!player || item.id.empty())
		return;
	RebindItemHotkeys(player->Hotkeys(), item.id, ReservationPrefix(item) + item.id);
	if (item.GetMaxStack() > 1)
		RestoreItemHotkeys(character, item.dataId);
}

void RestoreItemHotkeys(ICharacterData &character, const CharacterItem &item)
{
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	if (!player)
		return;
	const std::string prefix = ReservationPrefix(item);
	for (const Shared<CharacterHotkey> &hotkey : player->Hotkeys())
		if (hotkey->type == HotkeyType::Item && hotkey->relateId.starts_with(prefix))
		{
			const std::string reserved = hotkey->relateId; // rebinding replaces the record
			return RebindItemHotkeys(player->Hotkeys(), reserved, item.id);
		}
}

void RestoreItemHotkeys(ICharacterData &character, std::int32_t dataId)
{
	auto *player = dynamic_cast<IPlayerCharacterData *>(&character);
	const auto isReserved = [](const Shared<CharacterHotkey> &hotkey) { return hotkey->relateId.starts_with("pet:"); };
	if (!player || std::ranges::none_of(player->Hotkeys(), isReserved))
		return;
	for (const Shared<CharacterItem> &item : character.NonEquipItems())
		if (NotEmptySlot(item) && item->dataId == dataId)
			return RestoreItemHotkeys(character, *item);
}

}
