/*
 * Lists the fields of a monster's skill entry for the class description.
 */
#include "core/skills/MonsterSkill.h"

#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void MonsterSkill::Describe(ClassInfo<MonsterSkill> &c)
{
	c.Fields<&MonsterSkill::skill, &MonsterSkill::level, &MonsterSkill::useRate, &MonsterSkill::useWhenHpRate>();
}

}
