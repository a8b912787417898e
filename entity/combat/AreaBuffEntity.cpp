/*
 * Starts an area buff in two steps: the inherited Setup records applier, skill and level, then
 * Begin schedules the pulses that use them.
 */
#include "entity/combat/AreaBuffEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AreaBuffEntity::Describe(ClassInfo<AreaBuffEntity> &c)
{
	c.Base<BaseBuffEntity>();
}

void AreaBuffEntity::Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level, float areaDuration,
						   float interval)
{
	Setup(applier, usedSkill, level);
	Begin(areaDuration, interval, Clock::PhysicsStep); // which finds the characters inside
}

}
