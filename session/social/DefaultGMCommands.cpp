/*
 * Recognises, checks and runs chat commands from one constant table, gmCommands. A row gives the
 * command word, the arguments it takes, the smallest number it accepts and the function that
 * carries it out, so recognition, the count of parts and execution follow from the same entry.
 * HandleGMCommand checks the command, the part count, the number, the item and the character in
 * that order, and changes nothing until they have passed. It does not look at the user level, so a
 * caller has to ask CanUseGMCommand first.
 */
#include "session/social/DefaultGMCommands.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string_view>
#include <vector>

#include "character/inventory/Inventory.h"
#include "character/social/ChatMessage.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/language/TextKeys.h"
#include "core/rules/Attribute.h"
#include "core/util/GenericUtils.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Text.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// The arguments are [character name] [item id] number.
struct GMCommand
{
	std::string_view text;
	bool namesCharacter, namesItem;
	std::int16_t minNumber;
	// `item` can be null for commands without namesItem; the others run only after the item was
	// found.
	void (*run)(BasePlayerCharacterEntity &character, const BaseItem *item, std::int16_t number);
};

void GMGiveItem(BasePlayerCharacterEntity &character, const BaseItem *item, std::int16_t amount)
{
	AddOrSetNonEquipItems(character, CharacterItem::Create(*item, 1, std::min(amount, item->MaxStack())));
}

void GMGiveGold(BasePlayerCharacterEntity &character, const BaseItem *, std::int16_t amount)
{
	// The sum is formed in 64 bits so that it cannot overflow before the clamp. A negative amount
	// takes gold away, down to 0: 100 gold and -300 give 0.
	character.SetGold(static_cast<std::int32_t>(std::clamp<std::int64_t>(std::int64_t{character.Gold()} + amount, 0,
																		 std::numeric_limits<std::int32_t>::max())));
}

// The points that the player can spend, to which the age adds.
void GMSetStatPoints(BasePlayerCharacterEntity &character, const BaseItem *, std::int16_t points)
{
	// With 12 points available and 5 of them stored, 7 come from age; asking for 20 then stores
	// 13, and asking for 3 stores -4.
	const int fromAge = TruncateToInt(AttributeExtension::AvailableStatPoints(character)) - character.StatPoint();
	character.SetStatPoint(Saturate<std::int16_t>(points - fromAge));
}

constexpr GMCommand gmCommands[] = {
	{"/level", false, false, 1, [](auto &character, auto *, auto level) { character.SetLevel(level); }},
	{"/statpoint", false, false, 0, GMSetStatPoints},
	{"/skillpoint", false, false, 0, [](auto &character, auto *, auto points) { character.SetSkillPoint(points); }},
	{"/gold", false, false, 0, [](auto &character, auto *, auto gold) { character.SetGold(gold); }},
	{"/add_item", false, true, 1, GMGiveItem},
	{"/give_gold", true, false, std::numeric_limits<std::int16_t>::min(), GMGiveGold},
	{"/give_item", true, true, 1, GMGiveItem},
};

const GMCommand *FindGMCommand(std::string_view text)
{
	const GMCommand *found = std::ranges::find(gmCommands, text, &GMCommand::text);
	return found != std::end(gmCommands) ? found : nullptr;
}

bool TryParseInt16(std::string_view text, std::int16_t &number)
{
	// from_chars takes no plus sign, so one is removed, but "+-5" keeps it and fails. Comparing
	// `end` below rejects trailing text such as "5x", and 40000 fails as out of range.
	if (text.starts_with('+') && !text.starts_with("+-"))
		text.remove_prefix(1);
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
	return error == std::errc{} && end == text.data() + text.size();
}

}

void DefaultGMCommands::Describe(ClassInfo<DefaultGMCommands> &c)
{
	c.Base<BaseGMCommands>();
}

bool DefaultGMCommands::IsGMCommand(const std::string &chatMessage, std::string &command) const
{
	// Without a space, find gives npos and the whole message is compared. Arguments are not looked
	// at, so "/gold" alone still counts as a command.
	const GMCommand *found = FindGMCommand(std::string_view(chatMessage).substr(0, chatMessage.find(' ')));
	command = found ? found->text : "";
	return found != nullptr;
}

bool DefaultGMCommands::CanUseGMCommand(IPlayerCharacterEntity *character, const std::string &) const
{
	const auto *player = dynamic_cast<BasePlayerCharacterEntity *>(character);
	return player && player->userLevel != 0;
}

void DefaultGMCommands::HandleGMCommand(IPlayerCharacterEntity &sender, const std::string &chatMessage)
{
	const std::vector<std::string> parts = Split(chatMessage, ' ');
	const GMCommand *command = FindGMCommand(parts.front());
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// IsDataLengthValid can be overridden, so the separate test for two parts keeps parts.size() -
	// 2 below in range.
	if (!command || !session || parts.size() < 2 || !IsDataLengthValid(parts.front(), static_cast<int>(parts.size())))
		return;
	auto &gameMaster = dynamic_cast<BasePlayerCharacterEntity &>(sender);
	const auto answer = [&](const std::string &text) {
		session->SendToClient(gameMaster.GetConnectionId(), MsgTypes::Chat, ChatMessage{ChatChannel::System, text});
	};

	std::int16_t number = 0;
	if (!TryParseInt16(parts.back(), number) || number < command->minNumber)
		return answer(Localize("UI_GM_INVALID_NUMBER", parts.back(), std::to_string(command->minNumber),
							   std::to_string(std::numeric_limits<std::int16_t>::max())));
	// The number is last and the item right before it: "/give_item NAME ITEM 5" has the item at
	// index 2. Commands without an item look up some other part here and ignore the result.
	const std::string &itemName = parts[parts.size() - 2];
	const BaseItem *item = GameInstance::Items().Find(GenericUtils::GenerateHashId(itemName));
	if (!item && command->namesItem)
		return answer(Localize("UI_GM_UNKNOWN_ITEM", itemName));
	BasePlayerCharacterEntity *character =
		command->namesCharacter ? session->PlayerCharacters().TryGetPlayerCharacterByName(parts[1]) : &gameMaster;
	if (!character)
		return;
	command->run(*character, item, number);
	if (command->namesItem && number > item->MaxStack())
		answer(Localize("UI_GM_ONE_STACK", itemName, std::to_string(item->MaxStack())));
}

bool DefaultGMCommands::IsDataLengthValid(const std::string &command, int dataLength) const
{
	const GMCommand *found = FindGMCommand(command);
	// /give_item needs 2 + 1 + 1 = 4 parts, /gold needs 2.
	return found && dataLength == 2 + int{found->namesCharacter} + int{found->namesItem};
}

}
