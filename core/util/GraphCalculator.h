#pragma once

#include <cstdint>

namespace Talvaro
{

template <class T> class ClassInfo;

// A value that rises along a curve from level 1 to the highest one. Growth 1 is a straight line, above 1 the curve
// begins flat. Levels above the highest continue it.
template <class T> class GraphCalculator
{
public:
	T minValue = T{};
	T maxValue = T{};
	float growth = 0.0f;

	virtual ~GraphCalculator() = default;
	virtual T Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const = 0;

protected:
	// How far along the curve a level is: 0 at level 1, 1 at the highest.
	float Fraction(std::int16_t currentLevel, std::int16_t maxLevel) const;
};

class Int32GraphCalculator : public GraphCalculator<int>
{
public:
	static void Describe(ClassInfo<Int32GraphCalculator> &c);
	int Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const override;
	Int32GraphCalculator operator*(float multiplier) const;
};

class SingleGraphCalculator : public GraphCalculator<float>
{
public:
	static void Describe(ClassInfo<SingleGraphCalculator> &c);
	float Calculate(std::int16_t currentLevel, std::int16_t maxLevel) const override;
	SingleGraphCalculator operator*(float multiplier) const;
};

}
