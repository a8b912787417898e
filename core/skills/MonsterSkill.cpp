#include "core/skills/MonsterSkill.h"

#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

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
