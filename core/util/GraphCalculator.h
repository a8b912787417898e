#pragma once

#include <cstdint>
#include <vector>

namespace Talvaro
{

template <class T> class ClassInfo;

// A power curve from minValue at level 1 to maxValue at the maximum level, extrapolated beyond it. `growth` is the
// exponent: 1 is linear, higher values start flatter.
template <class T> class GraphCalculator
{
public:
	T minValue = T{};
	T maxValue = T{};
	float growth = 0.0f;

	virtual ~GraphCalculator() = default;
	virtual T Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const = 0;

protected:
	// The interpolation factor: 0 at level 1, 1 at the maximum level.
	float CurveFactor(std::int16_t currentLevel, std::int16_t maxLevel) const;
};

class Int32GraphCalculator : public GraphCalculator<int>
{
public:
	static void Describe(ClassInfo<Int32GraphCalculator> &c);
	int Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const override;
	Int32GraphCalculator operator*(float multiplier) const;

	// The experience for each level-up until `maxLevel`: minValue for the first, maxValue for the last.
	std::vector<int> MakeExpTree(std::int16_t maxLevel) const;
};

class SingleGraphCalculator : public GraphCalculator<float>
{
public:
	static void Describe(ClassInfo<SingleGraphCalculator> &c);
	float Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const override;
	SingleGraphCalculator operator*(float multiplier) const;
};

}
