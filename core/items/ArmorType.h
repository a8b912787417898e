#pragma once

#include <cstdint>

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// An equipment slot for armor: head, body or ring, for example.
class ArmorType : public BaseGameData
{
public:
	static void Describe(ClassInfo<ArmorType> &c);

	std::uint8_t equippableSlots = 1; // pieces of this type that can be worn at once

	// Sets this asset up as the fallback for armor without a type.
	ArmorType &GenerateDefaultArmorType();
};

}
