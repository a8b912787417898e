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

// A hotkey binding.
class CharacterHotkey
{
public:
	std::string hotkeyId; // name of the slot
	HotkeyType type = HotkeyType::None;
	std::string relateId; // the skill's string id, or an item as in ItemHotkeys.h

	static const Shared<CharacterHotkey> &Empty(); // sentinel; must not be modified

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterHotkey &) const = default;
};

}
