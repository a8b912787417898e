/*
 * Evaluates level curves. Both Calculate methods return the end values directly and use
 * CurveFactor for the other levels, so the ends are free of rounding errors.
 */
#include "core/util/GraphCalculator.h"

#include <cmath>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

template <class T> void DescribeCurve(ClassInfo<T> &c)
{
	c.template Fields<&T::minValue, &T::maxValue, &T::growth>();
}

// Halves go to the even neighbour: 2.5 gives 2, 3.5 gives 4.
int Round(float value)
{
	return static_cast<int>(RoundHalfEven(value));
}

}

void Int32GraphCalculator::Describe(ClassInfo<Int32GraphCalculator> &c)
{
	DescribeCurve(c);
}
void SingleGraphCalculator::Describe(ClassInfo<SingleGraphCalculator> &c)
{
	DescribeCurve(c);
}

// Needs maxLevel above 1 and currentLevel of at least 1; a negative base with a fractional growth
// gives NaN. Level 3 of 5 with growth 2 gives (2 / 4)^2 = 0.25.
template <class T> float GraphCalculator<T>::CurveFactor(std::int16_t currentLevel, std::int16_t maxLevel) const
{
	return std::pow(static_cast<float>(currentLevel - 1) / static_cast<float>(maxLevel - 1), growth);
}

int Int32GraphCalculator::Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const
{
	if (currentLevel <= 1)
		return minValue;
	// A maximum level of 1 would divide by zero.
	if (currentLevel == maxLevel || maxLevel <= 1)
		return maxValue;
	// From 10 to 110, a factor of 0.25 gives 10 + 25 = 35.
	return minValue + Round(CurveFactor(currentLevel, maxLevel) * static_cast<float>(maxValue - minValue));
}

std::vector<int> Int32GraphCalculator::MakeExpTree(std::int16_t maxLevel) const
{
	std::vector<int> expTree;
	// A maxLevel of 5 gives four entries, for levels 1 to 4 on a curve that ends at 4. A maxLevel
	// of 1 or less gives none.
	for (std::int16_t level = 1; level < maxLevel; ++level)
		expTree.push_back(Calculate(level, static_cast<std::int16_t>(maxLevel - 1)));
	return expTree;
}

float SingleGraphCalculator::Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const
{
	if (currentLevel <= 1)
		return minValue;
	if (currentLevel == maxLevel || maxLevel <= 1)
		return maxValue;
	return minValue + (maxValue - minValue) * CurveFactor(currentLevel, maxLevel);
}

// Scales and rounds only the ends; growth is kept.
Int32GraphCalculator Int32GraphCalculator::operator*(float multiplier) const
{
	Int32GraphCalculator result = *this;
	result.minValue = Round(static_cast<float>(minValue) * multiplier);
	result.maxValue = Round(static_cast<float>(maxValue) * multiplier);
	return result;
}

SingleGraphCalculator SingleGraphCalculator::operator*(float multiplier) const
{
	SingleGraphCalculator result = *this;
	result.minValue *= multiplier;
	result.maxValue *= multiplier;
	return result;
}

}
