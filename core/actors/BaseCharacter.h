/*
 * Declares the common base of playable classes and monsters. Raw values sit in public fields,
 * virtual getters may replace them, and the per-level methods read only through those getters.
 */
#pragma once

#include "character/stats/CharacterStats.h"
#include "core/game/BaseGameData.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

// A character class or monster type: base values per level, before equipment, spent points and buffs.
class BaseCharacter : public BaseGameData
{
public:
	static void Describe(ClassInfo<BaseCharacter> &c);

	CharacterStatsIncremental stats;
	std::vector<AttributeIncremental> attributes;
	std::vector<ResistanceIncremental> resistances;
	std::vector<ArmorIncremental> armors;

	bool Validate() override;
	void PrepareRelatesData() override;

	// An override returns a reference, so it needs a member or a cache behind it, never a local.
	// Code that wants the effective values should call these instead of reading the fields.
	virtual const CharacterStatsIncremental &Stats() const { return stats; }
	virtual const std::vector<AttributeIncremental> &Attributes() const { return attributes; }
	virtual const std::vector<ResistanceIncremental> &Resistances() const { return resistances; }
	virtual const std::vector<ArmorIncremental> &Armors() const { return armors; }
	// PrepareRelatesData goes through this map to register the skills.
	virtual const SkillLevels &CacheSkillLevels() const = 0;

	CharacterStats GetCharacterStats(short level) const { return Stats().GetCharacterStats(level); }
	AttributeAmounts GetCharacterAttributes(short level) const;
	ElementAmounts GetCharacterResistances(short level) const;
	ElementAmounts GetCharacterArmors(short level) const;
};

}
