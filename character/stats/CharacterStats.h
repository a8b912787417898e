#pragma once

#include <cstdint>

#include "core/util/DevExtUtils.h"

namespace Talvaro
{

template <class T> class ClassInfo;

// A character's stats, or a flat or rate modifier to them. Arithmetic is per member, except that `armor` keeps the left
// operand's value: it is a legacy field that validation migrates into the asset's armor list.
struct CharacterStats
{
	float hp = 0.0f;
	float mp = 0.0f;
	float accuracy = 0.0f;
	float evasion = 0.0f;
	float criRate = 0.0f;
	float criDmgRate = 0.0f;
	float blockRate = 0.0f;
	float blockDmgRate = 0.0f;
	float moveSpeed = 0.0f;
	float atkSpeed = 0.0f;
	float weightLimit = 0.0f;
	float slotLimit = 0.0f;
	float pirodo = 0.0f; // maximum fatigue
	float food = 0.0f;
	float water = 0.0f;
	float armor = 0.0f;
	float testStats = 0.0f;

	static const CharacterStats Empty;

	static void Describe(ClassInfo<CharacterStats> &c);

	// Extension hooks for arithmetic on additional members.
	static DevExtChain<CharacterStats, const CharacterStats &> onAdd;
	static DevExtChain<CharacterStats, float> onMultiply;
	static DevExtChain<CharacterStats, const CharacterStats &> onMultiplyStats;

	CharacterStats &Add(const CharacterStats &b);
	CharacterStats &Multiply(float multiplier);
	CharacterStats &MultiplyStats(const CharacterStats &b);

	CharacterStats &operator+=(const CharacterStats &b) { return Add(b); }
	friend CharacterStats operator+(CharacterStats a, const CharacterStats &b) { return a.Add(b); }
	friend CharacterStats operator*(CharacterStats a, float multiplier) { return a.Multiply(multiplier); }
	friend CharacterStats operator*(CharacterStats a, const CharacterStats &b) { return a.MultiplyStats(b); }
	bool operator==(const CharacterStats &) const = default;
};

inline constexpr CharacterStats CharacterStats::Empty{};
inline DevExtChain<CharacterStats, const CharacterStats &> CharacterStats::onAdd{"CharacterStats", "Add"};
inline DevExtChain<CharacterStats, float> CharacterStats::onMultiply{"CharacterStats", "Multiply"};
inline DevExtChain<CharacterStats, const CharacterStats &> CharacterStats::onMultiplyStats{"CharacterStats",
																						   "MultiplyStats"};

// Stats at level 1 and what each further level adds.
struct CharacterStatsIncremental
{
	CharacterStats baseStats;
	CharacterStats statsIncreaseEachLevel;

	static void Describe(ClassInfo<CharacterStatsIncremental> &c);

	// Levels are not clamped. The result's armor is always 0.
	CharacterStats GetCharacterStats(std::int16_t level) const;
};

}
