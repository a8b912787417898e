/*
 * Classifies skills in one byte, with explicit numeric values.
 */
#pragma once

#include <cstdint>

namespace Talvaro
{

enum class SkillType : std::uint8_t
{
	Active = 0,
	Passive = 1,
	CraftItem = 2,
};

}
