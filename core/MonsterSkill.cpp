/*
 * Describes one entry of a monster's skill list, which MonsterCharacter reads when it picks a
 * skill.
 */
#include "core/MonsterSkill.h"

#include "core/BaseSkill.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void MonsterSkill::Describe(ClassInfo<MonsterSkill> &c)
{
	c.Field("skill", &MonsterSkill::skill);
	c.Field("level", &MonsterSkill::level);
	c.Field("useRate", &MonsterSkill::useRate);
	c.Field("useWhenHpRate", &MonsterSkill::useWhenHpRate);
}

}
