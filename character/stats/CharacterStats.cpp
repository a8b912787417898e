/*
 * Implements per-member arithmetic on character stats and their growth by level. Add, Multiply and
 * MultiplyStats change the object in place through one shared member visitor and then run their
 * extension hook. The operators in the header work on a copy of the left operand and call these
 * methods.
 */
#include "character/stats/CharacterStats.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

// Visits the members that take part in arithmetic: all except `armor`. `b` is a copy: an operand that might overlap `a`
// would keep the compiler from vectorising.
template <class F> void ForEachMember(CharacterStats &a, const CharacterStats b, F &&combine)
{
	// A new stat must be listed here as well as in Describe, or sums and products will leave it
	// unchanged.
	combine(a.hp, b.hp);
	combine(a.mp, b.mp);
	combine(a.accuracy, b.accuracy);
	combine(a.evasion, b.evasion);
	combine(a.criRate, b.criRate);
	combine(a.criDmgRate, b.criDmgRate);
	combine(a.blockRate, b.blockRate);
	combine(a.blockDmgRate, b.blockDmgRate);
	combine(a.moveSpeed, b.moveSpeed);
	combine(a.atkSpeed, b.atkSpeed);
	combine(a.weightLimit, b.weightLimit);
	combine(a.slotLimit, b.slotLimit);
	combine(a.pirodo, b.pirodo);
	combine(a.food, b.food);
	combine(a.water, b.water);
	combine(a.testStats, b.testStats);
}

}

void CharacterStats::Describe(ClassInfo<CharacterStats> &c)
{
	c.Fields<&CharacterStats::hp, &CharacterStats::mp, &CharacterStats::accuracy, &CharacterStats::evasion,
			 &CharacterStats::criRate, &CharacterStats::criDmgRate, &CharacterStats::blockRate,
			 &CharacterStats::blockDmgRate, &CharacterStats::moveSpeed, &CharacterStats::atkSpeed,
			 &CharacterStats::weightLimit, &CharacterStats::slotLimit, &CharacterStats::pirodo, &CharacterStats::food,
			 &CharacterStats::water, &CharacterStats::armor, &CharacterStats::testStats>();
}

CharacterStats &CharacterStats::Add(const CharacterStats &b)
{
	ForEachMember(*this, b, [](float &x, float y) { x += y; });
	// The hook runs after the built-in members, so it sees their new values in the left operand.
	onAdd(*this, b);
	return *this;
}

CharacterStats &CharacterStats::Multiply(float multiplier)
{
	// The second operand only satisfies the visitor's signature; the lambda ignores it.
	ForEachMember(*this, *this, [multiplier](float &x, float) { x *= multiplier; });
	onMultiply(*this, multiplier);
	return *this;
}

CharacterStats &CharacterStats::MultiplyStats(const CharacterStats &b)
{
	ForEachMember(*this, b, [](float &x, float y) { x *= y; });
	onMultiplyStats(*this, b);
	return *this;
}

void CharacterStatsIncremental::Describe(ClassInfo<CharacterStatsIncremental> &c)
{
	c.Fields<&CharacterStatsIncremental::baseStats, &CharacterStatsIncremental::statsIncreaseEachLevel>();
}

CharacterStats CharacterStatsIncremental::GetCharacterStats(std::int16_t level) const
{
	// With 100 base hp and 10 per level, level 1 gives 100 and level 5 gives 140; level 0 gives
	// 90. Starting from Empty is what keeps armor at 0, since addition keeps the left operand's
	// armor.
	return CharacterStats::Empty + baseStats + statsIncreaseEachLevel * static_cast<float>(level - 1);
}

}
