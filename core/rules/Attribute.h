#pragma once

#include "character/stats/CharacterStats.h"
#include "core/game/BaseGameData.h"
#include "core/game/GameMessage.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

class IPlayerCharacterData;

// Something that players spend points on, strength for example.
class Attribute : public BaseGameData
{
public:
	static void Describe(ClassInfo<Attribute> &c);

	CharacterStats statsIncreaseEachLevel; // per point
	std::int16_t maxAmount = 0;            // 0 or less: no limit

	// `amount` is what the character would have, less one. Points to spend come with age: the total of "Age" and the
	// character's stat points, less 100.
	bool CanIncreaseAmount(IPlayerCharacterData *character, int amount, GameMessage &gameMessage,
						   bool checkStatPoint = true) const;
};

namespace AttributeExtension
{
CharacterStats GetStats(const Attribute *attribute, float level);
CharacterStats GetStats(const AttributeAmount &amount);
CharacterStats GetStats(const AttributeIncremental &amount, short level);
}

}
