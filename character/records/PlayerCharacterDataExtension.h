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

// Operations on a player character, either a record or an entity.

// Extension hooks for additional character data, called at the end of the operations below. DeserializeCharacterData
// must read what SerializeCharacterData writes.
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

// See PlayerCharacterData::Serialize.
void SerializeCharacterData(IPlayerCharacterData &character, NetWriter &writer);
// Leaves the character unchanged if the reader fails.
void DeserializeCharacterData(IPlayerCharacterData &character, NetReader &reader);

// Shallow copy: `to` gets every value of `from`, and its lists share the same records.
IPlayerCharacterData &CloneTo(IPlayerCharacterData &from, IPlayerCharacterData &to);

// Initializes a new character: class, equipment, items, money and start position. Does nothing for an unknown class.
IPlayerCharacterData &SetNewPlayerCharacterData(IPlayerCharacterData &character, std::string characterName,
												std::int32_t dataId, std::int32_t entityId);

// A character whose map no longer exists returns to the start of its class.
void EnsureKnownMap(PlayerCharacterData &character);

// Reconciles a loaded character with the current game data. Points in removed attributes and skills are refunded.
IPlayerCharacterData &ValidateCharacterData(IPlayerCharacterData &character);
// Of the ids of all that saves name, the highest item levels and sockets, and the skills of each class. Validation by a
// game with another fingerprint could take something away.
std::uint64_t GetGameDataFingerprint();

// `itemIndex` is the inventory slot of the item to consume, or negative to pay with points, which the caller deducts.
// On failure nothing changes and `gameMessage` gives the reason.
bool AddAttribute(IPlayerCharacterData &character, GameMessage &gameMessage, std::int32_t dataId, std::int16_t amount,
				  std::int16_t itemIndex);
bool AddSkill(IPlayerCharacterData &character, GameMessage &gameMessage, std::int32_t dataId, std::int16_t level,
			  std::int16_t itemIndex);
bool ResetAttributes(IPlayerCharacterData &character, std::int16_t itemIndex);
bool ResetSkills(IPlayerCharacterData &character, std::int16_t itemIndex);
// Server: advances the "Age" attribute by one; the only way to raise it without an item. At the end of its range, it
// goes back by a day. Returns the change, by which the caller lowers the stat points.
int IncreaseAge(IPlayerCharacterData &character);

// These return -1 if there is no match.
int IndexOfHotkey(IPlayerCharacterData &character, std::string_view hotkeyId);
int IndexOfQuest(IPlayerCharacterData &character, std::int32_t dataId);

// Orders characters by the time of their last save. Desc puts the most recent first. As `lastUpdate` wraps every 49.7
// days, it compares their ages, which are right up to 48 days.
class PlayerCharacterDataLastUpdateComparer
{
public:
	PlayerCharacterDataLastUpdateComparer();
	PlayerCharacterDataLastUpdateComparer &Asc() { return sortMultiplier = 1, *this; }
	PlayerCharacterDataLastUpdateComparer &Desc() { return sortMultiplier = -1, *this; }
	int Compare(const PlayerCharacterData &x, const PlayerCharacterData &y) const;
	// For std::sort.
	bool operator()(const PlayerCharacterData &x, const PlayerCharacterData &y) const { return Compare(x, y) < 0; }

private:
	int sortMultiplier = 1;
	std::uint32_t tomorrow; // as a `lastUpdate`
};

}
