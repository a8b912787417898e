#pragma once

#include <cstdint>

#include "core/util/MinMaxFloat.h"

namespace Talvaro
{

template <class T> class ClassInfo;

// Amounts that scale linearly with a level: baseAmount + amountIncreaseEachLevel * (level - 1). The level is not
// clamped. In content: {"baseAmount": 10, "amountIncreaseEachLevel": 2}, or a plain number for a constant.

struct IncrementalInt
{
	int baseAmount = 0;
	float amountIncreaseEachLevel = 0.0f;

	static void Describe(ClassInfo<IncrementalInt> &c);
	// The increase is truncated before it is added.
	int GetAmount(std::int16_t level) const;
};

struct IncrementalShort
{
	std::int16_t baseAmount = 0;
	float amountIncreaseEachLevel = 0.0f;

	static void Describe(ClassInfo<IncrementalShort> &c);
	// As IncrementalInt; the sum wraps at 16 bits.
	std::int16_t GetAmount(std::int16_t level) const;
};

struct IncrementalFloat
{
	float baseAmount = 0.0f;
	float amountIncreaseEachLevel = 0.0f;

	static void Describe(ClassInfo<IncrementalFloat> &c);
	float GetAmount(std::int16_t level) const
	{
		return baseAmount + amountIncreaseEachLevel * static_cast<float>(level - 1);
	}
};

struct IncrementalMinMaxFloat
{
	MinMaxFloat baseAmount;
	MinMaxFloat amountIncreaseEachLevel;

	static void Describe(ClassInfo<IncrementalMinMaxFloat> &c);
	MinMaxFloat GetAmount(std::int16_t level) const
	{
		return baseAmount + amountIncreaseEachLevel * static_cast<float>(level - 1);
	}
};

}
