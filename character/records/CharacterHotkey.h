#pragma once

#include <cstdint>
#include <string>

#include "character/records/Shared.h"

namespace Talvaro
{

class NetReader;
class NetWriter;

enum class HotkeyType : std::uint8_t
{
	None = 0,
	Skill = 1,
	Item = 2,
};

// What a player has put on a hotkey.
class CharacterHotkey
{
public:
	std::string hotkeyId; // name of the slot
	HotkeyType type = HotkeyType::None;
	std::string relateId; // the skill's text id, or the unique id of an item

	static const Shared<CharacterHotkey> &Empty(); // never written to

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterHotkey &) const = default;
};

}
