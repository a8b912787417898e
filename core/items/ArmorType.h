#pragma once

#include <cstdint>

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// A place of the body that armor covers: head, body, ring finger.
class ArmorType : public BaseGameData
{
public:
	static void Describe(ClassInfo<ArmorType> &c);

	std::uint8_t equippableSlots = 1; // pieces of this type that can be worn at once

	// For armor without a type.
	ArmorType &GenerateDefaultArmorType();
};

}
