/*
 * Computes a character's base attributes, resistances and armors for a level and registers its
 * skills. Each result starts empty and is filled by a GameDataHelpers function.
 */
#include "core/actors/BaseCharacter.h"

#include "core/game/GameDataMigration.h"
#include "core/game/GameInstance.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseCharacter::Describe(ClassInfo<BaseCharacter> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&BaseCharacter::stats, &BaseCharacter::attributes, &BaseCharacter::resistances, &BaseCharacter::armors>();
}

bool BaseCharacter::Validate()
{
	return GameDataMigration::MigrateArmor(stats, armors);
}

void BaseCharacter::PrepareRelatesData()
{
	std::vector<BaseSkill *> skills;
	// Only the skills are registered; their levels are dropped.
	for (const auto &[skill, level] : CacheSkillLevels())
		skills.push_back(skill);
	GameInstance::AddSkills(skills);
}

AttributeAmounts BaseCharacter::GetCharacterAttributes(short level) const
{
	AttributeAmounts result;
	// Calls Attributes() instead of reading the field, because MonsterCharacter overrides it with
	// values adjusted to level 1. The two methods below do likewise.
	GameDataHelpers::CombineAttributes(result, Attributes(), level, 1.0f);
	return result;
}

ElementAmounts BaseCharacter::GetCharacterResistances(short level) const
{
	ElementAmounts result;
	GameDataHelpers::CombineResistances(result, Resistances(), level, 1.0f);
	return result;
}

ElementAmounts BaseCharacter::GetCharacterArmors(short level) const
{
	ElementAmounts result;
	GameDataHelpers::CombineArmors(result, Armors(), level, 1.0f);
	return result;
}

}
