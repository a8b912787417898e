#pragma once

namespace Talvaro
{

template <class T> class ClassInfo;
class Random;

// A range for random rolls, damage for example. min <= max is not enforced. In content: {"min": 4, "max": 6}.
struct MinMaxFloat
{
	float min = 0.0f;
	float max = 0.0f;

	static void Describe(ClassInfo<MinMaxFloat> &c);

	// Inclusive range; uses the current peer's random generator.
	float Random() const;

	MinMaxFloat &operator+=(const MinMaxFloat &b) { return *this = {min + b.min, max + b.max}; }

	friend MinMaxFloat operator+(const MinMaxFloat &a, const MinMaxFloat &b) { return {a.min + b.min, a.max + b.max}; }
	friend MinMaxFloat operator-(const MinMaxFloat &a, const MinMaxFloat &b) { return {a.min - b.min, a.max - b.max}; }
	friend MinMaxFloat operator+(const MinMaxFloat &a, float amount) { return {a.min + amount, a.max + amount}; }
	friend MinMaxFloat operator-(const MinMaxFloat &a, float amount) { return {a.min - amount, a.max - amount}; }
	friend MinMaxFloat operator*(const MinMaxFloat &a, float multiplier)
	{
		return {a.min * multiplier, a.max * multiplier};
	}
	friend MinMaxFloat operator/(const MinMaxFloat &a, float divider) { return {a.min / divider, a.max / divider}; }
	bool operator==(const MinMaxFloat &) const = default;
};

}
