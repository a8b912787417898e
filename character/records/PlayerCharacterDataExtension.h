#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "core/game/GameMessage.h"
#include "core/util/DevExtUtils.h"

namespace Talvaro
{

class IPlayerCharacterData;
class NetReader;
class NetWriter;
class PlayerCharacterData;

// Operations on a player's character, be it a record or an entity.

// Extensions that add data of their own to characters join these, which run at the end of the operations below. What
// SerializeCharacterData writes, DeserializeCharacterData must read.
namespace CharacterDataHooks
{
inline constinit DevExtHook<void, IPlayerCharacterData &, IPlayerCharacterData &> CloneTo{
	"PlayerCharacterDataExtension", "CloneTo"};
inline constinit DevExtHook<void, IPlayerCharacterData &, const std::string &, std::int32_t, std::int32_t>
	SetNewCharacterData{"PlayerCharacterDataExtension", "SetNewCharacterData"};
inline constinit DevExtHook<void, IPlayerCharacterData &> ValidateCharacterData{"PlayerCharacterDataExtension",
																				"ValidateCharacterData"};
inline constinit DevExtHook<void, IPlayerCharacterData &, NetWriter &> SerializeCharacterData{
	"PlayerCharacterDataExtension", "SerializeCharacterData"};
inline constinit DevExtHook<void, PlayerCharacterData &, NetReader &> DeserializeCharacterData{
	"PlayerCharacterDataExtension", "DeserializeCharacterData"};
}

// The whole character in bytes; see PlayerCharacterData::Serialize.
void SerializeCharacterData(IPlayerCharacterData &character, NetWriter &writer);
// Changes the character only when all of it could be read; otherwise the reader has failed.
void DeserializeCharacterData(IPlayerCharacterData &character, NetReader &reader);

// Gives `to` every value of `from`, and lists of its own that hold the same records.
IPlayerCharacterData &CloneTo(IPlayerCharacterData &from, IPlayerCharacterData &to);

// Makes a newly created character: its class, equipment, items, money and place. Does nothing for an unknown class.
IPlayerCharacterData &SetNewPlayerCharacterData(IPlayerCharacterData &character, std::string characterName,
												std::int32_t dataId, std::int32_t entityId);

// Brings a loaded character in line with today's game data. Points in what is gone are given back.
IPlayerCharacterData &ValidateCharacterData(IPlayerCharacterData &character);

// Points are spent, or given back, for an item when `itemIndex` is its place in the bag, and with points when it is
// negative. The points themselves are the caller's to take. A refusal changes nothing; `gameMessage` tells why.
bool AddAttribute(IPlayerCharacterData &character, GameMessage &gameMessage, std::int32_t dataId, std::int16_t amount,
				  std::int16_t itemIndex);
bool AddSkill(IPlayerCharacterData &character, GameMessage &gameMessage, std::int32_t dataId, std::int16_t level,
			  std::int16_t itemIndex);
bool ResetAttributes(IPlayerCharacterData &character, std::int16_t itemIndex);
bool ResetSkills(IPlayerCharacterData &character, std::int16_t itemIndex);
// The server's own step as time passes, and the only one that raises "Age" without an item. False once it is as high as
// it can get: no point is to be taken then.
bool IncreaseAge(IPlayerCharacterData &character);

// -1 for none.
int IndexOfHotkey(IPlayerCharacterData &character, std::string_view hotkeyId);
int IndexOfQuest(IPlayerCharacterData &character, std::int32_t dataId);

// Orders characters by when they were last saved: the latest first with Desc.
class PlayerCharacterDataLastUpdateComparer
{
public:
	PlayerCharacterDataLastUpdateComparer &Asc() { return sortMultiplier = 1, *this; }
	PlayerCharacterDataLastUpdateComparer &Desc() { return sortMultiplier = -1, *this; }
	int Compare(const PlayerCharacterData &x, const PlayerCharacterData &y) const;
	// For std::sort.
	bool operator()(const PlayerCharacterData &x, const PlayerCharacterData &y) const { return Compare(x, y) < 0; }

private:
	int sortMultiplier = 1;
};

}
