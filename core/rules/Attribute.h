#pragma once

#include "character/stats/CharacterStats.h"
#include "core/game/BaseGameData.h"
#include "core/game/GameMessage.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

class IPlayerCharacterData;

// A character attribute that players spend stat points on, strength for example.
class Attribute : public BaseGameData
{
public:
	static void Describe(ClassInfo<Attribute> &c);

	CharacterStats statsIncreaseEachLevel; // per point
	std::int16_t maxAmount = 0;            // 0 or less: no limit

	// `amount` is the resulting amount minus one.
	bool CanIncreaseAmount(IPlayerCharacterData *character, int amount, GameMessage &gameMessage,
						   bool checkStatPoint = true) const;
};

namespace AttributeExtension
{
// The "Age" attribute plus the character's stat points, minus 100.
float AvailableStatPoints(const IPlayerCharacterData &character);

CharacterStats GetStats(const Attribute *attribute, float level);
CharacterStats GetStats(const AttributeAmount &amount);
CharacterStats GetStats(const AttributeIncremental &amount, short level);
}

}
