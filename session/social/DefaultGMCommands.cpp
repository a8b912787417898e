#include "session/social/DefaultGMCommands.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string_view>
#include <vector>

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Text.h"
#include "session/manager/BaseGameNetworkManager.h"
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
	void (*run)(BasePlayerCharacterEntity &character, const BaseItem *item, std::int16_t number);
};

void GMGiveItem(BasePlayerCharacterEntity &character, const BaseItem *item, std::int16_t amount)
{
	AddOrSetNonEquipItems(character, CharacterItem::Create(*item, 1, std::min(amount, item->MaxStack())));
}

void GMGiveGold(BasePlayerCharacterEntity &character, const BaseItem *, std::int16_t amount)
{
	character.SetGold(static_cast<std::int32_t>(std::clamp<std::int64_t>(std::int64_t{character.Gold()} + amount, 0,
																		 std::numeric_limits<std::int32_t>::max())));
}

constexpr GMCommand gmCommands[] = {
	{"/level", false, false, 1, [](auto &character, auto *, auto level) { character.SetLevel(level); }},
	{"/statpoint", false, false, 0, [](auto &character, auto *, auto points) { character.SetStatPoint(points); }},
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
	const GMCommand *found = FindGMCommand(std::string_view(chatMessage).substr(0, chatMessage.find(' ')));
	command = found ? found->text : "";
	return found != nullptr;
}

bool DefaultGMCommands::CanUseGMCommand(IPlayerCharacterEntity *character, const std::string &) const
{
	const auto *player = dynamic_cast<BasePlayerCharacterEntity *>(character);
	return player && player->userLevel != 0;
}

void DefaultGMCommands::HandleGMCommand(const std::string &sender, const std::string &chatMessage)
{
	const std::vector<std::string> parts = Split(chatMessage, ' ');
	const GMCommand *command = FindGMCommand(parts.front());
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	std::int16_t number = 0;
	if (!command || !session || parts.size() < 2 || !IsDataLengthValid(parts.front(), static_cast<int>(parts.size())) ||
		!TryParseInt16(parts.back(), number) || number < command->minNumber)
		return;

	BasePlayerCharacterEntity *character =
		session->PlayerCharacters().TryGetPlayerCharacterByName(command->namesCharacter ? parts[1] : sender);
	const BaseItem *item = GameInstance::Items().Find(GenericUtils::GenerateHashId(parts[parts.size() - 2]));
	if (character && (item || !command->namesItem))
		command->run(*character, item, number);
}

bool DefaultGMCommands::IsDataLengthValid(const std::string &command, int dataLength) const
{
	const GMCommand *found = FindGMCommand(command);
	return found && dataLength == 2 + int{found->namesCharacter} + int{found->namesItem};
}

}
