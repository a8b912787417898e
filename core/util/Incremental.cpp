/*
 * Registers the fields of the level-scaled amounts and computes the integer ones through a shared
 * helper.
 */
#include "core/util/Incremental.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

template <class T> void DescribeAmounts(ClassInfo<T> &c)
{
	c.template MainField<&T::baseAmount>();
	c.template Fields<&T::amountIncreaseEachLevel>();
}

// Truncates toward zero: 0.5 for each level adds 0 at level 2 and 1 at level 3.
int Increase(float eachLevel, std::int16_t level)
{
	return static_cast<int>(eachLevel * static_cast<float>(level - 1));
}

}

void IncrementalInt::Describe(ClassInfo<IncrementalInt> &c)
{
	DescribeAmounts(c);
}
void IncrementalShort::Describe(ClassInfo<IncrementalShort> &c)
{
	DescribeAmounts(c);
}
void IncrementalFloat::Describe(ClassInfo<IncrementalFloat> &c)
{
	DescribeAmounts(c);
}
void IncrementalMinMaxFloat::Describe(ClassInfo<IncrementalMinMaxFloat> &c)
{
	DescribeAmounts(c);
}

int IncrementalInt::GetAmount(std::int16_t level) const
{
	return baseAmount + Increase(amountIncreaseEachLevel, level);
}

std::int16_t IncrementalShort::GetAmount(std::int16_t level) const
{
	// The sum is formed as int and narrowed last, so 32767 + 1 becomes -32768.
	return static_cast<std::int16_t>(baseAmount + Increase(amountIncreaseEachLevel, level));
}

}
